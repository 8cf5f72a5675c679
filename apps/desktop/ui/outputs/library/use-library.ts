/*
 * Derives what the output library shows from the project's files and its member boards. Files
 * become outputs, the filter narrows them, the matches are gathered in cards, and `shownCards`
 * picks from these by freshness, format and selection. The user's choices live in state here, and
 * everything else is computed from them at each render. The selection is cut back to the files
 * that are shown, so later actions work on visible files.
 */
import type { InspectedBoardSource } from '@orvenix/model/assembly'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import { useMemo, useState } from 'react'
import { useOutputTrashReview } from '../../../data/accessors/output-trash.ts'
import { useBoardSources, useProject } from '../../../data/accessors/projects.ts'
import { outputCards, savedOutputs } from '../saved/saved-outputs.ts'
import { useOutputFreshness } from '../saved/use-output-freshness.ts'
import { type LibraryFilter, matchingOutputs, NO_FILTER, reviewCount, shownCards } from './library-view.ts'

/**
 * These stand in while data is missing. They are constants because a new array at each render
 * would change the dependencies of the memos below and recompute them every time.
 */
const NO_FILES: FileEntry[] = []
const NO_BOARDS: InspectedBoardSource[] = []
const NOTHING: ReadonlySet<string> = new Set()

/** The outputs of a project as its library shows them: filtered, gathered in cards, judged, some of them selected. */
export function useLibrary(projectId: string) {
  const project = useProject(projectId)
  const boards = useBoardSources(projectId)
  const [filter, setFilter] = useState(NO_FILTER)
  const [selected, setSelected] = useState(NOTHING)
  const [formats, setFormats] = useState<Record<string, string>>({})
  const [error, setError] = useState<string | null>(null)

  const files = project.data?.files ?? NO_FILES
  const members = boards.data?.mode === 'assembly' ? boards.data.sources : NO_BOARDS
  const hasPcb = files.some(({ path }) => path === PCB_PATH)
  const outputs = useMemo(() => savedOutputs(files, members), [files, members])
  const freshness = useOutputFreshness(projectId, outputs, boards, hasPcb)
  const everyCard = useMemo(() => outputCards(outputs), [outputs])
  const { kind, query, scope, reviewOnly } = filter
  // `reviewOnly` is off here because it depends on freshness, which `shownCards` gets. The
  // filter's fields are listed one by one, so switching `reviewOnly` does not match everything
  // anew.
  const matching = useMemo(
    () => matchingOutputs(outputs, { kind, query, scope, reviewOnly: false }),
    [outputs, kind, query, scope],
  )
  // The second argument is true only while no kind is chosen. `showLayers` relies on that when it
  // sets the kind.
  const matchingCards = useMemo(() => outputCards(matching, kind === 'all'), [matching, kind])
  const cards = useMemo(
    () => shownCards(matchingCards, { reviewOnly, freshness, formats, selected }),
    [matchingCards, reviewOnly, freshness, formats, selected],
  )
  const shownPaths = new Set(cards.flatMap(({ card }) => card.files.map(({ path }) => path)))
  // These are all files of the shown cards, not just the format chosen on each, in the order of
  // `matching`.
  const shown = matching.filter(({ path }) => shownPaths.has(path))

  // What is out of sight must not go along with the next action.
  const stillShown = [...selected].filter((path) => shownPaths.has(path))
  // Setting state while rendering makes React render again at once. The sizes are compared so that
  // it happens only when something was dropped: with a and b selected and only a shown, 1 < 2 sets
  // {a}, and then 1 < 1 does nothing.
  if (stillShown.length < selected.size) setSelected(new Set(stillShown))

  const trash = useOutputTrashReview(projectId, outputs)
  const { projectActive, isFetching, isError, data: review } = trash
  /** Why an output can't be moved to the trash now; null when it can. */
  const removalReason = useMemo(() => {
    const checks = new Map(review?.files.map((check) => [check.path, check]))
    return (path: string): string | null => {
      if (projectActive) {
        return 'An active project task may be using this output. Wait or cancel it in Project activity.'
      }
      // This comes before the lookup, so an earlier answer does not count while a new one is being
      // fetched.
      if (isFetching) return 'Checking whether this output can be moved…'
      if (isError) return 'Output removal check unavailable. Refresh the check.'
      const check = checks.get(path)
      if (!check) return 'Output removal check unavailable.'
      return check.eligible ? null : check.reason
    }
  }, [projectActive, isFetching, isError, review])

  return {
    project,
    boards,
    isAssembly: boards.data?.mode === 'assembly',
    members,
    hasPcb,
    outputs,
    freshness,
    filter,
    /** Also ends the selection: its files may be out of sight then. */
    setFilter: (change: Partial<LibraryFilter>) => {
      setFilter({ ...filter, ...change })
      setSelected(NOTHING)
    },
    /** Each manufacturing layer as an output of its own; the selection stays. */
    showLayers: () => setFilter({ ...filter, kind: 'manufacturing' }),
    cards,
    shown,
    needsReview: reviewCount(everyCard, freshness),
    selectedFiles: shown.filter(({ path }) => selected.has(path)),
    // Replaces the selection instead of adding to it; paths given twice count once.
    select: (paths: Iterable<string>) => setSelected(new Set(paths)),
    selected,
    chooseFormat: (key: string, path: string) => setFormats({ ...formats, [key]: path }),
    trash,
    removalReason,
    error,
    setError,
  }
}

export type Library = ReturnType<typeof useLibrary>
