import * as z from 'zod'

/** The manufacturing services for which an order can be prepared. */
export const OrderVendorId = z.enum(['jlcpcb', 'pcbway', 'laser', 'cnc'])
export type OrderVendorId = z.infer<typeof OrderVendorId>

/**
 * What is known of a check report that an order asks for. "stale": the design changed since; "not_required" and
 * "not_applicable": none is asked for, or none can exist.
 */
export const OrderCheckStatus = z.enum(['not_required', 'missing', 'stale', 'pass', 'fail', 'not_applicable'])
export type OrderCheckStatus = z.infer<typeof OrderCheckStatus>

/** Whether a project can be ordered. */
export const OrderReadiness = z.object({
  ready: z.boolean(),
  hasGerbers: z.boolean(),
  hasFabricationZip: z.boolean(),
  hasRouted: z.boolean(),
  hasKicadPcb: z.boolean(),
  checks: z.object({ drc: OrderCheckStatus, erc: OrderCheckStatus }),
  /** What stands in the way of the order. */
  reasons: z.array(z.string()),
  /** What doesn't, but should be known. */
  warnings: z.array(z.string()),
})
export type OrderReadiness = z.infer<typeof OrderReadiness>

export const OrderVendor = z.object({ id: OrderVendorId, label: z.string(), enabled: z.boolean() })
export type OrderVendor = z.infer<typeof OrderVendor>

/** The answer of GET /projects/ID/order. */
export const ProjectOrder = OrderReadiness.extend({ vendors: z.array(OrderVendor) })
export type ProjectOrder = z.infer<typeof ProjectOrder>

export const OrderStartInput = z.object({ vendor: OrderVendorId })
export type OrderStartInput = z.infer<typeof OrderStartInput>

export const OrderStep = z.object({ title: z.string(), body: z.string() })
export type OrderStep = z.infer<typeof OrderStep>

/** How to order at the vendor's website. Nothing is uploaded, ordered or paid by it. */
export const OrderVendorPlan = z.object({
  vendor: OrderVendorId,
  label: z.string(),
  enabled: z.boolean(),
  /** The vendor's page where the user places the order. */
  orderUrl: z.string().optional(),
  steps: z.array(OrderStep),
})
export type OrderVendorPlan = z.infer<typeof OrderVendorPlan>
