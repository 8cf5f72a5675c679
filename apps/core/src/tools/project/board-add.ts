/*
 * Begins an empty PCB, either as the only board of a project or as one more board of a product.
 * The run decides between the two inside a single project change: a lone board is just written at
 * its path, while a named one also gets a source and an instance in the assembly manifest. Ids and
 * folders are derived from the name and made unique against the manifest and the files that exist.
 */
import { ASSEMBLY_MANIFEST_PATH, ProjectAssembly } from '@orvenix/model/assembly'
import { text } from '@orvenix/model/fields'
import { PCB_PATH } from '@orvenix/model/project-files'
import { WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { newBoard } from '../../board/pcb/new-board.ts'
import { readAssembly } from '../../projects/boards.ts'
import { DEVICE_NAME, type Project } from '../../projects/project.ts'
import { readManifest } from '../../projects/projects.ts'
import { checked } from '../../base/request.ts'
import { defineTool } from '../tool.ts'

const millimetres = z.number().min(1).max(1000)

export const boardAdd = defineTool({
  name: 'board_add',
  toolset: 'pcb',
  title: 'Add a board',
  description:
    'Begins an empty PCB of a size in millimetres. In a project that has a board already, name the new one: it becomes a further board of the product, in a folder of its own.',
  args: z.object({
    width: millimetres,
    height: millimetres,
    name: text(1, 120).optional().describe('What the product calls it, such as "Sensor".'),
  }),
  answer: WrittenFiles.extend({ boards: z.array(z.string()) }),
  // Only the first file is named, so both answers of the run must put the PCB first. The last of
  // the boards is the new one, because withBoard appends it.
  forAgents: ({ files: [path], boards }) =>
    [
      `Began ${path}.`,
      ...(boards.length > 0
        ? [
            `The boards: ${boards.join(', ')}. Name one in each call that is about it, such as "board":"${boards.at(-1)}".`,
          ]
        : []),
    ].join(' '),
  // Without a name the template leaves two blanks in a row, which are made one: "Add the board of
  // 30 x 20 mm".
  summary: ({ name, width, height }) => `Add the board ${name ?? ''} of ${width} x ${height} mm`.replace('  ', ' '),
  run: ({ width, height, name }, { board, project }) =>
    project.change(async (writer) => {
      const path = board.prefix + PCB_PATH
      const { assembly, problem } = await readAssembly(project)
      if (problem) throw new Error(problem) // what is wrong there would be gone
      // With no board selected, an assembly means that the product has begun, so a new board is a
      // further one even if no PCB lies at the root.
      const isFirst = !(await project.find(path)) && (board.selection !== undefined || !assembly)
      if (isFirst && (board.selection || !name)) {
        // No manifest is written here. The empty list of boards keeps forAgents from asking for a
        // board name in later calls.
        await writer.write(path, newBoard(width, height))
        return { files: [path], boards: [] }
      }
      if (!name) throw new Error('There is a board already. Name the new one to add it to the product.')
      // A first board that has a name starts a product with nothing else in it. If a board is
      // there already but no assembly, that board becomes its first source.
      const product = assembly ?? (isFirst ? undefined : await productOf(project))
      const next = withBoard(
        product,
        name,
        (await project.files()).map((file) => file.path),
      )
      // The manifest refers to the folder of the new board, so both files are handed over in one
      // call.
      await writer.replaceAll({
        [next.path]: newBoard(width, height),
        [ASSEMBLY_MANIFEST_PATH]: `${JSON.stringify(next.assembly, null, 2)}\n`,
      })
      return {
        files: [next.path, ASSEMBLY_MANIFEST_PATH],
        boards: next.assembly.sources.map((source) => source.name),
      }
    }),
})

/** A project with one board, as a product that can have more. */
async function productOf(project: Project): Promise<ProjectAssembly> {
  // Cut to the 120 characters that the name argument allows as well; a project without a manifest
  // is called "Board".
  const name = (await readManifest(project.folder))?.name.slice(0, 120) ?? 'Board'
  return {
    contract: 'tallvine.assembly.v1',
    sources: [{ id: 'main', name, location: 'project', directory: '.' }],
    instances: [{ id: 'main-1', sourceId: 'main', name }],
    connections: [],
  }
}

/** With a number behind it, it is still one that a product can have. */
const LONGEST_ID = 70

function withBoard(product: ProjectAssembly | undefined, name: string, files: string[]) {
  const known = product ?? { contract: 'tallvine.assembly.v1' as const, sources: [], instances: [], connections: [] }
  // Case is ignored, so "sensor" is refused beside "Sensor".
  if (known.sources.some((source) => source.name.toLowerCase() === name.toLowerCase()))
    throw new Error(`There is a board "${name}" already.`)
  // "Motor & Supply" becomes "motor-supply". A name without any Latin letter or digit leaves
  // nothing, and becomes "board".
  const plain =
    name
      .toLowerCase()
      .replaceAll(/[^a-z\d]+/g, '-')
      .replaceAll(/^-|-$/g, '')
      .slice(0, LONGEST_ID) || 'board'
  // An id also names a folder and, with "-1" behind it, an instance. It has to be free in all
  // these places, or the new board would mix with files or entries that exist.
  const isTaken = (id: string) =>
    DEVICE_NAME.test(id) ||
    known.sources.some((source) => source.id === id) ||
    known.instances.some((instance) => instance.id === `${id}-1`) ||
    files.some((path) => path.startsWith(`boards/${id}/`))
  // Counting starts at 2: if "sensor" is taken, "sensor-2" is tried, then "sensor-3".
  let id = plain
  for (let number = 2; isTaken(id); number++) id = `${plain}-${number}`
  const directory = `boards/${id}`
  const assembly: ProjectAssembly = {
    ...known,
    sources: [...known.sources, { id, name, location: 'project', directory }],
    instances: [...known.instances, { id: `${id}-1`, sourceId: id, name }],
  }
  return { path: `${directory}/${PCB_PATH}`, assembly: checked(assembly, ProjectAssembly) }
}
