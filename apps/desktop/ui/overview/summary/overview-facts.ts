import { PCB_PATH, PCB_SVG_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import type { FileEntry } from '@orvenix/model/projects'
import type { PcbPreviewState } from '../../../data/inspections/board-revisions.ts'
import { enclosureSourceBoards } from '../../enclosure/geometry/board-files.ts'
import { editableSketchPaths, projectSketchImagePaths } from '../../projects/sketches/sketch-files.ts'
import type { OverviewImage } from '../../widgets/board-images.ts'

/** What a project with one board consists of, by its files. */
export interface DesignFacts {
  hasPcb: boolean
  hasSchematic: boolean
  /** The drawing that is the way into the design. */
  view: 'pcb' | 'schematic'
  label: string
  /** Boards that lie elsewhere in the project, where there is none at its root. */
  boardFiles: string[]
  /** Saved sketches, newest first, and which of them can be drawn on. */
  references: string[]
  editable: string[]
}

export function designFacts(files: readonly FileEntry[]): DesignFacts {
  const paths = files.map(({ path }) => path)
  const hasPcb = paths.includes(PCB_PATH)
  const hasSchematic = paths.includes(SCHEMATIC_PATH)
  return {
    hasPcb,
    hasSchematic,
    view: hasSchematic && !hasPcb ? 'schematic' : 'pcb',
    label: hasPcb ? 'Main board' : hasSchematic ? 'Schematic design' : 'Saved board preview',
    boardFiles: hasPcb || hasSchematic ? [] : enclosureSourceBoards(paths),
    references: projectSketchImagePaths(files),
    editable: editableSketchPaths(files),
  }
}

/** What the overview shows first. */
export type MainCard = 'boards' | 'design' | 'reference' | 'start'

export function mainCard({ hasPcb, hasSchematic, boardFiles, references }: DesignFacts, hasPreview: boolean): MainCard {
  if (boardFiles.length > 0) return 'boards'
  if (hasPcb || hasSchematic || hasPreview) return 'design'
  return references.length > 0 ? 'reference' : 'start'
}

export function overviewSentence(card: MainCard, { view, boardFiles }: DesignFacts): string {
  switch (card) {
    case 'boards':
      return `${boardFiles.length} saved boards in this project. Open a source file or work on their enclosure.`
    case 'reference':
      return 'Select a saved reference to continue your design.'
    case 'start':
      return 'Add a design or describe what you want to build.'
    case 'design':
      return view === 'schematic' ? 'Select your schematic to open its tools.' : 'Select your board to open its tools.'
  }
}

interface PreviewFacts {
  view: DesignFacts['view']
  preview: Pick<OverviewImage, 'path'>
  hasPcb: boolean
  state: PcbPreviewState | undefined
  checking: boolean
  failed: boolean
}

/** How far the picture of the design can be trusted. */
export function imageStatus({ view, preview, hasPcb, state, checking, failed }: PreviewFacts): string {
  if (view === 'schematic') return 'Saved schematic preview · freshness unverified'
  if (preview.path !== PCB_SVG_PATH) return 'Saved image · source unverified'
  if (!hasPcb) return 'PCB source missing · saved drawing'
  if (checking) return 'Checking preview source…'
  if (failed) return 'Preview source check unavailable'
  if (state === 'missing-source') return 'PCB source missing · saved drawing'
  if (state === 'source-changed') return 'PCB changed since preview'
  if (state === 'artifact-changed') return 'Preview changed · source unverified'
  return state === 'matches-source' ? 'Preview matches saved PCB' : 'Saved preview · source unverified'
}

/** Where something can be done about a note on the project's readiness. */
export interface NoteAction {
  label: string
  place: 'drc' | 'exports' | 'files'
}

export function noteAction(note: string): NoteAction {
  if (/\bDRC\b/i.test(note)) return { label: 'Review PCB checks', place: 'drc' }
  if (/\bERC\b/i.test(note)) return { label: 'Review schematic checks', place: 'drc' }
  if (/gerber|fabrication zip|fab house/i.test(note)) return { label: 'Open export files', place: 'exports' }
  return { label: 'Review source files', place: 'files' }
}
