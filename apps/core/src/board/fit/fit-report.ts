/*
 * Gathers what several checks find about one design into a report with a status, the outside size
 * and the revision of each board. The boards are first placed in the case as one question, which
 * the room, support and port checks share. A planned case adds its supports and lugs, an own case
 * its measured body and the issues found with it. Findings that come later are joined to a
 * finished report, and its status is then worked out anew.
 */
import { bounds, type Point } from '@orvenix/common/polygons'
import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitIssue, EnclosureFitReport } from '@orvenix/model/enclosure-fit'
import { enclosureFootprint, lidScrewFootprint } from '@orvenix/model/enclosure-lid-screws'
import type { Body } from '../case/body.ts'
import type { CasePlan } from '../case/case-plan.ts'
import type { DesignBoard } from './design-plan.ts'
import { fitQuestion, issue } from './issues.ts'
import type { OwnCase } from './own-case.ts'
import { portIssues } from './port-issues.ts'
import { roomIssues } from './room-issues.ts'
import { supportIssues } from './support-issues.ts'

/** Whether a case fits its boards, and they it: one that is made by a plan, or the owner's own. */
export function fitReport(
  design: EnclosureDesign,
  boards: DesignBoard[],
  { plan, own }: { plan?: CasePlan; own?: OwnCase },
): EnclosureFitReport {
  const question = fitQuestion(design, boards)
  const issues = [
    ...(own?.issues ?? []),
    ...roomIssues(question),
    ...supportIssues(question, plan ?? supportsOf(own)),
    ...portIssues(question, own?.shutIn),
    ...methodNotes(design),
  ]
  // Without a plan or without lugs this is empty, and the size comes from the plain footprint of
  // the design.
  const points = plan?.lugs?.map(({ x, y }): [number, number] => [x, y]) ?? []
  const { width, depth, height } = own
    ? sizeOf(own.body)
    : points.length > 0
      ? lidScrewFootprint(design, points)
      : enclosureFootprint(design)
  return {
    status: statusOf(issues),
    issues,
    outsideSize: { width, depth, height },
    boardRevisions: Object.fromEntries(boards.map(({ placement, fit }) => [placement.path, fit.pcbRevision])),
  }
}

/** From outside. */
function sizeOf({ points }: Body) {
  const { minX, minY, maxX, maxY } = bounds([points.map(([x, y]): Point => [x, y])])
  // Here z takes the second place of each point, so minY and maxY are the lowest and the highest
  // z: from 0 to 22 gives a height of 22.
  const { minY: bottom, maxY: top } = bounds([points.map(([x, , z]): Point => [x, z])])
  return { width: maxX - minX, depth: maxY - minY, height: top - bottom }
}

/**
 * Without any error it is still 'review', even for an empty list; there is no third status.
 */
const statusOf = (issues: EnclosureFitIssue[]) =>
  issues.some(({ severity }) => severity === 'error') ? 'blocked' : 'review'

/** With what only the finished solids tell. */
export function withIssues(report: EnclosureFitReport, more: EnclosureFitIssue[]): EnclosureFitReport {
  // The status has to come from the joined list: one error among the new issues turns 'review'
  // into 'blocked'.
  const issues = [...more, ...report.issues]
  return { ...report, status: statusOf(issues), issues }
}

const supportsOf = ({ posts, rests }: Partial<OwnCase> = {}) => (posts && rests ? { posts, rests } : undefined)

function methodNotes({ mode, confirmed }: EnclosureDesign): EnclosureFitIssue[] {
  return [
    ...(mode === 'imported' && !confirmed
      ? [
          issue(
            'review',
            'dimensions',
            'Confirm the inside of your case: it is measured from the file, not from the part.',
          ),
        ]
      : []),
    issue(
      'review',
      'coverage',
      'Boards and parts were compared as boxes. Heights without a 3D model are estimated; strength, heat and bent cables are not checked.',
    ),
  ]
}
