import { createTaskQueue } from '@orvenix/common/tasks'
import type { MechanicalCore } from '../../../data/accessors/mechanical.ts'
import { MECHANICAL_LAYOUT_PATH, type MechanicalLayout } from './assembly-items.ts'

/**
 * One queue for each project, which lives as long as the page: an assembly that is opened again finds what was being saved
 * when it was closed.
 */
const queues = new Map<string, ReturnType<typeof createTaskQueue>>()

function queueOf({ baseUrl }: MechanicalCore, projectId: string) {
  const key = JSON.stringify([baseUrl, projectId])
  const queue = queues.get(key) ?? createTaskQueue()
  queues.set(key, queue)
  return queue
}

/** Resolves once everything saved so far has reached the core service or has failed. */
export const layoutWritten = (core: MechanicalCore, projectId: string): Promise<void> =>
  queueOf(core, projectId)(() => {})

/** Writes the whole file, after all earlier writes of it. */
export function writeLayout(core: MechanicalCore, projectId: string, layout: MechanicalLayout): Promise<void> {
  const text = JSON.stringify(layout)
  return queueOf(core, projectId)(() => core.writeFile(projectId, MECHANICAL_LAYOUT_PATH, text))
}
