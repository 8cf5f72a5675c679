// Finds files, exports and dependencies that no program uses. What only tests use counts as unused, too.

/**
 * Built ahead for screens to come. Whoever uses the last of a file strikes it out here: the check says when. A file that no
 * screen will need any more goes, with its tests.
 */
const builtAhead = [
  'data/accessors/cloud.ts',
  'data/accessors/project-bom.ts',
  'data/accessors/project-order.ts',
  'data/accessors/project-share.ts',
  'data/accessors/projects.ts',
  'data/inspections/inspections.ts',
  'data/inspections/kept-outputs.ts',
  'ui/drawings/positioning/placement-entry.ts',
  'ui/outputs/{explorer,saved}/*',
  'ui/mechanical/embed/pcb-*',
  'ui/mechanical/{assembly,scene,three}/*',
]

/** @type {import('knip').KnipConfig} */
export default {
  ignoreExportsUsedInFile: true,
  ignoreBinaries: ['Xvfb', 'reg', 'xdg-mime', 'xdg-open'],
  ignoreDependencies: ['tailwindcss'],
  treatConfigHintsAsErrors: true,
  vitest: false, // it would take every test for a program
  workspaces: {
    '.': { entry: ['tools/*.js', 'tests/**/*.{js,ts,tsx}', 'vitest.config.ts'], project: ['{tools,tests}/**'] },
    common: { project: ['**', '!**/*.test.*'] },
    'apps/core': { entry: ['src/main.ts', 'src/heavy/{worker,frame-worker}.ts'], project: ['src/**', '!**/*.test.*'] },
    'apps/desktop': {
      entry: [
        'host/main.ts',
        'bridge/script/{chromium,electron}.ts',
        'ui/shell/boot.ts',
        'ui/specimen/{main,sections/*}.tsx',
      ],
      project: ['**/*.{ts,tsx}', '!**/*.test.*'],
      ignore: builtAhead,
    },
  },
}
