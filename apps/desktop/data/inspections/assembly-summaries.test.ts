/*
 * Tests the summaries that tell, for all members of an assembly at once, how their saved models
 * and reports stand. One project holds a member for each situation, so a single call shows the
 * states side by side and in the order of the declaration. Further tests make the whole call fail,
 * through a changed board, a wrong mode or a lost connection. The labels and the need for review
 * are checked on plain values, without a service.
 */
import { expect, test as plainTest, vi } from 'vitest'
import { assemblyOf, boardProject, digest, drcReport, modelReceipt, PCB } from '../../../../tests/board-project.ts'
import { test } from '../../../../tests/running-core.ts'
import type { TestCore } from '../../../../tests/core-process.ts'
import {
  assemblyCheckNeedsReview,
  type AssemblyCheckSummary,
  assemblyCheckSummaryLabel,
  inspectAssemblyCheckSummaries,
  inspectAssemblyModelSummaries,
} from './assembly-summaries.ts'

/** Node has no such workers: this one computes the digest of a large file where it is asked. */
class HereWorker extends EventTarget {
  /**
   * The answer goes back through the port that came with the request, not as a message of the
   * worker itself.
   */
  postMessage({ request, reply }: { request: Blob; reply: MessagePort }) {
    void request.text().then((text) => reply.postMessage({ answer: digest(text) }))
  }
}
// The imports above are evaluated before this line, so the replacement serves workers that are
// made later, while the tests run.
vi.stubGlobal('Worker', HereWorker)

/**
 * The order matters: the last name is declared in the manifest but gets no files, and the expected
 * lists below follow the same order.
 */
const MEMBERS = ['current', 'older', 'foreign', 'large', 'none', 'missing']

/** Members whose receipts are as their names say. */
async function assembly(core: TestCore) {
  const manifest = assemblyOf(...MEMBERS)
  const project = await boardProject(core, { 'tallvine.assembly.json': manifest })
  const manifestSha256 = digest(JSON.stringify(manifest))
  for (const sourceId of MEMBERS.slice(0, -1)) {
    const boardSource = {
      projectId: project.id,
      sourceId,
      manifestSha256: sourceId === 'foreign' ? digest('older manifest') : manifestSha256,
    }
    const pcb = sourceId === 'older' ? 'older' : PCB
    const model = { ...modelReceipt(pcb, 'glTF'), boardSource }
    const { violations, ...report } = await drcReport(pcb)
    // Adds an excluded copy of the first violation. The finding count is expected to stay at 1,
    // which shows that accepted findings are left out.
    const owned = { ...report, boardSource, violations: [...violations, { ...violations[0], excluded: true }] }
    // Spaces after the JSON leave it valid, so size alone sets these files apart. 70,000 is above
    // the receipt limit of 65,536 bytes, and 11,000,000 is above the report limit of 10,485,760.
    const padded = (receipt: object, size: number) => JSON.stringify(receipt) + ' '.repeat(size)
    await project.write({ [`${sourceId}/board.kicad_pcb`]: PCB })
    // This member keeps its PCB, which was written just before, so it counts as available but
    // without receipts.
    if (sourceId === 'none') continue
    const isLarge = sourceId === 'large'
    await project.write({
      [`${sourceId}/renders/board.glb.revision.json`]: isLarge ? padded(model, 70_000) : model,
      [`${sourceId}/reports/drc.json`]: isLarge ? padded(owned, 11_000_000) : owned,
    })
  }
  // Asked after the last write, so the digests in the list are those of the PCBs as they now lie
  // in the project.
  return { ...project, boards: await project.client.inspectBoardSources(project.id) }
}

test('each member says whether its model and its report are about its PCB', async ({ core }) => {
  const { client, id, boards } = await assembly(core)
  // The oversized receipt is told as unverified and not as missing: there is a file, but nothing
  // in it is taken as proof.
  expect(await inspectAssemblyModelSummaries(client, id, boards)).toEqual([
    { sourceId: 'current', state: 'source-unchanged' },
    { sourceId: 'older', state: 'source-changed' },
    { sourceId: 'foreign', state: 'scope-unverified' },
    { sourceId: 'large', state: 'scope-unverified' },
    { sourceId: 'none', state: 'missing-receipt' },
    { sourceId: 'missing', state: 'unavailable' },
  ])
  expect(await inspectAssemblyCheckSummaries(client, id, boards)).toEqual([
    { sourceId: 'current', state: 'source-unchanged', findingCount: 1, comparesSchematic: false },
    { sourceId: 'older', state: 'source-changed', findingCount: 1, comparesSchematic: false },
    { sourceId: 'foreign', state: 'scope-unverified', findingCount: 0, comparesSchematic: false },
    { sourceId: 'large', state: 'scope-unverified', findingCount: 0, comparesSchematic: false },
    { sourceId: 'none', state: 'missing-report', findingCount: 0, comparesSchematic: false },
    { sourceId: 'missing', state: 'unavailable', findingCount: 0, comparesSchematic: false },
  ])
})

test('boards that have changed fail the summaries as a whole', async ({ core }) => {
  const { client, id, boards, write } = await assembly(core)
  // One more line break in a single member is enough to change its digest. The list of boards is
  // then out of date as a whole, so no partial summaries are returned.
  await write({ 'none/board.kicad_pcb': `${PCB}\n` })
  await expect(inspectAssemblyModelSummaries(client, id, boards)).rejects.toThrow(
    'Board sources changed while reviewing model receipts. Recheck sources.',
  )
  await expect(inspectAssemblyCheckSummaries(client, id, boards)).rejects.toThrow('while reviewing checks.')
  // The boards are still changed at this point, yet the mode is what gets reported, because it is
  // checked before any file.
  const single = { ...boards, mode: 'single' as const }
  await expect(inspectAssemblyCheckSummaries(client, id, single)).rejects.toThrow('An explicit assembly declaration')
  // A failed connection must reach the caller under its own message, and not pass for a changed
  // board or a missing receipt.
  vi.spyOn(client, 'outputReceipts').mockRejectedValue(new Error('No connection.'))
  await expect(inspectAssemblyModelSummaries(client, id, boards)).rejects.toThrow('No connection.')
})

// The last column, whether the schematic was compared, is false where left out. It alters the
// label only for an unchanged board without findings.
plainTest.each<[AssemblyCheckSummary['state'], number, string, boolean, boolean?]>([
  ['source-unchanged', 0, 'PCB-only report · no listed findings', false],
  ['source-unchanged', 0, 'PCB and schematic report · no listed findings', false, true],
  ['source-unchanged', 1, 'DRC · 1 finding', true],
  ['source-unchanged', 3, 'DRC · 3 findings', true],
  ['source-changed', 0, 'PCB changed since DRC', true],
  ['checked-otherwise', 0, 'Rules or schematic changed since DRC', true],
  ['missing-report', 0, 'No saved PCB check', false],
])(
  'a report that is "%s" with %i findings is shown as "%s"',
  (state, findingCount, label, needsReview, comparesSchematic = false) => {
    const summary = { sourceId: 'a', state, findingCount, comparesSchematic }
    expect([assemblyCheckSummaryLabel(summary), assemblyCheckNeedsReview(summary)]).toEqual([label, needsReview])
  },
)
