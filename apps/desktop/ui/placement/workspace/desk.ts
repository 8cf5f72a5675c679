import { messageOf } from '@orvenix/common/message-of'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { PlacementCore } from '../../../data/accessors/placement.ts'
import type { DraftState } from '../drafts/draft-state.ts'
import { type KeptDraft, placementDrafts } from '../drafts/kept-drafts.ts'
import { lateFailures } from '../drafts/late-failures.ts'
import { type PlacementSource, placementSourceDraftPath } from '../drafts/placement-source.ts'
import type { PlacementJob, PlacementJobResult } from '../geometry/moves/jobs.ts'
import { INITIAL_STATE, type PlacementState } from './workspace-state.ts'

export type RunJob = <Job extends PlacementJob>(
  job: Job,
  signal: AbortSignal,
) => Promise<PlacementJobResult<Job['kind']>>

export interface DeskOptions {
  core: PlacementCore
  baseline: PlacementSource
  /** In the canvas layout. */
  canvas: boolean
  run: RunJob
  /** Boards to try the editor with. */
  examples: () => Promise<{ name: string; text: string }[]>
}

/** What all operations of one draft work with, for as long as its screen is open. */
export interface Desk extends DeskOptions {
  draft: KeptDraft
  view: StoreApi<PlacementState>
  /** The draft's own state is only shown here: it changes through `draft`. */
  set: (change: Partial<Omit<PlacementState, keyof DraftState>>) => void
  /** Asks the canvas to bring these parts into sight, without ids the whole board. */
  fit: (ids?: readonly string[]) => void
  /**
   * Does what the user waits for, and shows how it fails. What is still being done for them is given up for it, and tells
   * no more: its signal is aborted then, as it is when the screen goes.
   */
  perform: (
    busy: string,
    task: (signal: AbortSignal) => Promise<void>,
    failureText?: (error: unknown) => string,
  ) => Promise<void>
  open: () => void
  close: () => void
}

export function createDesk(options: DeskOptions): Desk {
  const { core, baseline, canvas } = options
  const draft = placementDrafts.get(core.baseUrl, baseline)
  const kept = draft.state.getState()
  const view = createStore<PlacementState>(() => ({
    ...INITIAL_STATE,
    ...kept,
    inspectorOpen: !canvas,
    source: draft.knownFiles.size > 1 ? placementSourceDraftPath(baseline) : baseline.path,
  }))
  const set = (change: Partial<PlacementState>) => view.setState(change)
  let operation = new AbortController()
  let stopFollowing = () => {}
  const tellLate = () => {
    const { busy, history } = view.getState()
    // Opening the draft takes all messages away.
    const error = busy || !history ? undefined : lateFailures.take(draft.board)
    if (error) set({ error })
  }
  return {
    ...options,
    draft,
    view,
    set,
    fit: (ids = []) => set({ focus: { ids, nonce: view.getState().focus.nonce + 1 } }),
    async perform(busy, task, failureText = messageOf) {
      operation.abort()
      operation = new AbortController()
      const { signal } = operation
      set({ busy, error: null })
      try {
        await task(signal)
      } catch (error) {
        if (!signal.aborted) set({ error: failureText(error) })
      }
      if (signal.aborted) return
      set({ busy: '' })
      tellLate()
    },
    open: () => {
      set(draft.state.getState())
      const stops = [draft.state.subscribe(set), lateFailures.subscribe(tellLate)]
      stopFollowing = () => stops.forEach((stop) => stop())
      tellLate()
    },
    close: () => {
      operation.abort()
      stopFollowing()
      void draft.copy.flush()
    },
  }
}
