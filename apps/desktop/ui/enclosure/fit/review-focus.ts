import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { StoreApi } from 'zustand'
import {
  type DesignerChoices,
  type DesignerState,
  type FitReviewTarget,
  mountingBoards,
} from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { fitProblemTitle } from './issue-codes.ts'
import { enclosureReviewTarget, enclosureReviewTargets } from './review-targets.ts'

// Which fit issue is looked at, and at which of its places.

interface Designer {
  view: StoreApi<DesignerState>
  set: (change: Partial<DesignerChoices>) => void
}

const targetsOf = (state: DesignerState, issue: EnclosureFitIssue): FitReviewTarget[] =>
  state.design ? enclosureReviewTargets(issue, state.design, mountingBoards(state)) : []

/** Where an issue is, with all its places; null for one that is nowhere in particular. */
export const reviewTarget = (state: DesignerState, issue: EnclosureFitIssue): FitReviewTarget | null =>
  state.design && enclosureReviewTarget(issue, state.design, mountingBoards(state))

/** Leads there in 3D. The compact view shows one place at a time, the options all of them. */
export function showIssue(designer: Designer, issue: EnclosureFitIssue, target?: FitReviewTarget): void {
  const state = designer.view.getState()
  const first = state.advanced ? null : (targetsOf(state, issue)[0] ?? null)
  clearIssue(designer) // whoever has turned away from it is led there again
  designer.set({ focusedIssue: issue, focusedTarget: target ?? first, showRisks: true })
}

export const clearIssue = ({ set }: Designer): void => set({ focusedIssue: null, focusedTarget: null })

export const closeReview = ({ set }: Designer): void =>
  set({ reviewOpen: false, focusedIssue: null, focusedTarget: null })

/** The same finding in another report. */
const isSameIssue = (one: EnclosureFitIssue, other: EnclosureFitIssue): boolean =>
  one.code === other.code && one.severity === other.severity && one.message === other.message

/** Keeps looking at the same issue when the report was put together anew. */
export function followReport(state: DesignerState): Pick<DesignerState, 'focusedIssue' | 'focusedTarget'> {
  const { focusedIssue: old, focusedTarget, report } = state
  const issues = report?.issues ?? []
  if (!old || old.code === 'coverage' || issues.includes(old)) return { focusedIssue: old, focusedTarget }
  const issue = issues.find((one) => isSameIssue(one, old)) ?? null
  const target = issue && focusedTarget && targetsOf(state, issue).find((one) => isSameTarget(one, focusedTarget))
  return { focusedIssue: issue, focusedTarget: target ?? null }
}

const isSameTarget = (one: FitReviewTarget, other: FitReviewTarget): boolean =>
  one.kind === other.kind &&
  one.boardPath === other.boardPath &&
  (other.reference === undefined ? one.regions[0]?.name === other.regions[0]?.name : one.reference === other.reference)

/** One place of the issue that is looked at. */
export interface FitReviewItem {
  id: string
  issue: EnclosureFitIssue
  target: FitReviewTarget
  label: string
}

export function reviewItems(state: DesignerState): FitReviewItem[] {
  const { focusedIssue, report } = state
  if (!focusedIssue || !report) return []
  const { issues } = report
  const index = issues.includes(focusedIssue)
    ? issues.indexOf(focusedIssue)
    : issues.findIndex((one) => isSameIssue(one, focusedIssue))
  const issue = issues[index]
  if (!issue) return []
  return targetsOf(state, issue).map((target, at) => ({
    id: `${index}:${at}`,
    issue,
    target,
    label: [fitProblemTitle(issue), ...(target.reference ? [target.reference] : [])].join(' · '),
  }))
}

/** Which of them is looked at. */
export function selectedItem(items: readonly FitReviewItem[], { focusedTarget }: DesignerState): number {
  const index = items.findIndex(
    ({ target }) =>
      target.reference === focusedTarget?.reference &&
      target.boardPath === focusedTarget?.boardPath &&
      target.point.every((length, axis) => length === focusedTarget?.point[axis]),
  )
  return Math.max(index, 0)
}

/** What a place is called among the others of its issue. */
export const placeLabel = ({ reference, regions, boardPath }: FitReviewTarget, index: number): string =>
  reference || regions[0]?.name || (boardPath && enclosureFileLabel(boardPath)) || `Part ${index + 1}`
