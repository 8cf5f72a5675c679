/*
 * Checks which addresses are read as a public repository, and that the name suggested from any
 * other is empty.
 */
import { expect, test } from 'vitest'
import { parsePublicGitHubUrl, suggestedName } from './github-url.ts'

test('the address of a repository gives its name', () => {
  // Spaces around it, a .git ending and a last slash make no difference, while the dot inside
  // "usb.timer" stays.
  for (const url of [' https://github.com/mira/usb.timer ', 'https://github.com/mira/usb.timer.git/']) {
    expect(parsePublicGitHubUrl(url)).toEqual({
      url: 'https://github.com/mira/usb.timer.git',
      owner: 'mira',
      repo: 'usb.timer',
    })
  }
})

test.each([
  'github.com/mira/timer',
  'http://github.com/mira/timer',
  'https://gist.github.com/mira/timer',
  'https://github.com:8443/mira/timer',
  'https://mira@github.com/mira/timer',
  'https://github.com/mira/timer?tab=readme',
  'https://github.com/mira/timer#readme',
  'https://github.com/mira/timer/tree',
  'https://github.com/mira-/timer',
  'https://github.com/mira/.github',
])('%s suggests no name', (url) => {
  expect(suggestedName(url)).toBe('')
  // Matches the openings of all three messages of the parser, so an error of another kind would
  // fail the test.
  expect(() => parsePublicGitHubUrl(url)).toThrow(/^(?:Enter|Use) a (?:public|valid) /)
})
