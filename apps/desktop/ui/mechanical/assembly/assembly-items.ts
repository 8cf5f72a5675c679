import * as z from 'zod'
import { enclosureErrorMessage } from '../../widgets/enclosure-error-message.ts'
import { MechanicalItemPath } from '../../../../../model/paths.ts'

/** Stands for a board of which only the outline and the boxes of its parts are known. */
export const BOARD_ENVELOPE = '@board-envelope'

const coordinate = z.number().min(-1_000_000).max(1_000_000)
const vector = z.tuple([coordinate, coordinate, coordinate])

/** One model of an assembly: millimetres with Z up, degrees about X, Y and Z in this order. */
export const MechanicalItemSchema = z.object({
  id: z.string().min(1).max(500),
  name: z.string().min(1).max(200),
  path: MechanicalItemPath,
  kind: z.enum(['board', 'base', 'lid', 'import']),
  position: vector,
  rotation: vector,
  scale: z.number().positive().max(10_000),
  visible: z.boolean(),
})
export type MechanicalItem = z.infer<typeof MechanicalItemSchema>
export type Vector = MechanicalItem['position']

export const MECHANICAL_LAYOUT_PATH = 'cad/assembly-layout.json'

export const MAX_ITEMS = 100

/** Where files of the user's are copied to. They never change there. */
export const IMPORT_FOLDER = 'cad/imports/'

export const MechanicalLayoutSchema = z.object({
  version: z.literal(1),
  items: z.array(MechanicalItemSchema).max(MAX_ITEMS),
  /** How high boards stood in the generated case at that time: the next one can have other posts. */
  boardHeight: coordinate.optional(),
})
export type MechanicalLayout = z.infer<typeof MechanicalLayoutSchema>

const FORMATS = ['stl', 'obj', 'glb'] as const
export type ModelFormat = (typeof FORMATS)[number]

/** How a model file is read, by the end of its name. Of other files no model can be shown. */
export function modelFormat(name: string): ModelFormat | undefined {
  const end = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  return FORMATS.find((format) => format === end)
}

export const MODEL_MAX_BYTES = 50 * 1024 * 1024

/** Refuses what can't be shown as a model. */
export function validateModelFile(name: string, size: number): void {
  if (!modelFormat(name)) {
    throw new Error('Choose an STL, OBJ or GLB model. STEP editing is available in Advanced CAD.')
  }
  if (!(size >= 1 && size <= MODEL_MAX_BYTES)) throw new Error('Choose a model between 1 byte and 50 MiB.')
}

/** A model as it lies in its file. */
export function mechanicalItem(path: string, kind: MechanicalItem['kind'] = 'import', name?: string): MechanicalItem {
  return {
    id: path,
    name: name ?? path.slice(path.lastIndexOf('/') + 1),
    path,
    kind,
    position: [0, 0, 0],
    rotation: [0, 0, 0],
    scale: 1,
    visible: true,
  }
}

export function parseMechanicalLayout(text: string): MechanicalLayout {
  let json: unknown
  try {
    json = JSON.parse(text)
  } catch (cause) {
    const help = 'Repair it, or delete it to begin anew.'
    throw new Error(`The assembly is damaged: ${MECHANICAL_LAYOUT_PATH} is no JSON text. ${help}`, { cause })
  }
  const { data: layout, error } = MechanicalLayoutSchema.safeParse(json)
  if (!layout)
    throw new Error(`The assembly in ${MECHANICAL_LAYOUT_PATH} can’t be read. ${enclosureErrorMessage(error)}`)
  if (new Set(layout.items.map(({ id }) => id)).size < layout.items.length) {
    throw new Error('Duplicate assembly model identities.')
  }
  return layout
}
