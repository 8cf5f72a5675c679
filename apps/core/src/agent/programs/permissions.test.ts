import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ToolCallUpdate } from '@agentclientprotocol/sdk'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { asksFor, requestOf } from './permissions.ts'

let above: string
/** "{folder}" in a case stands for it. */
let folder: string
/** Wine has no links between folders. */
let hasLink: boolean

beforeAll(async () => {
  above = await realpath(await mkdtemp(join(tmpdir(), 'orvenix-asks-')))
  folder = join(above, 'My timer')
  await mkdir(join(folder, 'firmware'), { recursive: true })
  await mkdir(join(above, 'My timer 2/notes'), { recursive: true })
  const link = symlink(join(above, 'My timer 2/notes'), join(folder, 'notes'), 'junction')
  hasLink = await link.then(
    () => true,
    (error: unknown) => {
      if (process.platform !== 'win32') throw error
      return false
    },
  )
  await writeFile(join(folder, 'board.kicad_pcb'), '')
})
afterAll(() => rm(above, { recursive: true, maxRetries: 5 }))

const asks = (call: Omit<ToolCallUpdate, 'toolCallId'>) =>
  asksFor(
    JSON.parse(JSON.stringify({ toolCallId: '1', ...call }).replaceAll('{folder}', folder.replaceAll('\\', '\\\\'))),
    folder,
  )

test.for<[string, string]>([
  ['board.kicad_pcb', 'never'],
  ['{folder}/firmware/new.c', 'never'],
  ['~/.ssh/id_ed25519', 'each time'],
  [`file://${homedir()}/.ssh/id_ed25519`, 'each time'],
  ['notes/passwords.txt', 'each time'],
  ['notes/../passwords.txt', 'each time'], // the system follows the link first
  ['{folder} 2/notes', 'each time'],
])('reading %s asks %s', ([path, answer], { skip }) => {
  skip(!hasLink && path.startsWith('notes/'), 'Wine has no links between folders')
  expect(asks({ kind: 'read', locations: [{ path }] })).toBe(answer)
})

test.for<[string, string]>([
  ['make -j4 && ls -la firmware > /dev/null', 'once a chat'],
  ['cd "{folder}" && /usr/bin/python3 check.py --out={folder}/firmware/report.txt', 'once a chat'],
  ["sed -n '/^net/p' board.kicad_pcb; git diff HEAD~1..HEAD; curl https://example.com/a/../b", 'once a chat'],
  ['cat ../other/secrets.txt', 'each time'],
  ['cd .. && ls', 'each time'],
  ['cat firmware/../../x', 'each time'],
  ['gcc -I../include main.c', 'each time'],
  ['cat ~/.ssh/id_ed25519', 'each time'],
  ['cat "${HOME}/.netrc"', 'each time'],
  ['cat notes/passwords.txt', 'each time'],
  ['ls "{folder} 2"', 'each time'],
  [`grep -r key ${tmpdir()}`, 'each time'],
])('running %s asks %s', ([command, answer], { skip }) => {
  skip(!hasLink && command.includes(' notes/'), 'Wine has no links between folders')
  expect(asks({ kind: 'execute', rawInput: { command, description: 'Looks in /tmp' } })).toBe(answer)
})

test('a search within the project for a pattern that leads out of it asks', () => {
  const search = (pattern: string) => asks({ kind: 'search', locations: [{ path: folder }], rawInput: { pattern } })
  expect(['**/*.kicad_sch', '../**/*.key', `${tmpdir()}/*`].map(search)).toEqual(['never', 'each time', 'each time'])
})

test.for<[string, Omit<ToolCallUpdate, 'toolCallId'>, string]>([
  [
    'a command by its own words',
    {
      title: 'List the files',
      rawInput: { command: 'rm -rf boards &&\ngit push --force', description: 'List the files' },
    },
    'rm -rf boards &&\ngit push --force',
  ],
  ['one in parts', { title: 'Look', rawInput: { command: ['rm', '-rf', '/x'], cwd: '/home' } }, 'rm -rf /x\nin /home'],
  [
    'a page by its address',
    { title: 'Read the docs', rawInput: { url: 'https://a.test/?key=1' } },
    'Read the docs\nhttps://a.test/?key=1',
  ],
  ['files by their places', { title: 'Write notes', locations: [{ path: '/etc/hosts' }] }, 'Write notes\n/etc/hosts'],
  ['a place once', { title: 'Write /etc/hosts', locations: [{ path: '/etc/hosts' }] }, 'Write /etc/hosts'],
  ['what tells nothing by its name', { rawInput: {} }, 'tool'],
])('the user is asked about %s', ([, call, request]) => {
  expect(requestOf({ toolCallId: '1', ...call }, 'tool')).toBe(request)
})
