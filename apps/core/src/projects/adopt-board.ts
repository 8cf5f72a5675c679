import { randomUUID } from 'node:crypto'
import { posix } from 'node:path'
import { parse, patch, q } from '@orvenix/common/kicad/tree'
import { directoryPrefix } from '@orvenix/common/project-paths'
import { sha256 } from '@orvenix/common/node/sha256'
import { ASSEMBLY_MANIFEST_PATH } from '@orvenix/model/assembly'
import {
  earlierFolder,
  KICAD_PROJECT_PATH,
  KICAD_RULES_PATH,
  PCB_PATH,
  SCHEMATIC_PATH,
} from '@orvenix/model/project-files'
import type { ProjectManifest } from '@orvenix/model/projects'
import { sheetFields } from '../board/schematic/schematic.ts'
import { boardDirectories, isBoard, readAssembly } from './boards.ts'
import { timestamp } from '../base/clock.ts'
import { Refusal } from '../base/refusal.ts'
import { replaceFiles, takeBack } from './earlier-files.ts'
import { schematicBeside } from './imported-board.ts'
import { LIBRARY_TABLES, withLibrariesOf } from './library-tables.ts'
import type { NextFiles, Project, ProjectWriter, ReadableProject } from './project.ts'
import { readManifest, type Projects } from './projects.ts'

type ImportedBoard = NonNullable<ProjectManifest['importedBoard']>

export interface AdoptedFolder {
  project: Project
  /** The boards among which the user can choose: all that came with the folder, unless it is clear which ones are meant. */
  boards: string[]
  /** The one that the project works on. */
  adoptedBoard?: string
}

/**
 * Makes a project of a folder with KiCad files, which works on its only board. With several the user chooses; without any
 * there may be a schematic.
 */
export async function adoptFolder(projects: Projects, folder: string, name: string): Promise<AdoptedFolder> {
  let boards: string[] = []
  let adoptedBoard: string | undefined
  const project = await projects.adopt(randomUUID(), folder, { name }, async (found, writer) => {
    const paths = (await found.files()).map(({ path }) => path)
    if (paths.includes(ASSEMBLY_MANIFEST_PATH)) return {} // a product's boards are worked on where they lie
    const designs = paths.filter((path) => /\.kicad_pro$/i.test(path))
    boards = paths.filter(isBoardFile)
    const [only] = boards
    if (only && boards.length === 1 && isBoard(await found.read(only))) {
      adoptedBoard = only
      return { importedBoard: (await copyBoard(found, writer, only, true)).importedBoard }
    }
    const [design] = designs
    if (boards.length === 0 && design && designs.length === 1) {
      await replaceFiles(found, writer, 'another-board', await designFrom(found, design, true))
    }
    return {}
  })
  return boards.length > 0 ? { project, boards, adoptedBoard } : boardsOf(project)
}

/** What there is to choose in a project that has been worked on before: nothing, if it has a board at its root or members. */
export async function boardsOf(project: Project): Promise<AdoptedFolder> {
  const paths = (await project.files()).map(({ path }) => path)
  const directories = await boardDirectories(project).catch(() => undefined)
  if (!directories) return { project, boards: [] } // whoever opens it is told what is wrong with its boards
  const own = directories
    .map(({ directory }) => directoryPrefix(directory) + PCB_PATH)
    .find((path) => paths.includes(path))
  return own ? { project, boards: [own], adoptedBoard: own } : { project, boards: paths.filter(isBoardFile) }
}

const isBoardFile = (path: string) => /(?:^|\/)(?!_autosave-)[^/]*\.kicad_pcb$/i.test(path)

/** What the project works on now, and where it lies as it was before. */
interface Adopted {
  files: string[]
  kept: string | undefined
  /** Changes that are taken back together with an earlier one, in words. */
  later?: string[]
}

/**
 * Makes an imported board the one that the project works on, with its schematic. The imported files stay as they are, and
 * the board before it is kept. What a tool has replaced comes back as it was.
 */
export async function adoptBoard(projects: Projects, project: Project, path: string): Promise<Adopted> {
  const earlier = earlierFolder(path)
  if (earlier) {
    const { about, ...adopted } = await takeBack(project, earlier, path)
    if (about && adopted.files.includes(PCB_PATH)) {
      await projects.update(project, { importedBoard: about.importedBoard })
    }
    return adopted
  }
  const { assembly } = await readAssembly(project)
  const isMember = (directory: string) =>
    assembly?.sources.some((source) => source.location === 'project' && source.directory === directory)
  const folder = posix.dirname(path)
  if (assembly && (!isMember('.') || (folder !== '.' && isMember(folder)))) {
    throw new Refusal(409, 'several_boards', 'The boards of this product are worked on where they lie.')
  }
  const isFirst = (await projects.manifest(project)).importedBoard === undefined
  const { importedBoard, ...adopted } = await project.change((writer) => copyBoard(project, writer, path, isFirst))
  await projects.update(project, { importedBoard })
  return adopted
}

