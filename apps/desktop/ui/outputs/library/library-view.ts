import type { Freshness } from '../saved/output-freshness.ts'
import { filterSavedOutputs, type OutputCard, type OutputFilter, type SavedOutput } from '../saved/saved-outputs.ts'

export interface LibraryFilter {
  kind: OutputFilter
  query: string
  /** "all", "project" for outputs of no particular board, or "source:" with the id of a board. */
  scope: string
  /** Only what somebody should look at. */
  reviewOnly: boolean
}

export const NO_FILTER: LibraryFilter = { kind: 'all', query: '', scope: 'all', reviewOnly: false }

export const isFiltered = ({ kind, query, scope, reviewOnly }: LibraryFilter): boolean =>
  kind !== 'all' || query !== '' || scope !== 'all' || reviewOnly

const SOURCE = 'source:'
export const scopeOfSource = (sourceId: string): string => SOURCE + sourceId
export const sourceOfScope = (scope: string): string | undefined =>
  scope.startsWith(SOURCE) ? scope.slice(SOURCE.length) : undefined

/** The outputs that pass the filter but for their need of review. */
export function matchingOutputs(outputs: readonly SavedOutput[], { kind, query, scope }: LibraryFilter) {
  const sourceId = scope === 'project' ? null : sourceOfScope(scope)
  return filterSavedOutputs(outputs, { kind, query, ...(sourceId !== undefined && { sourceId }) })
}

type Statuses = ReadonlyMap<string, Freshness>

const needsReview = ({ files }: OutputCard, freshness: Statuses) =>
  files.some(({ path }) => freshness.get(path)?.warning)

/** A card as it is shown. */
export interface ShownCard {
  card: OutputCard
  /** The format that the user has chosen, or the first. */
  file: SavedOutput
  freshness: Freshness
  /** The first of its files that somebody should look at. */
  concern: { file: SavedOutput; label: string } | null
  /** Whether all of its files are selected. */
  isSelected: boolean
}

interface Choices {
  reviewOnly: boolean
  freshness: Statuses
  /** By the card's key, the path of the format to show. */
  formats: Readonly<Record<string, string>>
  selected: ReadonlySet<string>
}

const UNKNOWN: Freshness = { label: 'Source not checked', warning: false }

export function shownCards(
  cards: readonly OutputCard[],
  { reviewOnly, freshness, formats, selected }: Choices,
): ShownCard[] {
  const wanted = reviewOnly ? cards.filter((card) => needsReview(card, freshness)) : cards
  return wanted.map((card) => {
    const file = card.files.find(({ path }) => path === formats[card.key]) ?? card.primary
    const concern = card.files.find(({ path }) => freshness.get(path)?.warning)
    return {
      card,
      file,
      freshness: freshness.get(file.path) ?? UNKNOWN,
      concern: concern ? { file: concern, label: freshness.get(concern.path)!.label } : null,
      isSelected: card.files.every(({ path }) => selected.has(path)),
    }
  })
}

/** How many of the cards hold something that somebody should look at. */
export const reviewCount = (cards: readonly OutputCard[], freshness: Statuses): number =>
  cards.filter((card) => needsReview(card, freshness)).length
