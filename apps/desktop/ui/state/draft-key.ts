import { computerOf } from '@orvenix/common/loopback'
import type { UiFields } from './ui-state.ts'

/** The draft key of a new chat that belongs to no project. A chat that exists has its thread id as its key. */
export const DRAFT_KEY_NEW = '__new__'

export const newChatDraftKey = (projectId: string | null | undefined): string =>
  projectId ? `${DRAFT_KEY_NEW}:${projectId}` : DRAFT_KEY_NEW

/** Under which key the store keeps what stands in the composer. */
export const shownDraftKey = ({ activeThreadId, activeProjectId }: UiFields): string =>
  activeThreadId ?? newChatDraftKey(activeProjectId)

/** The draft of a project's notes outlives the core service that it was begun with. */
export const notesDraftKey = (baseUrl: string, projectId: string): string =>
  JSON.stringify([computerOf(baseUrl), projectId])
