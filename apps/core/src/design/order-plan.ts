import type { OrderStep, OrderVendorId, OrderVendorPlan } from '@orvenix/model/orders'
import { BOM_PATH, POSITIONS_PATH } from '@orvenix/model/outputs'
import { PCB_PATH } from '@orvenix/model/project-files'
import { BUILTIN_DESTINATIONS } from '@orvenix/model/shopping'
import { notYet } from '../base/refusal.ts'
import { inWorker } from '../heavy/in-worker.ts'
import { Board } from '../projects/boards.ts'
import type { Project } from '../projects/project.ts'
import { orderReadiness } from './order.ts'

/** How the user orders the board on the website of a manufacturer. Nothing is sent there. */
export async function orderPlan(
  project: Project,
  vendor: OrderVendorId,
  signal: AbortSignal,
): Promise<OrderVendorPlan> {
  const { order, fabricationZip } = await orderReadiness(project, signal)
  const { reasons, vendors } = order
  const { label = vendor, enabled = false } = vendors.find(({ id }) => id === vendor) ?? {}
  if (!enabled) return { vendor, label, enabled, steps: [] }
  if (!fabricationZip || reasons.length > 0)
    throw notYet('not_ready', `This board can’t be ordered yet. ${reasons.join(' ')}`)
  const orderUrl = BUILTIN_DESTINATIONS.find(({ id }) => id === `builtin:${vendor}`)?.url ?? undefined
  return { vendor, label, enabled, orderUrl, steps: await stepsAt(label, { project, fabricationZip }, signal) }
}

async function stepsAt(
  label: string,
  { project, fabricationZip }: { project: Project; fabricationZip: string },
  signal: AbortSignal,
): Promise<OrderStep[]> {
  const pcb = await new Board(project).read(PCB_PATH)
  const { size, copper, thickness } = await inWorker('measureBoard', pcb, signal)
  const measures = [
    ...(size ? [`${size.width.toFixed(1)} × ${size.height.toFixed(1)} mm`] : []),
    `${copper} copper layers`,
    `${Number(thickness.toPrecision(2))} mm thick`,
  ]
  return [
    {
      title: 'Upload the fabrication ZIP',
      body: `Begin an order on the website of ${label} and add ${fabricationZip}. Compare the picture that it shows with your board.`,
    },
    {
      title: 'Check the board’s data',
      body: `It has to read ${measures.join(', ')}. Then choose quantity, colour and surface.`,
    },
    {
      title: 'Add the parts, if they are to be assembled',
      body: `Export the parts list and the placements, and upload ${BOM_PATH} and ${POSITIONS_PATH}. Check each part, its stock and its rotation there: ${label} may want other columns.`,
    },
    {
      title: 'Review and order',
      body: `You order and pay on the website of ${label}. Nothing has been sent there from here.`,
    },
  ]
}
