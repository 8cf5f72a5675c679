import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import type { SchematicPreviewInspection } from '../../../data/inspections/schematic-inspection.ts'

/** How far a drawing can be trusted: its words, and the tone in which they stand. */
export interface PreviewStatus<Tone extends string> {
  label: string
  tone: Tone
}

export interface PcbPreviewFacts {
  /** The drawing is being made, or its board changed. */
  busy: boolean
  /** It is certain that the project has just this board. */
  scopeReady: boolean
  /** The drawing says that its units are the board's millimetres. */
  coordinatesVerified: boolean
  /** Undefined until it has been looked at. */
  state: PcbPreviewState | undefined
  checking: boolean
  failed: boolean
}

const PCB_LABELS: Partial<Record<PcbPreviewState, string>> = {
  'matches-source': 'Preview origin unverified',
  'source-changed': 'PCB changed since preview',
  'artifact-changed': 'Preview changed outside export',
  'missing-source': 'PCB source missing',
}

/** Only proof gives "matches". A board that has changed keeps its warning while the drawing is made anew. */
export function pcbPreviewStatus(facts: PcbPreviewFacts): PreviewStatus<'matches' | 'changed' | 'unverified'> {
  const { busy, scopeReady, coordinatesVerified, state, checking, failed } = facts
  const isCertain = !busy && scopeReady && !checking && !failed
  if (isCertain && state === 'matches-source' && coordinatesVerified) {
    return { label: 'Preview matches PCB', tone: 'matches' }
  }
  return { label: label(), tone: state === 'source-changed' ? 'changed' : 'unverified' }

  function label(): string {
    if (busy) return 'Updating preview…'
    if (!scopeReady) return 'Board source scope unverified'
    if (checking) return 'Checking preview…'
    if (failed) return 'Could not verify preview'
    return (state && PCB_LABELS[state]) ?? 'Saved preview · unverified'
  }
}

export interface SchematicPreviewFacts {
  busy: boolean
  scopeReady: boolean
  /** The project has a schematic. */
  hasSource: boolean
  state: SchematicPreviewInspection['state'] | undefined
  /** The drawing was made a moment ago, and nothing went wrong. */
  updated: boolean
}

export function schematicPreviewStatus(
  facts: SchematicPreviewFacts,
): PreviewStatus<'matches-source' | 'changed' | 'unverified'> {
  const { busy, scopeReady, hasSource, state, updated } = facts
  const isOutdated = !hasSource || state === 'source-changed' || state === 'artifact-changed'
  if (scopeReady && isOutdated) return { label: label(), tone: 'changed' }
  return { label: label(), tone: state === 'source-unchanged' ? 'matches-source' : 'unverified' }

  function label(): string {
    if (busy) return 'Updating schematic drawing…'
    if (!scopeReady) return 'Board source scope unverified'
    if (!hasSource) return 'Saved drawing · Native schematic missing'
    if (state === 'source-unchanged') return 'Saved native sheets match this drawing'
    if (state === 'source-changed') return 'Schematic changed · Showing an earlier drawing'
    if (state === 'artifact-changed') return 'Drawing changed or is missing · Reopen circuit view'
    return updated ? 'Drawing updated · Source unverified' : 'Saved preview · Source unverified'
  }
}

/** One of a board's previews, as far as its status depends on it. */
interface PreviewFacts {
  error: Error | null
  updating: boolean
}

interface BoardPreviewFacts {
  /** It is certain which board is meant. */
  enabled: boolean
  showsLayers: boolean
  /** A plain drawing stands in for the model. */
  hasDrawing: boolean
  pcb: PreviewFacts
  layers: PreviewFacts
  model: PreviewFacts & {
    data: { model: { pendingModels: number } } | undefined
    isEarlier: boolean
    isFetching: boolean
  }
}

/** One line on the board as it will look. */
export function boardPreviewStatus(facts: BoardPreviewFacts): string {
  const { enabled, showsLayers, hasDrawing, pcb, layers, model } = facts
  if (showsLayers ? layers.error : model.error) {
    return hasDrawing ? 'Showing PCB drawing · 3D unavailable' : 'Preview needs attention'
  }
  if (pcb.error) return pcb.error.message
  const lacksModels = !showsLayers && !model.isEarlier && model.data && model.data.model.pendingModels > 0
  if (lacksModels) return model.isFetching ? 'Loading component models…' : 'Showing available components'
  if (!enabled) return 'Checking board source…'
  if (model.updating || layers.updating || pcb.updating) return 'Updating from saved board…'
  return 'Saved board · previews ready'
}
