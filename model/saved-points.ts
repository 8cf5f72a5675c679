import * as z from 'zod'
import { dateTime, Hash, someText } from './fields.ts'

/** Where the core service keeps them in a project, each in a folder of its own. */
export const SAVED_POINTS_FOLDER = '.orvenix/revisions'

/** Files of a project as they were when the user saved them to compare them later. */
export const SavedPoint = z.object({
  label: someText,
  savedAt: dateTime,
  /** Their SHA-256 by their paths. */
  files: z.record(z.string(), Hash),
})
export type SavedPoint = z.infer<typeof SavedPoint>
