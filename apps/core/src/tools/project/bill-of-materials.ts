/*
 * Gives the parts that one build of a project takes, as data, as a saved table and as plain lines
 * for agents. Both tools leave the collecting to the design functions; the export hands its review
 * fields on with the request and saves the list that comes back. In words, the lines of the list
 * come first, then the reasons why it is incomplete, then the parts that can't be ordered by it.
 */
import { type BomLine, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { Hash } from '@orvenix/model/fields'
import { BOM_PATH, PartsListFile } from '@orvenix/model/outputs'
import { BomSyncInput } from '@orvenix/model/shopping'
import * as z from 'zod'
import {
  missingParts,
  readBillOfMaterials,
  reviewedBillOfMaterials,
  savePartsList,
} from '../../design/bill-of-materials.ts'
import { defineTool } from '../tool.ts'

export const bomRead = defineTool({
  name: 'bom_read',
  toolset: 'project',
  title: 'Read the parts list',
  description: 'Lists every part that one build of the project takes: those of all its boards, and the hardware.',
  args: z.object({}),
  answer: ProjectBomSnapshot,
  readOnly: true,
  job: 'if long',
  forScreens: true, // agents have parts_list
  run: (_args, { project, signal }) => readBillOfMaterials(project, signal),
})

/** What agents may say of the review before parts go elsewhere. */
export const reviewed = BomSyncInput.extend({
  expectedRevision: Hash.optional().meta({ forScreens: true }),
  allowPartial: z.boolean().default(false).describe('Go on with the parts that can be read where others can’t.'),
})

export const exportBom = defineTool({
  name: 'export_bom',
  toolset: 'export',
  title: 'Export the parts list',
  description: `Saves the parts of one build with their quantities, footprints and part numbers as a table: ${BOM_PATH}.`,
  args: reviewed,
  answer: PartsListFile,
  readOnly: true,
  savesFiles: true,
  job: true,
  async run(asked, { project, signal }) {
    const bom = await reviewedBillOfMaterials(project, asked, signal)
    await savePartsList(project, bom, signal)
    // The reasons for gaps travel as warnings beside the file, so a list that has got this far is
    // saved even when it is incomplete.
    return { files: [BOM_PATH], warnings: missingParts(bom) }
  },
})

/** The parts list as agents read it, a line each. */
export const listInWords = (bom: ProjectBomSnapshot): string =>
  [
    ...bom.lines.map(lineInWords),
    bom.lines.length === 0 && 'There are no parts yet.',
    ...missingParts(bom).map((reason) => `Not complete. ${reason}`),
    unnamedInWords(bom),
  ]
    .filter(Boolean)
    .join('\n')

/** Of these any will do that fits, or none is bought. */
const USUAL_PARTS = /^(?:R|C|FID|TP|JP|H)\d/
/** "DRV8871DDA", "1N4148W" and "74HC14" say which part it is, "Motor" and "4.7uH" don't. */
const PART_NUMBER = /^(?:[A-Z]{2}|[1-4][NS]|74[A-Z])[\w./-]*\d[\w./-]*$/

/** The parts that nobody could order by this list. */
function unnamedInWords({ lines }: ProjectBomSnapshot): string | undefined {
  // Each condition excuses a line, and only one that nothing excuses is reported. The first
  // reference loses everything up to its last colon: "Power:R3" is judged as "R3" and passes as a
  // usual part, while "Power:U2" with the name "Driver" and no mpn or sku is reported.
  const unnamed = lines.filter(
    ({ kind, mpn, sku, name, refs }) =>
      kind === 'pcb' &&
      !mpn &&
      !sku &&
      !PART_NUMBER.test(name) &&
      !USUAL_PARTS.test(refs[0]?.replace(/^.*:/, '') ?? ''),
  )
  if (unnamed.length === 0) return undefined
  return `Nobody could order these by the list: ${unnamed.flatMap(({ refs }) => refs).join(', ')}. Say which parts you mean with the fields "MPN" and "Manufacturer" (circuit_build, schematic_edit).`
}

/**
 * Empty fields drop out before the join. The kind is told only when it isn't "pcb", and the mpn
 * only when it differs from the name, so "U1: 1 × DRV8871DDA" doesn't give the same number twice.
 */
const lineInWords = ({ refs, qty, name, footprint, mpn, sku, kind }: BomLine) =>
  [`${refs.join(' ')}: ${qty} × ${name}`, kind !== 'pcb' && kind, footprint, mpn !== name && mpn, sku]
    .filter(Boolean)
    .join(' | ')
