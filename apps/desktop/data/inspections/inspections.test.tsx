/*
 * Runs the inspection hooks in a page against a running core, with files written through the same
 * client that the hooks use. The first test saves records that match a PCB, replaces the PCB and
 * expects the hooks to follow the change by themselves, at the cost of one request. The second
 * looks at how a hook reports a failure.
 */
import { sha256 } from '@orvenix/common/sha256'
import { settingsRevision } from '@orvenix/model/standing'
import type { ReactNode } from 'react'
import { expect, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { test } from '../../../../tests/page-running-core.ts'
import { rootBoard } from '../connection/board-ref.ts'
import { CoreClient } from '../connection/client.ts'
import {
  useBoardModelRevision,
  useEnclosureSourceRevision,
  useKeptOutputIdentity,
  useOutputRevisions,
  usePcbCheckRevision,
} from './inspections.ts'
import { CoreProvider, useCore } from '../connection/provider.tsx'

const PCB = 'board.kicad_pcb'

test('all that follows from a PCB is judged again when it changes, with one question', async ({ core }) => {
  const asked: string[] = []
  const client = new CoreClient({
    baseUrl: core.url,
    token: core.token,
    // Notes requests without a method, which are plain reads, and those for receipts. The test's
    // own writes shouldn't count as questions.
    fetch(url, init) {
      if (!init?.method || (url as string).endsWith('/output-receipts')) asked.push(url as string)
      return fetch(url, init)
    },
  })
  const { id } = await client.createProject('Timer')
  const pcb = (version: number) => `(kicad_pcb ${String(version).repeat(1_500_000)})` // large enough for the worker
  const source = await sha256(pcb(1))
  // For the check to count as unchanged, the report has to name the digest of the saved PCB and
  // the settings revision of a project without settings files, which the reader that returns null
  // stands for.
  const report = {
    pcbRevision: { sha256: source, bytes: 1 },
    sources: [{ path: PCB, sha256: source }],
    settingsSha256: await settingsRevision({ text: () => null }, 'drc'),
  }
  const enclosure = { contract: { name: 'orvenix.enclosure', version: '2.0.0' }, pcbRevision: source }
  const output = {
    contract: 'tallvine.output-revision.v1',
    projectId: id,
    artifact: 'exports/a.step',
    artifactSha256: await sha256('3D'),
    basis: 'pcb',
    inputs: [{ path: PCB, sha256: source }],
    generatedAt: '2027-01-01T10:00:00Z',
    dependencies: 'unverified',
  }
  await client.writeFile(id, PCB, pcb(1))
  await client.writeFile(id, 'reports/drc.json', JSON.stringify(report))
  await client.writeFile(id, 'enclosure.json', JSON.stringify(enclosure))
  await client.writeFile(id, 'exports/a.step', '3D')
  await client.writeFile(id, 'exports/a.step.revision.json', JSON.stringify(output))

  const { result } = await renderHook(
    () => ({
      sseStatus: useCore().sseStatus,
      states: [
        usePcbCheckRevision(id).data,
        useEnclosureSourceRevision(id).data,
        useBoardModelRevision(id).data,
        ...useOutputRevisions(id, [{ path: 'exports/a.step', board: rootBoard(id) }]).map(({ path, data }) => [
          path,
          data?.state,
        ]),
      ],
    }),
    { wrapper: ({ children }: { children: ReactNode }) => <CoreProvider client={client}>{children}</CoreProvider> },
  )
  // The third state, that of the board model, is the same before and after, so the other three
  // have to show the change.
  const unchanged = ['source-unchanged', 'unchanged', 'untracked', ['exports/a.step', 'inputs-unchanged']]
  // Waiting for the open event stream matters: the hooks learn of the next write through it.
  await vi.waitFor(() => expect(result.current).toEqual({ sseStatus: 'open', states: unchanged }))
  // Forgets what the first answers took, so that only requests after the change are counted.
  asked.length = 0
  await client.writeFile(id, PCB, pcb(2))
  const changed = ['source-changed', 'changed', 'untracked', ['exports/a.step', 'input-changed']]
  await vi.waitFor(() => expect(result.current.states).toEqual(changed))
  // Four hooks judge again but share one look; one look for each would make four.
  expect(asked).toHaveLength(1)
})

test('why nothing can be kept is said at once', async ({ core }) => {
  const client = new CoreClient({ baseUrl: core.url, token: core.token })
  const { id } = await client.createProject('Timer')
  await client.writeFile(id, PCB, '(kicad_pcb)')
  // A lone brace isn't JSON: the receipt exists but holds no record.
  await client.writeFile(id, 'renders/pcb.svg.revision.json', '{')
  const { result } = await renderHook(() => useKeptOutputIdentity(id, 'pcb-preview'), {
    wrapper: ({ children }: { children: ReactNode }) => <CoreProvider client={client}>{children}</CoreProvider>,
  })
  await vi.waitFor(() => expect(result.current.error?.message).toContain('This output has no valid source record.'))
  // The query sets its error only after its last retry, so a count of 1 shows that the message
  // came without any.
  expect(result.current.failureCount).toBe(1)
})
