/*
 * Checks what is derived from a project's threads: the conversation it goes on with, the name of a
 * draft, and the order of its running agents. The helper gives threads equal times and one
 * project, so each case states only what sets it apart.
 */
import type { ThreadRecord } from '@orvenix/model/threads'
import { expect, test } from 'vitest'
import { draftConversation, draftWorkspaceTitle, projectAssistantRuns } from './project-threads.ts'

const thread = (id: string, fields: Partial<ThreadRecord> = {}) =>
  ({
    id,
    projectId: 'p',
    title: 'New chat',
    archived: false,
    updatedAt: '2',
    createdAt: '1',
    ...fields,
  }) as ThreadRecord

test('a project goes on with its newest conversation', () => {
  // "older" was created last but updated earlier, so it loses to b; "archived" and "other" are
  // newer still, and are passed over.
  const threads = [
    thread('a'),
    thread('b'),
    thread('older', { updatedAt: '1', createdAt: '9' }),
    thread('archived', { archived: true, updatedAt: '3' }),
    thread('other', { projectId: 'q', updatedAt: '3' }),
  ]
  expect(draftConversation('p', threads)?.id).toBe('b')
  expect(draftConversation('r', threads)).toBeUndefined()
})

// The trimmed title takes over only while a draft has its first name and the title isn't the stock
// one.
test.each([
  [{ name: 'Untitled idea', isDraft: true }, ' Desk lamp ', 'Desk lamp'],
  [{ name: 'Untitled idea', isDraft: true }, 'New chat', 'Untitled idea'],
  [{ name: 'Lamp', isDraft: true }, 'Desk lamp', 'Lamp'],
  [{ name: 'Untitled idea' }, 'Desk lamp', 'Untitled idea'],
])('%j with the conversation "%s" is called "%s"', (project, title, expected) => {
  expect(draftWorkspaceTitle({ id: 'p', ...project }, [thread('t', { title })])).toBe(expected)
})

test('the agents at work are listed by how long they have been', () => {
  const run = (threadId: string, startedAt: number) =>
    ({ runId: threadId, threadId, agentId: 'claude', startedAt }) as const
  const threads = [thread('a'), thread('b'), thread('idle'), thread('other', { projectId: 'q' })]
  // "other" started first, at 0, but belongs to project q, and "idle" has no run; that leaves b
  // from 1, then a from 2.
  const live = { a: run('a', 2), b: run('b', 1), other: run('other', 0) }
  expect(projectAssistantRuns('p', threads, live).map(({ thread: { id } }) => id)).toEqual(['b', 'a'])
})
