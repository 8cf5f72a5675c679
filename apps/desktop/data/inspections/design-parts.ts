import { parseSelectionTree } from '@orvenix/common/kicad/design'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { pcbSelectionParts, schematicSelectionParts, type SelectionPart } from './selection-parts.ts'

export interface DesignFiles {
  pcb: Blob | null
  /** The schematic's first sheet. */
  root: Blob | null
  /** A file that is used in several places stands here once for each. */
  sheets: { identity: string; file: Blob }[]
}

export interface DesignParts {
  pcb: SelectionPart[]
  sheets: SelectionPart[][]
}

/** Where the parts lie on the drawings that are made from these files. */
export async function readDesignParts({ pcb, root, sheets }: DesignFiles): Promise<DesignParts> {
  const trees = new Map<Blob, KicadList>()
  const sheetTree = async (file: Blob) => {
    const tree = trees.get(file) ?? parseSelectionTree(await file.text(), 'kicad_sch')
    trees.set(file, tree)
    return tree
  }
  const found: DesignParts = {
    pcb: pcb ? pcbSelectionParts(parseSelectionTree(await pcb.text(), 'kicad_pcb')) : [],
    sheets: [],
  }
  for (const { identity, file } of root ? sheets : []) {
    found.sheets.push(schematicSelectionParts(await sheetTree(file), identity, await sheetTree(root!)))
  }
  return found
}
