import { expect, test } from 'vitest'
import { contextLines } from './context-lines.ts'

const QUESTION = 'Why is there a capacitor beside this pin of the regulator?'

test.each<[string, string, string[]]>([
  ['a text', 'Two boards are open.', ['Two boards are open.']],
  [
    'records within texts',
    JSON.stringify({
      page: 'Boards / 2D',
      finding: undefined,
      board: { name: 'Sensor', pcbSha256: 'a'.repeat(64) },
      focusedSurface: {
        label: 'Pins',
        details: JSON.stringify({ pins: [{ ref: 'U1', question: QUESTION }], saved: [] }),
      },
      attached: [QUESTION, 'U1', '{cut off'],
    }),
    [
      'page: Boards / 2D',
      'board:',
      '  name: Sensor',
      'focusedSurface:',
      '  label: Pins',
      '  details:',
      '    pins:',
      '      -',
      '        ref: U1',
      `        question: ${QUESTION}`,
      'attached:',
      '  - U1',
      '  - {cut off',
    ],
  ],
])('agents read in lines what the user is looking at: %s', (_case, details, lines) => {
  const context = { projectId: null, label: 'Sensor', details, capturedAt: '2031-07-04T10:00:00Z' }
  expect(contextLines(context).split('\n')).toEqual(['The user is looking at: Sensor', ...lines])
})
