import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { assemblyOf, boardProject } from '../../../../../tests/board-project.ts'
import { openChat, test } from '../../../../../tests/chat.ts'
import { partsPrompt, shoppingListPrompt } from '../../../../desktop/ui/chat/composer/slash-commands.ts'
import { ChatFile } from '../chat-file.ts'
import { PHRASES } from './phrases.ts'
import { agrees, closest, plainWords } from './wording.ts'
import { startCore } from '../../../../../tests/core-process.ts'

const lamp = await readFile('apps/core/src/board/fixtures/lamp.kicad_pcb', 'utf8')
const schematic = await readFile('apps/core/src/board/fixtures/lamp.kicad_sch', 'utf8')

test('the guide says what it is once, and what it can do instead of guessing', async ({ chat }) => {
  const { send, answer } = await chat()
  await send('Hello, what can you do?')
  expect((await answer()).contentMd).toMatch(
    /^I am the board guide\.[^]*no language model\.[^]* install an agent[^]*\n\nI can:[^]*- rehearse tour$/,
  )
  await send('Sing a song')
  expect((await answer()).contentMd).toMatch(/^I can't do that\. I can:/)
  await send('Explain this PCB finding: Clearance violation. What should I check before fixing it?')
  expect((await answer()).contentMd).toMatch(/^I can’t explain or judge a design\. Agents can/)
  await send('Please move R7 a bit to the right')
  expect((await answer()).contentMd).toMatch(/^I can't do that\. Close to it I can:\n\n- move R4 to 120, 85\n/)
})

test('a message that goes on and on keeps nobody waiting', () => {
  expect(plainWords(`${'. ! ,'.repeat(100_000)} move r4`)).toMatch(/move r4$/)
  const [digits, letters, points] = ['1', 'a', '.'].map((sign) => sign.repeat(500_000))
  const messages = [
    `find ${digits}-`,
    `move ${letters}-`,
    `turn ${letters}-`,
    `parts_add\nRequest: ${points}x${points}`,
  ]
  const known = messages.map((message) => PHRASES.find(({ when }) => when.test(message))?.example)
  expect(known).toEqual([undefined, undefined, undefined, '/parts add 4 M3 screws'])
})

test.for<[words: string, example: string | undefined]>([
  ['Can you show me the PCB, please?', 'draw the board'],
  ["I'd like to see the 3D model", 'draw the 3D view'],
  ['Where is U2 in the schematic?', 'show R4 on the schematic'],
  ["What's R4?", 'where is R4?'],
  ['Which components are on the board?', 'list the parts'],
  ['Which parts do I need?', 'list the parts'],
  ['Which parts are the most expensive?', undefined],
  ['what are the dimensions of the board?', 'how big is the board?'],
  ['Place R4 to 120,85.', 'move R4 to 120, 85'],
  ['ok, now move r4 by 2.5mm to the left', 'move R4 2 mm left'],
  ['rotate R4 90 degrees', 'turn R4 by 90'],
  ['Run DRC', 'run the checks'],
  ['Are there any errors?', 'run the checks'],
  ['Is the board ready to order?', 'run the checks'],
  ['What does U1 do?', 'where is R4?'],
  ['Could you autoroute it?', 'route the board'],
  ['Create a new board 50x30 mm', 'add a board 50 by 30'],
  ['generate gerber files', 'export the Gerbers'],
  ['Make a bill of materials', 'make a BOM'],
  ['Can you make a case for this board?', 'make a case for the board'],
])('"%s" means "%s"', ([words, example]) => {
  expect(PHRASES.find(({ when }) => when.test(plainWords(words)))?.example).toBe(example)
})

test('whoever asks about the board is offered what tells something about it, not all that is "for" it', () => {
  const examples = PHRASES.map(({ example }) => example)
  expect(closest('What is this board for?', examples)).toContain('how big is the board?')
})

test.for<[answer: string, agreed: boolean | undefined]>([
  ['Apply it', true],
  ['yes please', true],
  ['OK, go ahead', true],
  ['Keep the board as it is', false],
  ['no, don’t', false],
  ['What would that change?', undefined],
])('"%s" as an answer', ([answer, agreed]) => expect(agrees(answer)).toBe(agreed))

test('every example is understood as what it stands for', () => {
  for (const { example, asWritten } of PHRASES.filter((phrase) => !phrase.asWritten)) {
    expect([asWritten, PHRASES.find(({ when }) => when.test(plainWords(example)))?.example]).toEqual([
      undefined,
      example,
    ])
  }
})

test('a chat answers what is on the board, and begins one where there is none', async ({ core, chat }) => {
  const { client, id: projectId } = await boardProject(core)
  const { send, answer } = await chat({ projectId })
  const says = async (words: string) => {
    await send(words)
    return (await answer()).contentMd
  }
  expect(await says('a lamp that dims at night')).toMatch(/begin with an empty board: write "add a board 50 by 30"\.$/)
  expect(await says('add a board 50 by 30')).toMatch(/There is an empty board of 50 by 30 mm now\./)
  expect(await says('how big is the board?')).toBe('The board is 50 by 30 mm.')
  expect(await says('add a board 50 by 30')).toMatch(/^There is a board already/)
  expect(await says('run the checks')).toMatch(
    /^On the board: nothing found\.\n\nOn the schematic: There is no schematic yet/,
  )
  const several = await boardProject(core, { 'lamp.kicad_pcb': lamp, 'old/lamp.kicad_pcb': '(kicad_pcb)' })
  const other = await chat({ projectId: several.id })
  await other.send('where is R1?')
  await client.answerQuestion(other.threadId, (await other.request('question')).requestId, 'lamp.kicad_pcb')
  expect((await other.answer()).contentMd).toMatch(
    /works on `board\.kicad_pcb`, a copy of `lamp\.kicad_pcb`\. Open the copy[^]*R1 is 330 in /,
  )
  const next = await chat({ projectId: several.id })
  await next.send('where is R1?')
  expect((await next.answer()).contentMd).toContain('a copy of `lamp.kicad_pcb`')
  expect(await client.readFile(several.id, 'board.kicad_pcb')).toBe(lamp)
})

test('a supervised chat draws and checks without asking', async ({ core, chat }) => {
  const { id: projectId } = await boardProject(core, { 'board.kicad_pcb': lamp, 'board.kicad_sch': schematic })
  const { send, answer } = await chat({ projectId, runtimeMode: 'supervised' })
  for (const words of ['draw the board', 'run the checks']) {
    await send(words)
    expect((await answer()).parts.map(({ type }) => type)).not.toContain('approval')
  }
})

test('an idea draft keeps what is to be built, and nothing else', async ({ chat }) => {
  const { client } = await chat()
  const { id: projectId } = await client.createIdeaDraft()
  const draft = await chat({ projectId })
  await draft.send('What do you think of lamps?')
  expect((await draft.answer()).contentMd).toContain('Write "build me ..."')
  for (const wish of [
    'A lamp that tells when it rains',
    'I need a lamp',
    'Could you make one?',
    'Build me a lamp with two LEDs',
  ]) {
    await draft.send(wish)
    expect((await draft.answer()).contentMd).toMatch(/^I have noted/)
  }
  const attachments = [{ path: 'attachments/lamp.kicad_pcb', mime: 'text/plain' }]
  await client.queueMessage(draft.threadId, { content: 'Here is my board, check it', attachments })
  expect((await draft.answer()).contentMd).toContain('Copy its folder into')
  await draft.send('Thanks, that is all')
  expect((await draft.answer()).contentMd).toContain('Write "build me ..."')
  const { manifest } = await client.getProject(projectId)
  expect(manifest.ideaDraft).toEqual({ requestedBuild: 'Build me a lamp with two LEDs' })
})

test('the guide draws and moves what is on the board, and tells what it cannot', async ({ core, chat }) => {
  const {
    client,
    id: projectId,
    write,
  } = await boardProject(core, { 'board.kicad_pcb': lamp, 'board.kicad_sch': schematic })
  const { threadId, send, request, answer, shown } = await chat({ projectId })
  const says = async (words: string) => {
    await send(words)
    return answer()
  }
  const drawn = await says('Draw the board.')
  expect(drawn.contentMd).toMatch(/The board is drawn from the saved files\.\n\n!\[The board\]\(<renders\/pcb\.svg>\)$/)
  expect(drawn.parts).toContainEqual(
    expect.objectContaining({ output: { content: [], structuredContent: { files: ['renders/pcb.svg'] } } }),
  )
  expect((await says('show R1 on the schematic')).contentMd).toBe('It stands on the sheet `/`.')
  await vi.waitFor(() => expect(shown).toMatchObject([{ projectId, reference: 'R1' }]))
  const checked = /^On the board: \d+ found\.\n\n- error: [^]*\nOn the schematic: \d+ found\./
  expect((await says('Run the checks')).contentMd).toMatch(checked)
  await client.startFinishIt(projectId, { threadId })
  expect((await answer()).contentMd).toMatch(/^Please look at these:\n\n- error: [^]* findings are left for you\.$/)
  const { session } = await client.getFinishIt(projectId)
  expect(session).toMatchObject({
    threadId,
    status: 'failed',
    error: expect.stringContaining('findings are left') as string,
  })
  expect(session?.milestones.map(({ status }) => status)).toEqual(['failed', 'failed', 'done', 'failed', 'failed'])
  await write({ 'board.kicad_pcb': lamp }) // without the tracks that were added just now
  for (const choice of ['Keep the board as it is', 'yes please']) {
    await send('route the board')
    await client.answerQuestion(threadId, (await request('question')).requestId, choice)
    expect((await answer()).contentMd).toMatch(choice === 'yes please' ? /is saved\.$/ : /stays as it was\.$/)
    expect((await client.readFile(projectId, 'board.kicad_pcb')) === lamp).toBe(choice !== 'yes please')
  }
  expect((await says('please move r1 to 112.5, 62')).contentMd).toBe(
    `R1 is at 112.5, 62 now, at an angle of 90°. No longer joined: GND and /LED_A. Tracks that no longer reach it: 2.

To lay the tracks anew, write "route the board". To put it back, write "move R1 to 110, 60".`,
  )
  await send('turn by -180')
  await client.answerQuestion(threadId, (await request('question')).requestId, 'R1')
  expect((await answer()).contentMd).toMatch(/^R1 is at 112\.5, 62 now, at an angle of 270°\./)
  expect(await client.readFile(projectId, 'board.kicad_pcb')).toContain('(at 112.5 62 270)')
  expect((await says('move R99 to 1, 2')).contentMd).toBe('The board has no part R99.')
  await write({ 'board.kicad_pcb': null })
  expect((await says('draw the board')).contentMd).toBe('There is no board yet: board.kicad_pcb is missing.')
})

test('among several boards the guide takes the one in view, or asks', async ({ core, chat }) => {
  const { client, id: projectId } = await boardProject(core, {
    'tallvine.assembly.json': assemblyOf('sensor', 'display'),
    'sensor/board.kicad_pcb': lamp,
    'display/board.kicad_pcb': lamp,
  })
  const { threadId, request, answer } = await chat({ projectId })
  const drawn = async () => JSON.stringify((await answer()).parts.find(({ type }) => type === 'tool_result'))
  await client.queueMessage(threadId, { content: 'draw the board' })
  await client.answerQuestion(threadId, (await request('question')).requestId, 'display')
  expect(await drawn()).toContain('"display/renders/pcb.svg"')
  const details = JSON.stringify({ page: 'Board', board: { sourceId: 'sensor' } })
  const workspaceContext = { projectId, label: 'Sensor', details, capturedAt: new Date().toISOString() }
  await client.queueMessage(threadId, { content: 'draw the board', workspaceContext })
  expect(await drawn()).toContain('"sensor/renders/pcb.svg"')
  const history = { ...workspaceContext, label: 'History · display', details: JSON.stringify({ page: 'History' }) }
  await client.queueMessage(threadId, { content: 'draw the board', workspaceContext: history })
  expect(await drawn()).toContain('"display/renders/pcb.svg"')
})

test('the words of /parts change the hardware of the project', async ({ chat }) => {
  const { client } = await chat()
  const { id: projectId } = await client.createProject('Lamp')
  const { threadId, send, request, answer } = await chat({ projectId })
  const ask = (words: string) => send(partsPrompt(words))
  await ask('add 4 M3 screws.')
  expect((await answer()).contentMd).toMatch(/- H1: 4 × M3 Phillips screw 8 mm$/)
  await ask('add a standoff')
  await client.answerQuestion(threadId, (await request('question')).requestId, 'M2.5 hex standoff 10 mm')
  expect((await answer()).contentMd).toMatch(/- ST1: 1 × M2.5 hex standoff 10 mm$/)
  await ask('remove H1')
  expect((await answer()).contentMd).toBe('One build takes:\n\n- ST1: 1 × M2.5 hex standoff 10 mm')
  await ask('remove H1')
  expect((await answer()).contentMd).toBe('The project has no hardware H1.')
})

test('the words of /shopping-list take in the parts, change items and end with what to buy where', async () => {
  const core = await startCore({ args: [] })
  const { client } = await openChat(core)
  const { id: projectId } = await client.createProject('Lamp')
  await client.writeFile(projectId, 'board.kicad_sch', schematic)
  const { send, answer } = await openChat(core, { projectId })
  const says = async (words: string) => {
    await send(shoppingListPrompt(words))
    return (await answer()).contentMd
  }
  expect(await says('')).toMatch(/Sign in to your Tallvine account first\.$/)
  const { pending } = await client.login()
  const form = { code: pending?.userCode ?? '', account: 'acc_mira' }
  await fetch(`${core.url}/sign-in`, { method: 'POST', body: new URLSearchParams(form) })

  await client.createInventoryItem({ name: 'Timer', mpn: 'NE555', quantity: 3 })
  expect(await says('')).toMatch(
    /^From the design: 1 added, 0 removed\.[^]*\*\*JLCPCB\*\*[^]*- 1 × 330: needed\n[^]*\/dashboard\)$/,
  )
  expect(await says('add 10 NE555')).toContain('- 10 × NE555: needed, 3 in stock')
  expect(await says('NE555 ordered')).toContain('- 10 × NE555: ordered')
  expect(await says('remove NE555')).not.toContain('NE555')
  await core.stop()
})

test.for([
  ['approve', 'desktop', 'answered', /There is no net GNDA\./],
  ['deny', 'desktop', 'open', /The user did not allow this call\.$/],
  ['nobody answers', 'timeout', 'open', /Nobody has said whether this call is allowed\.$/],
] as const)('a supervised guide waits before it writes: %s', async ([decision, by, status, said], { core, chat }) => {
  const { client } = await chat()
  const { id: projectId } = await boardProject(core, { 'board.kicad_pcb': lamp })
  const { comment } = await client.pinComment(projectId, {
    question: 'What is this?',
    anchor: { view: 'pcb', net: 'GNDA' },
  })
  const { threadId, request, send, answer } = await openChat(core, { projectId, runtimeMode: 'supervised' })
  await send(`Please answer.\nComment id: ${comment.id}\nView: pcb`)
  const { requestId, tool } = await request('approval')
  expect(tool).toBe('comment_answer')
  if (decision !== 'nobody answers') await client.answerApproval(threadId, requestId, decision)
  else await client.request('/test-state', { method: 'PUT', body: '{"clock":{"advanceMs":1800000}}' })

  const { parts, contentMd } = await answer()
  const approval = parts.find(({ type }) => type === 'approval')
  expect(approval).toMatchObject({ decision: decision === 'approve' ? 'approve' : 'deny', by })
  expect(contentMd).toMatch(said)
  expect((await client.listComments(projectId)).comments).toMatchObject([{ status }])
})

test('a killed core service goes on with every chat as far as it was', async ({ onTestFinished }) => {
  const folder = await mkdtemp(join(tmpdir(), 'orvenix-chat-'))
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  const first = await startCore({ folder })
  const { threadId, send, request } = await openChat(first)
  await send('rehearse [{"say": "Half an answer"}, {"ask": {"question": "Which one?"}}]')
  await send('rehearse [{"say": "Next"}]')
  const { requestId } = await request('question')
  const stored = async () => JSON.stringify(await new ChatFile(join(folder, 'home/threads'), threadId).read())
  await vi.waitFor(async () => expect(await stored()).toContain(requestId))
  process.kill(first.pid, 'SIGKILL')

  const second = await startCore({ folder })
  const { client } = await openChat(second)
  await vi.waitFor(async () => expect((await client.listMessages(threadId)).at(-1)?.contentMd).toMatch(/Next$/))
  const [, answer] = await client.listMessages(threadId)
  expect(answer?.parts).toMatchObject([
    { text: expect.stringMatching(/Half an answer$/) },
    { answer: '' },
    { text: expect.stringContaining('The core service ended') },
  ])
  expect(await client.getThread(threadId)).toMatchObject({ runs: [{ status: 'failed' }, {}] })
  await second.stop()
})
