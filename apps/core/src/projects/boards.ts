import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { sha256 } from '@orvenix/common/node/sha256'
import { PCB_PATH, PCB_SVG_PATH, SCHEMATIC_PATH } from '@orvenix/model/project-files'
import { open } from 'node:fs/promises'
import { directoryPrefix } from '@orvenix/common/project-paths'
import {
  ASSEMBLY_MANIFEST_PATH,
  type AssemblyBoardSource,
  type BoardSourceSelection,
  type InspectedBoardSource,
  ProjectAssembly,
  type ProjectBoardSources,
  type ReceiptBoardSource,
} from '@orvenix/model/assembly'
import { OutputRevision } from '@orvenix/model/outputs'
import { receiptPath } from '@orvenix/model/receipts'
import * as z from 'zod'
import { timestamp } from '../base/clock.ts'
import { isProjectPath, type NextFiles, type Project, type ReadableProject } from './project.ts'
import { recordAt, recordIn, soundRecord } from './record-file.ts'
import { Refusal } from '../base/refusal.ts'

/** A file of a board as it was read. */
export interface Source {
  /** Relative to the board's folder. */
  path: string
  data: Buffer
  sha256: string
}

/** One board of a project: the one at its root, or a member of its assembly. */
export class Board<Of extends ReadableProject = Project> {
  readonly project: Of
  readonly directory: string
  /** Absent for the board at the root. */
  readonly selection?: BoardSourceSelection

  constructor(project: Of, directory = '.', selection?: BoardSourceSelection) {
    this.project = project
    this.directory = directory
    this.selection = selection
  }

  /** What the project paths of the board's files begin with. */
  get prefix(): string {
    return directoryPrefix(this.directory)
  }

  /** What the receipts of a member's outputs name as their owner; the board at the root names none. */
  get boardSource(): ReceiptBoardSource | undefined {
    return this.selection && { projectId: this.project.id, ...this.selection }
  }

  async read(path: string): Promise<Source> {
    const data = await this.project.read(this.prefix + path)
    return { path, data, sha256: sha256(data) }
  }

  /** Schematics also name sheets that can't lie in any project, such as "C:/a". */
  async has(path: string): Promise<boolean> {
    const whole = this.prefix + path
    return isProjectPath(whole) && (await this.project.find(whole)) !== undefined
  }

  /** The same as `read` for a file that may not be there. */
  async find(path: string): Promise<Source | undefined> {
    return (await this.has(path)) ? this.read(path) : undefined
  }

  /** The file's hash; null where it isn't there. With `text` this is how the judge of saved files sees a board. */
  async digest(path: string): Promise<string | null> {
    const whole = this.prefix + path
    return (isProjectPath(whole) && (await this.project.sha256(whole))) || null
  }

  async text(path: string): Promise<string | null> {
    return (await this.find(path))?.data.toString() ?? null
  }

  /** The record that a file holds as JSON. Undefined also when somebody has damaged it. */
  async findRecord<T>(path: string, schema: z.ZodType<T>): Promise<T | undefined> {
    const file = await this.find(path)
    return file && soundRecord(file.data, schema)
  }

  /** What is known of the making of an output, as long as nobody has changed it since. */
  async receiptOf({ path, sha256: own }: Pick<Source, 'path' | 'sha256'>): Promise<OutputRevision | undefined> {
    const receipt = await this.findRecord(receiptPath(path), OutputRevision)
    return receipt?.artifactSha256 === own ? receipt : undefined
  }

  /**
   * An output of this board, and after it its receipt, which names what it was made from as it was read then. The output
   * counts as current for as long as these files stay the same.
   */
  output(
    path: string,
    data: Uint8Array | string,
    basis: OutputRevision['basis'],
    inputs: Pick<Source, 'path' | 'sha256'>[],
    pcbSha256?: string,
  ): NextFiles {
    const receipt = OutputRevision.parse({
      contract: 'tallvine.output-revision.v1',
      projectId: this.project.id,
      board: this.selection,
      artifact: path,
      artifactSha256: sha256(data),
      basis,
      inputs: inputs.map((input) => ({ path: input.path, sha256: input.sha256 })),
      pcbSha256,
      generatedAt: timestamp(),
      dependencies: 'unverified',
    })
    return {
      [this.prefix + path]: data,
      [receiptPath(this.prefix + path)]: JSON.stringify(receipt, null, 2),
    }
  }
}

/** The board that a caller has chosen; without a choice the one at the root. */
export async function boardOf<Of extends ReadableProject>(
  project: Of,
  selection?: BoardSourceSelection,
): Promise<Board<Of>> {
  if (!selection) return new Board(project)
  const { assembly, manifestSha256 } = await readAssembly(project)
  const source = assembly?.sources.find(({ id }) => id === selection.sourceId)
  if (source?.location === 'unresolved') {
    throw new Refusal(409, 'not_imported', `"${source.name}" has not been imported into the project.`)
  }
  if (manifestSha256 !== selection.manifestSha256 || source?.location !== 'project') {
    throw new Refusal(409, 'board_changed', 'The boards of this project have changed. Choose the board again.')
  }
  return new Board(project, source.directory, selection)
}

