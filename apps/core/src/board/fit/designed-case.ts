import type { BoardCase } from '@orvenix/model/board-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitReport } from '@orvenix/model/enclosure-fit'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { MadeFile } from '../fabrication/made-file.ts'
import { mirrored, stl } from '../case/body.ts'
import { caseDrawing } from '../case/case-drawing.ts'
import type { BoardFeatures } from '../case/board-features.ts'
import type { CasePlan } from '../case/case-plan.ts'
import { caseSolids } from '../case/case-solids.ts'
import { caseRecord } from '../case/make-case.ts'
import { placeBoard } from '../case/placed-board.ts'
import type { Room } from '../draw/part-boxes.ts'
import { stepFile } from '../case/step-file.ts'
import { type DesignBoard, planDesign } from './design-plan.ts'
import { fitReport } from './fit-report.ts'
import { issue } from './issues.ts'
import { ownCase } from './own-case.ts'

export interface CaseQuestion {
  design: EnclosureDesign
  boards: DesignBoard[]
  /** The shape of an existing case, as an STL file. */
  source?: Uint8Array | undefined
}

export interface CaseAnswer {
  report: EnclosureFitReport
  /** Where boards can be in an existing case. */
  room?: Room | undefined
  /** STL files, in the frame of the design. */
  meshes: { base?: Uint8Array; lid?: Uint8Array }
}

/** Whether boards fit a case. */
export async function checkDesign({ design, boards, source }: CaseQuestion): Promise<CaseAnswer> {
  if (design.mode === 'generated') {
    return { report: fitReport(design, boards, { plan: planDesign(design, boards) }), meshes: {} }
  }
  if (!source) throw new Error('Choose the enclosure file first.')
  const own = await ownCase(source, design, boards)
  const report = fitReport(design, boards, { own })
  return { report: { ...report, geometry: { closed: own.isClosed } }, room: own.room, meshes: { base: stl(own.body) } }
}

/** The same with the shape of the case. */
export async function previewDesign(question: CaseQuestion): Promise<CaseAnswer> {
  const { design, boards } = question
  if (design.mode === 'imported') return checkDesign(question)
  const plan = planDesign(design, boards)
  const [base, lid] = await caseSolids(plan, true)
  if (!base || !lid) throw new Error('The case came out empty.')
  const report = fitReport(design, boards, { plan })
  return { report: { ...report, geometry: { closed: true } }, meshes: { base: stl(base), lid: stl(lid) } }
}

/** While the checks of a case go on. */
export const pending = issue('review', 'verification-pending', 'The shape is there. Its checks have not finished.')

export interface DesignOrder extends CaseQuestion {
  madeAt: string
  /** The project's own board without the measures of its parts. */
  estimated: BoardFeatures | undefined
}

/** What is printed and what CAD programs read. They show the real thing, so their y points up. */
export async function buildDesign({
  design,
  boards,
  source,
  madeAt,
  estimated,
}: DesignOrder): Promise<{ files: MadeFile[]; about?: BoardCase }> {
  if (source) {
    const { body, isClosed } = await ownCase(source, design, boards)
    const real = mirrored(body)
    return {
      files: [
        { name: '.stl', data: stl(real) },
        ...(isClosed ? [{ name: '.step', data: stepFile('enclosure', [real], madeAt) }] : []),
      ],
    }
  }
  const plan = planDesign(design, boards)
  const [base, lid] = await caseSolids(plan)
  if (!base || !lid) throw new Error('The case came out empty.')
  const own = boards.find(({ placement }) => placement.path === PCB_PATH)
  return {
    files: [
      { name: '.stl', data: stl(base) },
      { name: '-lid.stl', data: stl(lid) },
      { name: '.step', data: stepFile('enclosure', [base, lid], madeAt) },
      { name: '.svg', data: caseDrawing(plan) },
    ],
    ...(own && { about: recordOf(own, plan, estimated) }),
  }
}

/** As the project's own board sees the case, whatever else is in it. */
function recordOf(
  { placement, features, fit }: DesignBoard,
  plan: CasePlan,
  estimated: BoardFeatures | undefined,
): BoardCase {
  const board = placeBoard(features, placement)
  const { x, y, z, rotation } = placement
  return caseRecord({ board, estimated: estimated && placeBoard(estimated, placement) }, plan, {
    pcbRevision: fit.pcbRevision,
    placement: { x, y, z, rotation },
    // Parts may stand up to the lid itself, which gives way to those at the walls.
    headroomMm: plan.rim - board.z,
    // Their screws are the user's choice.
    screws: [],
    warnings: [],
  })
}
