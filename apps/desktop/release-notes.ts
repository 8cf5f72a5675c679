import { createHash } from 'node:crypto'
import type { ReleaseNotes } from '../../model/releases.ts'
import program from './package.json' with { type: 'json' }

/** What is new for those who use this version. Whoever changes the version begins anew here. */
const SECTIONS: ReleaseNotes['sections'] = [
  {
    title: 'Design with agents',
    items: [
      'Claude, Codex, Cursor and Grok answer in the chat where they are installed. They use the application’s own board tools, and ask before they go beyond.',
      'Pin a question to a part, and it is answered where it stands.',
    ],
  },
  {
    title: 'Boards',
    items: [
      'Boards and schematics are drawn anew whenever they are saved, here or in KiCad.',
      'Routing runs play as films. You look at a result before it becomes the board.',
      'Findings of the design checks are gone through one by one, each at its place on the board.',
      'Two revisions of a board stand side by side, with everything that has changed.',
    ],
  },
  {
    title: 'Products of several boards',
    items: ['All boards of a product lie on one map, and are connected pin by pin.'],
  },
  {
    title: 'Making them',
    items: ['Gerbers, drill files, placements and stencils come from one screen, in one package.'],
  },
]

const digest = createHash('sha256').update(JSON.stringify(SECTIONS)).digest('hex')

/** The notes that the page is built with. Their id changes with them: then they are offered to be read once more. */
export const releaseNotes: ReleaseNotes = {
  id: `${program.version}+${digest.slice(0, 7)}`,
  version: program.version,
  date: '2027-01-01T12:00:00Z',
  previousTag: null,
  source: 'hand',
  sections: SECTIONS,
}
