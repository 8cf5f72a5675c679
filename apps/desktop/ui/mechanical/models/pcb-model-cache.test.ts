/*
 * Tests the shared model cache against a fake core service: sharing, eviction by number and by
 * size, and what survives a failed refresh. The recorded calls show whether a model came from the
 * cache or was made anew. The cache belongs to the module and outlives a single test, so each fake
 * has a base URL of its own.
 */
import { expect, test, vi } from 'vitest'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import { type BoardRequest, loadPcbDisplay, type PcbModelSet, refreshPcbDisplays } from './pcb-model-cache.ts'

const MIB = 1024 * 1024
const revision = (digit: number) => String(digit).repeat(64)
const board = (name: string, pcbRevision = revision(1)): BoardRequest => ({ path: `${name}.kicad_pcb`, pcbRevision })

/**
 * The base URL is part of the cache key. Counting it up keeps board “a” of one test from being
 * answered with that of another.
 */
let cores = 0

/** A core service of its own, which makes models of the given size. `fail` has the next one fail. */
function core({ mib = 0 } = {}) {
  const calls: string[] = []
  // Stays set until `fail(null)`, so each call after `fail` is refused, not just one. A refused
  // call is still recorded.
  let failure: string | null = null
  const service: Partial<MechanicalCore> = {
    baseUrl: `http://core-${++cores}`,
    async callTool(_tool, input) {
      const { boardPath, expectedPcbRevision } = input as Record<string, string>
      calls.push(String(boardPath))
      if (failure) throw new Error(failure)
      const coverage = { total: 0, loaded: 0, missing: [] }
      // Echoes the revision that was asked for, since an answer with any other one is rejected.
      return { result: { json: { modelPath: 'm.glb', pcbRevision: expectedPcbRevision, coverage, warnings: [] } } }
    },
    readFileBlob: async () => {
      // Only claims its size; no such memory is allocated.
      const data = { byteLength: mib * MIB } as ArrayBuffer
      return { size: mib * MIB, arrayBuffer: async () => data } as Blob
    },
  }
  return { service: service as MechanicalCore, calls, fail: (message: string | null) => (failure = message) }
}

test('whoever asks for the same model shares it, until it isn’t among the newest', async () => {
  const { service, calls } = core()
  const load = (name: string) => loadPcbDisplay(service, 'p', board(name))
  const [one, other] = await Promise.all([load('a'), load('a')])
  expect(one.data).toBe(other.data)
  // Together with “a” these make 20 models, the most that are kept. The next load of “a” is then a
  // hit, which moves it behind b18 and leaves b0 the oldest.
  for (let at = 0; at < 19; at++) await load(`b${at}`)
  await load('a')
  await load('c') // the 21st: b0 is the oldest now
  expect(calls).toHaveLength(21)
  await load('a')
  await load('b0')
  expect(calls).toHaveLength(22)
})

test('no more than 160 MiB are kept, and no larger model than 50 MiB', async () => {
  const { service, calls } = core({ mib: 50 })
  // Three models take 150 MiB. The fourth would make 200, so “a” goes; “d” and “b” are then hits,
  // and the last “a” has to be made again.
  for (const name of ['a', 'b', 'c', 'd', 'd', 'b', 'a']) await loadPcbDisplay(service, 'p', board(name))
  expect(calls.join(' ')).toBe('a.kicad_pcb b.kicad_pcb c.kicad_pcb d.kicad_pcb a.kicad_pcb')
  await expect(loadPcbDisplay(core({ mib: 51 }).service, 'p', board('a'))).rejects.toThrow('50 MB viewer limit')
})

test('a model stays when it can’t be made anew, but not when its board has changed', async () => {
  const { service, fail } = core()
  const load = async (boards: BoardRequest[], previous: PcbModelSet, refresh = false) => {
    const publish = vi.fn<(models: PcbModelSet, error: string) => void>()
    const { signal } = new AbortController()
    await refreshPcbDisplays(service, 'p', boards, {
      previous: { projectId: 'p', models: previous },
      refresh,
      signal,
      publish,
    })
    // `first` holds the models published before any loading, `last` both arguments of the final
    // call.
    return { first: publish.mock.calls[0]?.[0], last: publish.mock.lastCall }
  }
  const loaded = await load([board('a'), board('b')], {})
  const models = loaded.last?.[0] ?? {}
  expect([Object.keys(models), loaded.last?.[1]]).toEqual([['a.kicad_pcb', 'b.kicad_pcb'], ''])

  fail('KiCad has crashed.')
  // Board “b” is now wanted at another revision, so its old model is dropped at once. “a” has kept
  // its revision and stays, even though its refresh fails.
  const kept = await load([board('a'), board('b', revision(2))], models, true)
  expect(kept.first).toEqual({ 'a.kicad_pcb': models['a.kicad_pcb'] })
  expect(kept.last).toEqual([
    kept.first,
    'a.kicad_pcb: KiCad has crashed. Keeping the loaded model for this PCB revision.\nb.kicad_pcb: KiCad has crashed.',
  ])
  // The service still fails, so this can only come from the cache: the failed refresh has put the
  // earlier entry back.
  expect(await loadPcbDisplay(service, 'p', board('a'))).toBe(models['a.kicad_pcb'])
})
