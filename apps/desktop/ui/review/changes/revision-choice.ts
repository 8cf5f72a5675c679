import type { RevisionEntry } from '@orvenix/model/board-diff'
import { shortRef } from './diff-report.ts'

/** The board's files as they are now. */
export const CURRENT_FILES = 'worktree'

/** Which revisions there are, and which two are to be compared. */
export interface RevisionChoice {
  revisions: readonly RevisionEntry[]
  from: string
  to: string
  /** Whether the core service has told the revisions yet. */
  isListed: boolean
  /** Whether `from` is somebody's choice: the user's, or that of the comparison on show. */
  isChosen: boolean
}

export const FIRST_CHOICE: RevisionChoice = {
  revisions: [{ ref: CURRENT_FILES, title: 'Current worktree' }],
  from: 'HEAD',
  to: CURRENT_FILES,
  isListed: false,
  isChosen: false,
}

type RevisionEvent =
  | { type: 'listed'; revisions: readonly RevisionEntry[] }
  | { type: 'saved'; revision: RevisionEntry }
  | { type: 'chosen'; from?: string | undefined; to?: string | undefined }

export function reduceRevisions(choice: RevisionChoice, event: RevisionEvent): RevisionChoice {
  switch (event.type) {
    case 'listed': {
      if (event.revisions.length === 0) return { ...choice, isListed: true }
      const natural = event.revisions.find(({ ref }) => ref !== CURRENT_FILES)?.ref ?? CURRENT_FILES
      return {
        ...choice,
        revisions: event.revisions,
        from: choice.isChosen ? choice.from : natural,
        isListed: true,
      }
    }
    case 'saved': {
      const { revision } = event
      const others = choice.revisions.filter(({ ref }) => ref !== revision.ref && ref !== CURRENT_FILES)
      return {
        revisions: [{ ref: CURRENT_FILES, title: 'Current files' }, revision, ...others],
        from: revision.ref,
        to: CURRENT_FILES,
        isListed: choice.isListed,
        isChosen: true,
      }
    }
    case 'chosen':
      return {
        ...choice,
        from: event.from ?? choice.from,
        to: event.to ?? choice.to,
        isChosen: choice.isChosen || event.from !== undefined,
      }
  }
}

/** Whether there is nothing yet with which the current files could be compared. */
export const hasNoHistory = ({ isListed, revisions }: RevisionChoice): boolean =>
  isListed && revisions.every(({ ref }) => ref === CURRENT_FILES)

/** What both selectors offer: also the revisions of the last comparison that are listed no more. */
export function revisionOptions({ revisions, from, to }: RevisionChoice): { ref: string; label: string }[] {
  const titles = new Map<string, string>()
  for (const { ref, title } of [...revisions, ...[from, to, CURRENT_FILES].map((ref) => ({ ref, title: ref }))]) {
    if (!titles.has(ref)) titles.set(ref, title)
  }
  return [...titles].map(([ref, title]) => ({ ref, label: revisionLabel({ ref, title }) }))
}

const SAYS_ALL = ['HEAD', CURRENT_FILES]

const revisionLabel = ({ ref, title }: RevisionEntry): string =>
  SAYS_ALL.includes(ref) ? shortRef(ref) : `${shortRef(ref)} · ${title}`
