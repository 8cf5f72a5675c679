import type { BoardCase } from '@orvenix/model/board-case'
import type { MadeFile } from '../fabrication/made-file.ts'
import { stl } from './body.ts'
import type { BoardFeatures } from './board-features.ts'
import { caseDrawing } from './case-drawing.ts'
import { type CaseWishes, LIP, planCase } from './case-plan.ts'
import { caseSolids } from './case-solids.ts'
import { caseWarnings } from './case-warnings.ts'
import { stepFile } from './step-file.ts'

export interface MadeCase {
  features: BoardFeatures
  about: BoardCase
  /** By what follows the case's name: "-lid.stl". */
  files: MadeFile[]
}

export interface CaseOrder {
  name: string
  pcbRevision: string
  wishes: CaseWishes
  madeAt: string
}

const rounded = (mm: number) => Math.round(mm * 100) / 100

/** A printable case around a board: its parts for a printer, both for CAD programs, and a drawing of its openings. */
export async function makeCase(features: BoardFeatures, order: CaseOrder): Promise<MadeCase> {
  if (!features.hasOutline) throw new Error('This board has no closed outline yet. Draw it on the layer Edge.Cuts.')
  const plan = planCase(features, order.wishes)
  const [base, lid] = await caseSolids(plan)
  if (!base || !lid) throw new Error('The case came out empty.')
  const { params, outer, rim, openings, vents, clips } = plan
  const about: BoardCase = {
    contract: { name: 'orvenix.enclosure', version: '2.0.0' },
    pcbRevision: order.pcbRevision,
    outline: features.outline,
    holes: features.holes,
    params,
    headroomMm: rim - (params.snapFit ? LIP.snapDepth : LIP.depth) - params.floorMm - params.standoffMm,
    openings: openings.map(({ toRim: _toRim, ...opening }) => opening),
    outerMm: {
      width: rounded(outer.maxX - outer.minX),
      depth: rounded(outer.maxY - outer.minY),
      height: rounded(rim + params.lidMm),
    },
    vents: vents.reduce((sum, { shapes }) => sum + shapes.length, 0),
    clips: clips.length,
    warnings: caseWarnings(features, plan),
  }
  return {
    features,
    about,
    files: [
      { name: '.stl', data: stl(base) },
      { name: '-lid.stl', data: stl(lid) },
      { name: '.step', data: stepFile(order.name, [base, lid], order.madeAt) },
      { name: '.svg', data: caseDrawing(plan) },
    ],
  }
}
