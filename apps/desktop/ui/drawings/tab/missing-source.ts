/*
 * Holds the words and file types for a board whose native PCB or schematic isn't linked. From the
 * same facts it makes a text for the user and a JSON description for the agent, and from the
 * user's choice a question to send. Both the text and the description keep found files apart from
 * confirmed ones.
 */
import type { AssemblySelection } from '../../../data/inspections/assembly.ts'
import type { InspectedBoardSource } from '@orvenix/model/assembly'

export type NativeKind = 'pcb' | 'schematic'
export type SourceRequest = 'find' | 'import' | 'generate'

/**
 * Made for the middle of a sentence, so "schematic" stays in lower case.
 */
export const nativeLabel = (kind: NativeKind): string => (kind === 'pcb' ? 'PCB' : kind)

/** What the user asks the agent for. `name` is the board's. */
export function sourceQuestion(request: SourceRequest, kind: NativeKind, name: string | undefined): string {
  const label = nativeLabel(kind)
  // An empty name counts as none. Finding a PCB for a board called Sensor gives "Find the matching
  // native PCB for Sensor."
  const target = name ? `for ${name}` : 'for this project'
  // Each request returns from its own case and there is no default, so a new kind of request needs
  // a case here.
  switch (request) {
    case 'find':
      return `Find the matching native ${label} ${target}. Search the project's files and its source repository first, confirm which design belongs here, then show it on this canvas.`
    case 'import':
      return `Import the attached native ${label} ${target}. Check the matching source, the sheets it references and its dependencies, keep the existing files, and show the imported design here.`
    case 'generate':
      return `Help me create a proposed ${label} ${target}. Reuse a matching existing design if there is one; otherwise explain the design and what needs review before it is applied.`
  }
}

export interface MissingSource {
  kind: NativeKind
  /** The board's folder in the project. */
  directory: string
  selection?: AssemblySelection | undefined
  source?: InspectedBoardSource | undefined
  /** Files of the right kind, of which nobody knows yet whether they belong to this board. */
  candidates: readonly string[]
  /** The project's files could not be read. */
  inventoryFailed: boolean
  /** Sheets in the format before KiCad 6. */
  hasOldSheets: boolean
}

/** What the agent gets to know of the view. */
export const missingSourceDetails = ({ candidates, ...missing }: MissingSource): string =>
  JSON.stringify({
    ...missing,
    possibleNativeFiles: candidates,
    candidatesAreNotMatchedSources: true,
    instruction:
      'Inspect the existing files and where this source came from first. Verify the root sheet, the referenced files, the revision and which board source owns shared files before linking or copying anything. Keep the native files that exist. Equal names or timestamps do not prove that two designs are electrically the same. Keep anything generated as a proposal for review.',
  })

export function missingSourceText({ kind, candidates, inventoryFailed, hasOldSheets }: MissingSource): string {
  // The order decides when several facts hold: candidates come first, even if the file list failed
  // or old sheets exist, because they give the user something to check. With one candidate the
  // text starts "1 possible native file is".
  const count = candidates.length
  if (count > 0) {
    const files = count === 1 ? 'file is' : 'files are'
    return `${count} possible native ${files} already in this source folder. Check which design belongs to this board before linking it.`
  }
  // Comes before the texts below, since without a file list nobody can say that no design exists.
  if (inventoryFailed) {
    return 'The project file list could not be read. Retry or ask the agent to inspect the source.'
  }
  if (hasOldSheets) {
    return 'This schematic is in the format of KiCad 5, which can’t be drawn here. Open it in a newer KiCad and save it: then it appears.'
  }
  return `No linked native ${nativeLabel(kind)} was found. Find an existing design, import your files or ask Tallvine to create one.`
}

/**
 * Either kind accepts the project file and the current schematic format. The older schematic and
 * library files are offered for a schematic only.
 */
const EXTENSIONS = {
  pcb: ['kicad_pcb', 'kicad_pro', 'kicad_sch'],
  schematic: ['kicad_sch', 'kicad_pro', 'sch', 'lib', 'dcm'],
}

export const designFiles = (kind: NativeKind) => ({ name: 'KiCad design files', extensions: EXTENSIONS[kind] })