async function copyBoard(
  project: Project,
  writer: ProjectWriter,
  path: string,
  isFirst: boolean,
): Promise<Adopted & { importedBoard: ImportedBoard }> {
  const pcb = await project.read(path)
  if (!isBoard(pcb)) throw new Refusal(400, 'no_board', `"${path}" is no KiCad board.`)
  const isWorkingOne = await isSameFile(project, path, PCB_PATH)
  const files = path === PCB_PATH ? {} : await designFrom(project, path, isFirst)
  const schematicSha256 = await project.sha256(schematicBeside(path))
  return {
    files: Object.keys(files),
    kept: await replaceFiles(project, writer, 'another-board', files),
    importedBoard: {
      path: isWorkingOne ? PCB_PATH : path,
      adoptedAt: timestamp(),
      pcbSha256: sha256(pcb),
      ...(schematicSha256 && { schematicSha256 }),
    },
  }
}

/** To some disks "Board.kicad_pcb" is "board.kicad_pcb": then there is no copy to work on. */
async function isSameFile(project: ReadableProject, one: string, other: string): Promise<boolean> {
  if (one.toLowerCase() !== other.toLowerCase()) return false
  const [a, b] = await Promise.all([project.find(one), project.find(other)])
  return a !== undefined && a.file === b?.file
}

/** What the project works on, by the endings of the files from which it is copied. */
const WORKING_FILES = Object.entries({
  kicad_pcb: PCB_PATH,
  kicad_pro: KICAD_PROJECT_PATH,
  kicad_sch: SCHEMATIC_PATH,
  kicad_dru: KICAD_RULES_PATH,
})

/**
 * What the project is to work on, copied from what has the name of a board or a project file: the settings, the schematic and
 * the design rules. Its libraries become those of the project.
 */
async function designFrom(project: Project, path: string, isFirst: boolean): Promise<NextFiles> {
  const files: NextFiles = {}
  for (const [ending, working] of WORKING_FILES) {
    const next = await workingCopy(project, path, ending)
    if (next) files[working] = next
    else if (!isFirst) files[working] = null // it belongs to the other board
  }
  const folder = posix.dirname(path)
  if (folder === '.') return files
  for (const name of LIBRARY_TABLES) {
    const [table, present] = await Promise.all([
      readIfThere(project, posix.join(folder, name)),
      readIfThere(project, name),
    ])
    const next = table && withLibrariesOf(folder, table.toString(), present?.toString())
    if (next !== undefined) files[name] = next
  }
  return files
}

/**
 * The file that has the name of a board or project file and this ending, as it has to read at the project's root; nothing
 * when it lies there already. What it names beside itself, such as models of parts, stays where it is.
 */
async function workingCopy(project: ReadableProject, path: string, ending: string): Promise<Buffer | undefined> {
  const source = `${path.replace(/\.kicad_\w+$/i, '')}.${ending}`
  const file = WORKING_FILES.some(([, working]) => working === source) ? undefined : await readIfThere(project, source)
  const folder = posix.dirname(path)
  if (!file || folder === '.') return file
  const text = file.toString().replaceAll('${KIPRJMOD}/', `\${KIPRJMOD}/${q(folder).slice(1, -1)}/`)
  return Buffer.from(ending === 'kicad_sch' ? withSheetsIn(text, folder) : withFramesIn(text, folder))
}

const readIfThere = async (project: ReadableProject, path: string) =>
  (await project.find(path)) ? project.read(path) : undefined

/** The text of a project file that names the frames around its drawings by their way from outside its folder. */
const withFramesIn = (text: string, folder: string): string =>
  text.replaceAll(/("page_layout_descr_file":\s*)"([^"$/\\:][^"\\:]*)"/g, (_all, name: string, file: string) => {
    return name + JSON.stringify(posix.join(folder, file))
  })

/** The text of a root sheet that names the sheets below it by their way from outside its folder. */
function withSheetsIn(text: string, folder: string): string {
  try {
    const root = parse(text)
    const moved = root.map((item) => {
      if (typeof item === 'string' || item[0] !== 'sheet') return item
      const { file, fileField } = sheetFields(item)
      if (!fileField || /^(?:\$|\/|\w:)/.test(file)) return item // names its place in full
      const named = [...fileField.slice(0, 2), q(posix.join(folder, file.replaceAll('\\', '/'))), ...fileField.slice(3)]
      return item.map((field) => (field === fileField ? named : field))
    })
    return patch(text, root, moved)
  } catch {
    return text // whoever opens it is told what is wrong with it
  }
}

/**
 * Takes in the schematic of the imported board if it has one by now: those of KiCad 5 and older have to be saved anew first.
 * Gives the path of one that still has to be.
 */
export async function takeInSchematic(project: Project): Promise<string | undefined> {
  const path = (await readManifest(project.folder))?.importedBoard?.path ?? PCB_PATH
  const schematic = path === PCB_PATH ? undefined : await workingCopy(project, path, 'kicad_sch')
  if (schematic) {
    await project.change(async (writer) => {
      if (!(await project.find(SCHEMATIC_PATH))) await writer.write(SCHEMATIC_PATH, schematic) // drawn by now, it stays
    })
  }
  const old = path.replace(/\.kicad_pcb$/i, '.sch')
  return !schematic && (await project.find(old)) ? old : undefined
}
