/*
 * Tests the speech channels from the page's call down to a real child process, with a small script
 * in place of the speech program. The fixture collects the handlers that `answerPage` registers
 * and calls them with a made-up caller, so a test can change who asks, or close the window,
 * without Electron.
 */
import { existsSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test as base, expect } from 'vitest'
import { writeProgram } from '../../../tests/program.ts'
import type { Caller, ShellWindow } from './shell/shell.ts'
import { decideMediaPermission, NativeSpeech } from './speech.ts'

/**
 * The smallest recording that passes: 44 bytes, with `RIFF` at 0 and `WAVE` at 8. The rest stays
 * zero, since the checks look at nothing else.
 */
const WAV = Buffer.alloc(44)
WAV.write('RIFF')
WAV.write('WAVE', 8)

type Ask = (channel: string, ...args: unknown[]) => Promise<unknown>

interface Fixtures {
  folder: string
  /** Speech on a Mac whose speech program is this script. */
  speech: (program: string) => Promise<{ ask: Ask; askFrom: (caller: Partial<Caller>) => Ask; closeWindow: () => void }>
}

const test = base.extend<Fixtures>({
  // oxlint-disable-next-line no-empty-pattern -- Vitest reads the pattern to find the fixtures used
  async folder({}, provide) {
    const folder = await mkdtemp(join(tmpdir(), 'orvenix-speech-test-'))
    await provide(folder)
    await rm(folder, { recursive: true, maxRetries: 5 })
  },
  async speech({ folder }, provide) {
    // The platform is fixed to `darwin`, so the tests do not depend on the system they run on.
    // Calls from one `speech` share one window object, which matters because jobs are kept by
    // window.
    await provide(async (program) => {
      const handlers = new Map<string, (caller: Caller, ...args: unknown[]) => unknown>()
      new NativeSpeech(await writeProgram(folder, 'speech', program), 'darwin').answerPage({
        handle: (channel, handler) => handlers.set(channel, handler),
      })
      const closing = new Set<() => void>()
      const onClosed = (listener: () => void) => {
        closing.add(listener)
        return () => closing.delete(listener)
      }
      const window = { onClosed } as unknown as ShellWindow
      const askFrom =
        (caller: Partial<Caller>): Ask =>
        async (channel, ...args) =>
          handlers.get(`orvenix:speech-${channel}`)?.(
            { window, mainFrame: true, url: 'file:///page', ...caller },
            ...args,
          )
      return { askFrom, ask: askFrom({}), closeWindow: () => closing.forEach((listener) => listener()) }
    })
  },
})

test('a recording becomes text, and its file is gone afterwards', async ({ speech, folder }) => {
  const seen = join(folder, 'seen')
  // The script skips three arguments, the last of them the command, and reports the language and
  // the file's size: `en` and 44 give ` Move U1 en44 `, which comes back trimmed. It also notes
  // the file's path, to be looked up after the run.
  const { ask } = await speech(`
    const [, , , language, file] = process.argv
    require('node:fs').writeFileSync(${JSON.stringify(seen)}, file)
    console.log(JSON.stringify({ text: ' Move U1 ' + language + require('node:fs').statSync(file).size + ' ' }))`)
  expect(await ask('transcribe', { id: 'a', language: 'en', audio: WAV })).toEqual({ text: 'Move U1 en44' })
  expect(existsSync(readFileSync(seen, 'utf8'))).toBe(false)
})

test('one job runs at a time, until it is cancelled by its name or its window closes', async ({ speech }) => {
  // This program never ends by itself, so the job lasts until something aborts it. `first` is
  // deliberately not awaited. Cancelling `another` must leave it running, which the repeated
  // `prepare` proves.
  const { ask, closeWindow } = await speech('setInterval(() => {}, 1000)')
  const request = { id: 'first', language: 'en', audio: WAV }
  const first = ask('transcribe', request)
  await expect(ask('transcribe', request)).rejects.toThrow('Speech recognition is already running.')
  await expect(ask('prepare', 'en', 'b')).rejects.toThrow('A speech task is already running.')
  await ask('cancel', 'another')
  await expect(ask('prepare', 'en', 'b')).rejects.toThrow('A speech task is already running.')
  await ask('cancel', 'first')
  await expect(first).rejects.toThrow('Speech recognition cancelled.')

  const second = ask('prepare', 'en', 'second')
  closeWindow()
  await expect(second).rejects.toThrow('Speech recognition cancelled.')
})

// The first program exits with 1 but has printed JSON, so its own sentence wins. The second prints
// nothing, which leaves the general hint. The third succeeds, yet its text is empty once trimmed.
test.for([
  ['its own words', `console.log('{"error":"Dictation is off."}'); process.exitCode = 1`, 'Dictation is off.'],
  ['a hint when it only crashes', 'process.exit(1)', 'Check Speech Recognition permission'],
  ['that nothing was said', `console.log('{"text":"  "}')`, 'No speech was detected.'],
] as const)('a failure gives %s', async ([, program, message], { speech }) => {
  const { ask } = await speech(program)
  await expect(ask('transcribe', { id: 'a', language: 'en', audio: WAV })).rejects.toThrow(message)
})

test('a speech request must be sound and come from our own page', async ({ speech }) => {
  const { ask, askFrom } = await speech('console.log("{}")')
  const transcribe = (audio: unknown) => ask('transcribe', { id: 'a', language: 'en', audio })
  // `toThrow` looks for a part of the message, so the full stop matters: 44 zero bytes fail on the
  // marks, while 43 bytes or a string fail on the earlier test of type and size.
  await expect(transcribe(Buffer.alloc(44))).rejects.toThrow('Speech audio must be a WAV recording.')
  await expect(transcribe(WAV.subarray(1))).rejects.toThrow('Speech audio must be a WAV recording under 25 MB.')
  await expect(transcribe('RIFF')).rejects.toThrow('Speech audio must be a WAV recording under 25 MB.')
  await expect(ask('prepare', 'en', 'a;b')).rejects.toThrow('Invalid on-device setup request.')
  for (const stranger of [{ mainFrame: false }, { url: 'https://example.com' }, { window: null }]) {
    await expect(askFrom(stranger)('cancel', 'a')).rejects.toThrow('Speech is available only in the app window.')
  }
})

test.for([
  ['media', 'file:///app/index.html', true],
  ['audioCapture', 'https://localhost:5173/', true],
  ['media', 'http://[::1]:80', true],
  ['notifications', 'file:///app/index.html', false],
  ['media', 'https://localhost.example.com', false],
  ['media', '', false],
] as const)('%s for "%s": %s', ([permission, url, allowed]) => {
  expect(decideMediaPermission(permission, url)).toBe(allowed)
})
