/*
 * Turns the diff of a comparison into what the page tells of it: groups of labelled changes for
 * the list, and a line of status. Each change carries the target by which its shapes are found in
 * the drawing. The status is built on the same groups, so a report is said to have no changes
 * exactly when its list is empty.
 */
import type { BoardDiff, BoardDiffReport, ListedComponent, ListedNet, NetNode } from '@orvenix/model/board-diff'
import type { DiffTarget } from './diff-drawing.ts'

/** A change as the list shows it, and what it marks in the drawing. */
export interface DiffItem {
  label: string
  target: DiffTarget
}

export interface ChangeGroup {
  title: string
  tone: 'success' | 'danger' | 'warning'
  items: DiffItem[]
}

/** What has changed between the two revisions; kinds of changes that there are none of are left out. */
export function changeGroups(diff: BoardDiff | undefined): ChangeGroup[] {
  if (!diff) return []
  const { components, nets } = diff
  // The list keeps this order and uses the titles as keys, so they must differ. A changed net
  // takes the parts from before and after, so that one which has left it is marked too; a part in
  // both is listed twice, which does no harm, as the drawing puts the references in a set.
  const groups: ChangeGroup[] = [
    { title: 'Added', tone: 'success', items: components.added.map(partItem) },
    { title: 'Removed', tone: 'danger', items: components.removed.map(partItem) },
    {
      title: 'Changed',
      tone: 'warning',
      items: components.changed.map(({ ref, reasons }) => ({
        label: `${ref} (${reasons.join(', ')})`,
        target: { kind: 'part', id: ref },
      })),
    },
    { title: 'Nets added', tone: 'success', items: nets.added.map(netItem) },
    { title: 'Nets removed', tone: 'danger', items: nets.removed.map(netItem) },
    {
      title: 'Nets changed',
      tone: 'warning',
      items: nets.changed.map(({ name, addedNodes, removedNodes, before, after }) => ({
        label: `${name} (+${addedNodes.length}/−${removedNodes.length})`,
        target: { kind: 'net', id: name, refs: refsOf([...(before?.nodes ?? []), ...(after?.nodes ?? [])]) },
      })),
    },
  ]
  // The panel and the status both read an empty result as "no changes", so a group without items
  // must not stay.
  return groups.filter(({ items }) => items.length > 0)
}

const partItem = ({ ref, value }: ListedComponent): DiffItem => ({
  label: value ? `${ref} ${value}` : ref,
  target: { kind: 'part', id: ref },
})

/**
 * A net listed without nodes gets no references: only shapes that carry its own name are then
 * marked.
 */
const netItem = ({ name, nodes = [] }: ListedNet): DiffItem => ({
  label: name,
  target: { kind: 'net', id: name, refs: refsOf(nodes) },
})

const refsOf = (nodes: readonly NetNode[]): string[] => nodes.map(({ ref }) => ref)

/**
 * Only kind and id count, not the references or the object itself. A part and a net of the same
 * name differ, and two nulls are the same.
 */
export const isSameTarget = (a: DiffTarget | null, b: DiffTarget | null): boolean =>
  a?.kind === b?.kind && a?.id === b?.id

/** The comparison in one line. */
export function diffHeadline(report: BoardDiffReport | null): string {
  const summary = report?.summary
  if (!summary) return 'Compare a saved point or Git revision with current files.'
  const { added, removed, changed, moved, netsAdded, netsRemoved, netsChanged } = summary
  return `+${added} / −${removed} / ~${changed} parts · ${moved} moved · nets +${netsAdded}/−${netsRemoved}/~${netsChanged}`
}

/** Nothing is known of a document that couldn't be read. */
function leftOut({ documents, problems = [] }: BoardDiffReport): string {
  if (problems.length === 0) return ''
  // Only one document is named: if both flags are false, it is the PCB.
  if (documents?.pcb === false) return ' The PCB wasn’t compared.'
  return documents?.schematic === false ? ' The schematic wasn’t compared.' : ''
}

export function comparisonStatus(report: BoardDiffReport | null): string {
  // The diff decides this, not the summary's figures, and it comes first, so that an empty
  // comparison isn't shown as a row of zeros.
  if (report && changeGroups(report.diff).length === 0) {
    return `No part or net changes in this saved comparison.${leftOut(report)}`
  }
  return `${report ? 'Saved comparison · ' : ''}${diffHeadline(report)}`
}
