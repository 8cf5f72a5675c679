import * as z from 'zod'
import { text, url, uuid } from './fields.ts'

/** Ties a local board to a board of a team project. */
export const ContributionReceipt = z.strictObject({
  /** The cloud that holds the team project. */
  apiOrigin: url,
  projectId: uuid,
  boardId: text(1, 80),
  /** The published revision on which the local copy is based. */
  revision: uuid,
})
export type ContributionReceipt = z.infer<typeof ContributionReceipt>
