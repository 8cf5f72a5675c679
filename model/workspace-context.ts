import * as z from 'zod'
import { dateTime, someText, text } from './fields.ts'

/** What the user was looking at when a message was sent. */
export const WorkspaceContext = z.strictObject({
  projectId: someText.nullable(),
  label: text(1, 160),
  /** JSON text that describes the view. */
  details: text(1, 16_000),
  capturedAt: dateTime,
})
export type WorkspaceContext = z.infer<typeof WorkspaceContext>
