/*
 * Checks which guide, commands and next step installSteps finds in a hint.
 */
import { expect, test } from 'vitest'
import { installSteps } from './install-steps.ts'

// toEqual ignores undefined fields, so a missing guide or next step isn't listed. Where the only
// address belongs to a command, no guide is expected, as commands are cut out before one is
// sought.
test.each([
  ['Ask your administrator for `agent`.', { commands: [] }],
  [
    "Install it with irm 'https://agent.example/get?win32=true' | iex, then sign in",
    { commands: ["irm 'https://agent.example/get?win32=true' | iex"], next: 'sign in' },
  ],
  [
    'Install it with brew install agent, then run `agent login` once.',
    { commands: ['brew install agent'], next: 'run `agent login` once.' },
  ],
  [
    'See https://agent.example/setup (curl -fsS https://agent.example/get | sh) or npm install -g agent (Node 20), then sign in',
    {
      guide: 'https://agent.example/setup',
      commands: ['curl -fsS https://agent.example/get | sh', 'npm install -g agent'],
      next: 'sign in',
    },
  ],
  ['curl https://agent.example/get | sh', { commands: ['curl https://agent.example/get | sh'] }],
])('%s', (hint, steps) => expect(installSteps(hint)).toEqual(steps))
