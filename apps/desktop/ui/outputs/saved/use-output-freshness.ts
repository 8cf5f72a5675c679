/*
 * Asks all the checks that a project's outputs need and keeps the judgement of each by path. The
 * answer about the boards comes first: it decides whether the single-board or the assembly checks
 * are enabled, and which board each recorded output is compared with. The answers are then
 * gathered for outputFreshness, one output at a time. The last result is kept in state, both to
 * hold warnings while a check is repeated and to return the same map when nothing visible has
 * changed.
 */
import type { InspectedBoardSource, ProjectBoardSources } from '@orvenix/model/assembly'
import { BOARD_MODEL_PATH, CASE_BASE_PATH, PCB_SVG_PATH } from '@orvenix/model/project-files'
import { useMemo, useState } from 'react'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { memberBoard } from '../../../data/inspections/assembly.ts'
import { certain } from '../../../data/accessors/certain.ts'
import type { useBoardSources } from '../../../data/accessors/projects.ts'
import {
  useAssemblyModelSummaries,
  useAssemblyPreviewRevisions,
  useBoardModelRevision,
  useEnclosureSourceRevision,
  useOutputRevisions,
  usePcbPreviewRevision,
  useVideoInputRevisions,
} from '../../../data/inspections/inspections.ts'
import type { OutputRevisionTarget } from '../../../data/inspections/output-revisions.ts'
import { type Freshness, isAt, outputFreshness } from './output-freshness.ts'
import { isProductVideo, type SavedOutput } from './saved-outputs.ts'

/**
 * One shared array, so that the hook isn't given a new empty list at each render.
 */
const NO_BOARDS: InspectedBoardSource[] = []
const NOTHING: ReadonlyMap<string, Freshness> = new Map()

/** How each of a project's outputs stands beside its sources, by path. It is asked again whenever the project changes. */
export function useOutputFreshness(
  projectId: string,
  outputs: readonly SavedOutput[],
  boards: ReturnType<typeof useBoardSources>,
  hasPcb: boolean,
): ReadonlyMap<string, Freshness> {
  const { data } = boards
  const ready = certain(boards) !== undefined
  const isAssembly = data?.mode === 'assembly'
  // Needs ready as well, since isAssembly is also false while nothing is known of the boards.
  const isSingle = ready && !isAssembly
  const has = (file: string) => outputs.some(({ path }) => path === file)

  // Hooks must run in the same order at each render, so a check that isn't needed is disabled
  // instead of skipped.
  const model = useBoardModelRevision(projectId, { enabled: isSingle && has(BOARD_MODEL_PATH) })
  const drawing = usePcbPreviewRevision(projectId, { enabled: isSingle && has(PCB_SVG_PATH) })
  const enclosure = useEnclosureSourceRevision(projectId, { enabled: isSingle && has(CASE_BASE_PATH) })
  const memberModels = useAssemblyModelSummaries(projectId, isAssembly ? data : null, { enabled: ready })
  const memberDrawings = useAssemblyPreviewRevisions(projectId, isAssembly ? data.sources : NO_BOARDS)
  // Empty until the boards are certain, which leaves no video to ask about.
  const videoPaths = ready ? outputs.flatMap(({ path }) => (isProductVideo(path) ? path : [])) : []
  const videos = useVideoInputRevisions(projectId, videoPaths)
  // Keeps the same list while outputs and boards are the same. Old board data still yields
  // targets; enabled holds back the asking.
  const targets = useMemo(() => (data ? recordedOutputs(outputs, data) : []), [outputs, data])
  const recorded = useOutputRevisions(projectId, targets, { enabled: ready })

  const checks = {
    boards,
    hasPcb,
    model,
    drawing,
    enclosure,
    memberModels,
    memberDrawings: new Map(memberDrawings.map((check) => [check.sourceId, check])),
    videos: new Map(videos.map((check) => [check.path, check])),
    recorded: new Map(recorded.map((check) => [check.path, check])),
  }
  // Holds the map returned last, including warnings carried over from before.
  const [known, setKnown] = useState<ReadonlyMap<string, Freshness>>(NOTHING)
  const current = new Map(
    outputs.map((output): [string, Freshness] => {
      const freshness = outputFreshness(output, checks)
      // Everything is asked again at each change of the project. What needs review must not vanish from under the user's hands.
      const stays = freshness.checking && known.get(output.path)?.warning
      // A carried warning is stored in turn, so it lasts through any number of renders until the
      // check is no longer under way. The final answer then sets or clears it.
      return [output.path, stays ? { ...freshness, warning: true } : freshness]
    }),
  )
  // The same as before unless something has changed, so that hundreds of outputs aren't drawn anew for each answer.
  if (saySame(known, current)) return known
  // Setting state while rendering makes React render again at once. That ends after one more pass,
  // because the same answers then equal what is known.
  setKnown(current)
  return current
}

/**
 * Equal sizes and a match for each current path mean that no path was added or removed.
 */
const saySame = (before: ReadonlyMap<string, Freshness>, now: ReadonlyMap<string, Freshness>) =>
  before.size === now.size &&
  [...now].every(([path, { label, warning }]) => {
    const known = before.get(path)
    return known?.label === label && known.warning === warning
  })

/** The outputs that are judged by a receipt of their own, each with the board that owns it. */
function recordedOutputs(outputs: readonly SavedOutput[], boards: ProjectBoardSources): OutputRevisionTarget[] {
  const { projectId, mode, manifestSha256 } = boards
  return outputs.flatMap(({ path, sourceId }): OutputRevisionTarget[] => {
    // These have checks of their own. isAt also matches them inside a member's directory.
    if (isProductVideo(path) || [BOARD_MODEL_PATH, PCB_SVG_PATH, CASE_BASE_PATH].some((file) => isAt(path, file)))
      return []
    if (mode === 'single') return [{ path, board: rootBoard(projectId) }]
    const source = boards.sources.find((row) => row.source.id === sourceId)?.source
    // Without an owner in this project or a manifest hash there is no board to compare with, so
    // the output gets no recorded check.
    if (!sourceId || !manifestSha256 || source?.location !== 'project') return []
    return [{ path, board: memberBoard(boards, { sourceId, manifestSha256 }) }]
  })
}
