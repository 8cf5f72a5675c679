// Finds files, exports and dependencies that no program uses. What only tests use counts as unused, too.

/** @type {import('knip').KnipConfig} */
export default {
  ignoreExportsUsedInFile: true,
  ignoreBinaries: ['Xvfb', 'locale', 'reg', 'wine', 'xdg-mime'],
  ignoreDependencies: ['tailwindcss'],
  treatConfigHintsAsErrors: true,
  vitest: false, // it would take every test for a program
  workspaces: {
    '.': { entry: ['tools/*.js', 'tests/**/*.{js,ts,tsx}', 'vitest.config.ts'], project: ['{tools,tests}/**'] },
    common: { project: ['**', '!**/*.test.*'] },
    'apps/core': {
      entry: ['src/main.ts', 'src/heavy/{worker,frame-worker,drawing-painter}.ts'],
      project: ['src/**', '!**/*.test.*'],
    },
    'apps/desktop': {
      entry: [
        'host/main.ts',
        'bridge/script/{chromium,electron}.ts',
        'ui/shell/boot.ts',
        'ui/specimen/{main,sections/*}.tsx',
      ],
      project: ['**/*.{ts,tsx}', '!**/*.test.*'],
    },
  },
}
