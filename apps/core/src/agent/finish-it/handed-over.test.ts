/*
 * Runs the whole job twice with an installed agent on a sample project, through the client. The
 * first run must complete; then the tracks are cut out of the board file, and the second must fail
 * although the agent gives the same answer.
 */
import { fileURLToPath } from 'node:url'
import { parse, serialize } from '@orvenix/common/kicad/tree'
import { expect, vi } from 'vitest'
import { testWithAgent } from '../../../../../tests/served-agent.ts'

const samples = fileURLToPath(new URL('../../../samples', import.meta.url))
const test = testWithAgent({ samples })

test('an installed agent gets the job, and the checks say whether the board is finished', async ({ installed }) => {
  const { client, core } = installed
  const { id = '' } = (await client.listProjects()).find(({ name }) => name === 'USB timer') ?? {}
  const seen = new Set<string>()
  // Bound before the spy takes its place, so that the mock can pass events on without calling
  // itself.
  const emit = core.events.emit.bind(core.events)
  vi.spyOn(core.events, 'emit').mockImplementation((event) => {
    // Turned into letters at once, as later steps change the same session object; the set drops
    // repeats.
    if ('session' in event) seen.add(event.session.milestones.map(({ status }) => status[0]).join(''))
    emit(event)
  })
  const finish = async () => {
    seen.clear()
    const { session } = await client.startFinishIt(id, { agentId: 'grok' })
    await vi.waitFor(async () => expect((await client.getFinishIt(id)).session?.endedAt).toBeTruthy())
    // The session ends before the closing words are added to the answer, so the run must be over
    // too.
    await vi.waitFor(() => expect(core.runs.list()).toEqual([]))
    const [message, answer] = await client.listMessages(session.threadId)
    expect(message?.contentMd).toBe('Finish the board.')
    return { ...(await client.getFinishIt(id)), said: answer?.contentMd }
  }

  const { session, needsWork, said } = await finish()
  expect({ ...session, needsWork }).toMatchObject({ status: 'completed', error: null, needsWork: false })
  // Pending at first; then it verifies, goes back to place a part, and what it has left out is passed over.
  expect([...seen]).toEqual(['ppppp', 'ppprp', 'pppdr', 'prppp', 'sdsss', 'sdsdd'])
  expect(said).toBe('Done.')

  const board = parse(await client.readFile(id, 'board.kicad_pcb'))
  await client.writeFile(id, 'board.kicad_pcb', serialize(board.filter(([head]) => head !== 'segment')))
  const next = await finish()
  expect(next.session).toMatchObject({ status: 'failed', error: expect.stringMatching(/findings are left for you/) })
  // Nobody worked on the route, yet its own check turns skipped into failed.
  expect(next.session?.milestones.map(({ status }) => status)).toEqual([
    'skipped',
    'done',
    'failed',
    'failed',
    'failed',
  ])
  expect(next.said).toMatch(/^Done\.\n\nThe checks still find:\n\n- error: [^]*left for you\.$/)
  // Measured before the agent began as well, hence in the baseline.
  expect(await client.getBoardChecks(id)).toMatchObject({ failing: ['A8'], baselineFailing: ['A8'] })
})
