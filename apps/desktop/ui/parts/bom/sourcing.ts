/*
 * Turns a snapshot of the parts list and a batch size into a question for the assistant: the
 * figures travel as JSON in the details, the request itself as plain text.
 */
import type { BomLine, ProjectBomSnapshot } from '@orvenix/model/bill-of-materials'
import { askAboutSurface } from '../../state/assistant.ts'

/** Drafts the question whether all parts of so many builds can be had. */
export function askAboutSourcing(snapshot: ProjectBomSnapshot, lines: readonly BomLine[], batch: number): void {
  const { projectId, revision, coverage } = snapshot
  // Each line carries its need per build and for the whole batch: a qty of 3 with a batch of 50
  // gives required 150.
  const details = {
    revision,
    coverage,
    buildQuantity: batch,
    lines: lines.map(({ refs, name, mpn, sku, qty }) => ({
      refs,
      name,
      mpn,
      sku,
      qtyPerBuild: qty,
      required: qty * batch,
    })),
  }
  askAboutSurface(
    { projectId, label: 'Parts / Batch sourcing', details: JSON.stringify(details) },
    `Review sourcing for ${batch} complete builds. Verify current immediate assembly stock for every assembled component at its required quantity, with its exact part identifier and Basic/Extended status. Flag missing information, ask for approval before choosing any replacement, and do not change the design while sourcing is unresolved.`,
  )
}
