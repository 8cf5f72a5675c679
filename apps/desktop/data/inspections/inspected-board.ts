import { ASSEMBLY_MANIFEST_PATH, BoardSourceSelection, ProjectAssembly } from '@orvenix/model/assembly'
import { PCB_PATH } from '@orvenix/model/project-files'
import { AssemblyBoardModelRevision, BOARD_MODEL_REVISION_PATH, BoardModelRevision } from '@orvenix/model/receipts'
import { namesBoard } from './assembly.ts'
import { InspectedFiles, parseJson, parseReceipt } from './inspected-files.ts'
import type { FileReader } from './seen-project.ts'

/** The boards of an assembly whose files lie in the project; null for a project with one board. */
export async function declaredBoards(project: InspectedFiles) {
  const manifestSha256 = await project.digest(ASSEMBLY_MANIFEST_PATH)
  if (manifestSha256 === null) return null
  const { sources } = ProjectAssembly.parse(parseJson(await project.text(ASSEMBLY_MANIFEST_PATH)))
  return { manifestSha256, members: sources.filter((source) => source.location === 'project') }
}

interface Sentences {
  /** The board isn't there as it was chosen. */
  gone: string
  /** Something has changed while it was inspected. */
  changed: string
}

/** The files of a project's only board, which is chosen by null, or of a member of its assembly. */
export async function inspectedBoard(
  client: FileReader,
  projectId: string,
  selection: BoardSourceSelection | null,
  { gone, changed }: Sentences,
): Promise<InspectedFiles> {
  const board = selection && BoardSourceSelection.parse(selection)
  const project = InspectedFiles.of(client, projectId, changed)
  const assembly = await declaredBoards(project)
  if (!board && !assembly) return project
  const member = assembly?.members.find(({ id }) => id === board?.sourceId)
  const files = member && assembly?.manifestSha256 === board?.manifestSha256 ? project.in(member.directory) : null
  if (!files || (await files.digest(PCB_PATH)) === null) throw new Error(gone)
  return files
}

/** What is known of the making of a board's saved 3D model; null when nobody knows that the model is its own. */
export async function modelReceipt(files: InspectedFiles, projectId: string, board: BoardSourceSelection | null) {
  const text = await files.text(BOARD_MODEL_REVISION_PATH)
  if (!board) return parseReceipt(BoardModelRevision, text)
  const receipt = parseReceipt(AssemblyBoardModelRevision, text)
  return namesBoard(receipt?.boardSource, projectId, board) ? receipt : null
}