/** The board that somebody has named: as the product calls it, or by the path of its file or folder. A single one has its project's name. */
export async function boardCalled(
  project: ReadableProject,
  name: string,
  projectName?: string,
): Promise<BoardSourceSelection | undefined> {
  const { assembly, manifestSha256 } = await readAssembly(project)
  if (!assembly) {
    if ([PCB_PATH, '.', projectName].includes(name)) return undefined
    throw new Refusal(
      404,
      'no_such_board',
      `There is no board "${name}": this project has one only. Leave out which is meant.`,
    )
  }
  const wanted = name.toLowerCase()
  const found = assembly.sources.find((source) => {
    const own = source.location === 'project' ? [source.directory, directoryPrefix(source.directory) + PCB_PATH] : []
    return [source.id, source.name, ...own].some((known) => known.toLowerCase() === wanted)
  })
  if (found) return { sourceId: found.id, manifestSha256 }
  throw new Refusal(404, 'no_such_board', `There is no board "${name}", only ${namesOf(assembly)}.`)
}

/** Of those that can be worked on. */
const namesOf = ({ sources }: ProjectAssembly) =>
  sources.flatMap(({ location, name }) => (location === 'project' ? [name] : [])).join(', ')

/** Refuses the root of a product whose boards lie in folders of their own. */
export async function refuseNoBoard({ project, selection, directory }: Board<ReadableProject>): Promise<void> {
  if (selection) return
  const { assembly } = await readAssembly(project)
  const isMember = assembly?.sources.some((source) => source.location === 'project' && source.directory === directory)
  if (assembly && !isMember)
    throw new Refusal(
      409,
      'no_board_chosen',
      `This project has several boards. Name one in "board": ${namesOf(assembly)}.`,
    )
}

/** What the project's boards are and which of them can be used. Only `observedAt` differs while nothing has changed. */
export async function inspectBoardSources(project: ReadableProject, projectName: string): Promise<ProjectBoardSources> {
  const { assembly, manifestSha256 } = await readAssembly(project)
  const declared: AssemblyBoardSource[] = assembly?.sources ?? [
    { id: 'main', name: projectName.slice(0, 120), location: 'project', directory: '.' },
  ]
  return {
    projectId: project.id,
    mode: assembly ? 'assembly' : 'single',
    assembly,
    manifestSha256,
    sources: await Promise.all(declared.map((source) => inspectSource(project, source))),
    observedAt: timestamp(),
    editing: assembly ? 'explicit-source-tools' : 'single-board-only',
  }
}

/** Where the project's boards lie. */
export async function boardDirectories(project: ReadableProject): Promise<{ directory: string }[]> {
  const { assembly } = await readAssembly(project)
  const members = (assembly?.sources ?? []).filter((source) => source.location === 'project')
  return [{ directory: '.' }, ...members]
}

/** All boards that can be worked on: the members of a product, and the one at the root. */
export async function boardsIn(project: Project): Promise<Board[]> {
  const { assembly, manifestSha256 } = await readAssembly(project)
  const members = (assembly?.sources ?? []).flatMap((source) =>
    source.location === 'project' && manifestSha256 !== null
      ? [new Board(project, source.directory, { sourceId: source.id, manifestSha256 })]
      : [],
  )
  return [...members, new Board(project)]
}

type ReadAssembly =
  | { assembly: ProjectAssembly; manifestSha256: string; problem?: string }
  | { assembly: null; manifestSha256: null; problem?: undefined }

/** The product's boards. A wrong connection is left out, with a `problem` that names it: it must not take the boards along. */
export async function readAssembly(project: ReadableProject): Promise<ReadAssembly> {
  const manifest = await recordAt(project, ASSEMBLY_MANIFEST_PATH, z.unknown())
  if (!manifest) return { assembly: null, manifestSha256: null }
  const { data } = manifest
  const manifestSha256 = sha256(data)
  try {
    return { assembly: recordIn(ASSEMBLY_MANIFEST_PATH, data, ProjectAssembly), manifestSha256 }
  } catch (error) {
    const { connections, ...boards } = record(manifest.record) ?? {}
    const given: unknown[] = Array.isArray(connections) ? connections : []
    const isSound = (one: unknown) => ProjectAssembly.safeParse({ ...boards, connections: [one] }).success
    const { data: assembly } = ProjectAssembly.safeParse({ ...boards, connections: given.filter(isSound) })
    if (!assembly) throw error
    return { assembly, manifestSha256, problem: messageOf(error) }
  }
}

async function inspectSource(project: ReadableProject, source: AssemblyBoardSource): Promise<InspectedBoardSource> {
  if (source.location === 'unresolved') {
    return { source, status: 'unresolved', reason: 'This board has not been imported into the project.' }
  }
  const existing = async (path: string) => {
    const whole = directoryPrefix(source.directory) + path
    return (await project.find(whole)) && whole
  }
  const [pcbPath, schematicPath, previewPath] = await Promise.all(
    [PCB_PATH, SCHEMATIC_PATH, PCB_SVG_PATH].map(existing),
  )
  const found = { source, schematicPath, previewPath }
  const pcb = pcbPath && (await project.find(pcbPath))
  if (!pcb)
    return { ...found, status: 'missing', reason: `${directoryPrefix(source.directory)}${PCB_PATH} is missing.` }
  // One board that nobody may read leaves the others as they are.
  const isSound = await beginsAsBoard(pcb.file).catch(() => undefined)
  if (!isSound) {
    const reason = `${pcbPath} ${isSound === undefined ? "can't be read" : 'is no KiCad board'}.`
    return { ...found, status: 'blocked', reason }
  }
  const pcbSha256 = await project.sha256(pcbPath)
  return { ...found, status: 'available', pcbPath, pcbSha256, bytes: pcb.stats.size }
}

export const isBoard = (data: Buffer): boolean => /^\s*\(kicad_pcb\s/.test(data.toString('utf8', 0, 64))

async function beginsAsBoard(file: string): Promise<boolean> {
  const handle = await open(file)
  try {
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(64))
    return isBoard(buffer.subarray(0, bytesRead))
  } finally {
    await handle.close()
  }
}
