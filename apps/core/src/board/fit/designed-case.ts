import type { BoardCase } from '@orvenix/model/board-case'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitIssue, EnclosureFitReport } from '@orvenix/model/enclosure-fit'
import { PCB_PATH } from '@orvenix/model/project-files'
import type { MadeFile } from '../fabrication/made-file.ts'
import { mirrored, stl } from '../case/body.ts'
import { caseDrawing } from '../case/case-drawing.ts'
import type { BoardFeatures } from '../case/board-features.ts'
import type { CasePlan } from '../case/case-plan.ts'
import { type Builder, caseBodies, type CaseSolids, caseSolids, withCaseSolids } from '../case/case-solids.ts'
import { listed } from '../case/case-warnings.ts'
import { cutParts } from '../case/cut-parts.ts'
import { caseRecord } from '../case/make-case.ts'
import { placeBoard } from '../case/placed-board.ts'
import type { Room } from '../draw/part-boxes.ts'
import { stepFile } from '../case/step-file.ts'
import { solids } from '../pcb/areas.ts'
import { askedChecks, notChecked } from './asked-checks.ts'
import { type DesignBoard, planDesign } from './design-plan.ts'
import { fitReport, withIssues } from './fit-report.ts'
import { fitQuestion, issue, type SeenBoard } from './issues.ts'
import type { PartModels } from './model-issues.ts'
import { ownCase } from './own-case.ts'

export interface CaseQuestion {
  design: EnclosureDesign
  boards: DesignBoard[]
  /** The shape of an existing case, as an STL file. */
  source?: Uint8Array | undefined
  /** For a design that asks to compare them. */
  models?: PartModels | undefined
}

export interface CaseAnswer {
  report: EnclosureFitReport
  /** Where boards can be in an existing case. */
  room?: Room | undefined
  /** STL files, in the frame of the design. */
  meshes: { base?: Uint8Array; lid?: Uint8Array }
}

/** Whether boards fit a case. */
export async function checkDesign(question: CaseQuestion): Promise<CaseAnswer> {
  const { design, boards, source, models } = question
  if (design.mode === 'generated') {
    const plan = planDesign(design, boards)
    const report = fitReport(design, boards, { plan })
    if (report.status !== 'blocked') return finishedCase(question, plan, report)
    return {
      report: withIssues(report, notChecked(design, 'solve what keeps the case from being made first')),
      meshes: {},
    }
  }
  if (!source) throw new Error('Choose the enclosure file first.')
  const own = await ownCase(source, design, boards, models)
  const report = fitReport(design, boards, { own })
  return { report: { ...report, geometry: { closed: own.isClosed } }, room: own.room, meshes: { base: stl(own.body) } }
}

/** The same with the shape of the case, also of one that can't be built yet. */
export async function previewDesign(question: CaseQuestion): Promise<CaseAnswer> {
  const { design, boards } = question
  if (design.mode === 'imported') return checkDesign(question)
  const plan = planDesign(design, boards)
  return finishedCase(question, plan, fitReport(design, boards, { plan }))
}

/** Makes the solids of a new case and lays them over its boards before anybody calls it sound. */
async function finishedCase(
  { design, boards, models }: CaseQuestion,
  plan: CasePlan,
  report: EnclosureFitReport,
): Promise<CaseAnswer> {
  const library = await solids()
  return withCaseSolids(plan, (made, build) => {
    const question = fitQuestion(design, boards)
    const [base, lid] = caseBodies(made, build, true).map(stl)
    const issues = [
      ...question.boards.flatMap((board) => cutIssues(build, made, board)),
      ...askedChecks(library, build, made, question, { posts: plan.posts, models }),
    ]
    return {
      report: { ...withIssues(report, issues), geometry: { closed: true } },
      meshes: { ...(base && { base }), ...(lid && { lid }) },
    }
  })
}

function cutIssues(build: Builder, made: CaseSolids, { path, placed, rooms }: SeenBoard): EnclosureFitIssue[] {
  const cut = cutParts(build, made, placed)
  return (['base', 'lid'] as const).flatMap((where) => {
    const refs = cut[where]
    if (refs.length === 0) return []
    const message = `${path}: the ${where} of the case would cut ${listed(refs)}. Move the board or enlarge the case.`
    return [
      issue(
        'error',
        'shell-surface',
        message,
        rooms.filter(({ name }) => refs.includes(name)),
      ),
    ]
  })
}

/** While the checks of a case go on. */
export const pending = issue('review', 'verification-pending', 'The shape is there. Its checks have not finished.')

export interface DesignOrder extends CaseQuestion {
  madeAt: string
  /** Each board without the measures of its parts. */
  estimated: (BoardFeatures | undefined)[]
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
  const records = boards.map((board, index) => ({
    ...recordOf(board, plan, estimated[index]),
    boardPath: board.placement.path,
  }))
  const own = records.find(({ boardPath }) => boardPath === PCB_PATH)
  return {
    files: [
      { name: '.stl', data: stl(base) },
      { name: '-lid.stl', data: stl(lid) },
      { name: '.step', data: stepFile('enclosure', [base, lid], madeAt) },
      { name: '.svg', data: caseDrawing(plan) },
    ],
    ...(own && { about: { ...own, others: records.filter((one) => one !== own) } }),
  }
}

/** As one board sees the case, whatever else is in it. */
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
