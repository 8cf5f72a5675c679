/*
 * Checks the plain functions that arrange the sidebar: grouping and sorting chats and projects,
 * searching project titles, and gathering message hits under their chats. The threads carry just a
 * few fields and are cast to the full record. Expectations compare ids, titles and snippets, so a
 * wrong order fails as well as a missing entry.
 */
import type { ThreadRecord } from '@orvenix/model/threads'
import { expect, test } from 'vitest'
import { chatHits } from './chat-hits.ts'
import { groupThreadsByProject, searchProjectGroups, sidebarSections } from './sidebar-groups.ts'

const thread = (id: string, more: Partial<ThreadRecord> = {}) =>
  ({ id, title: id, projectId: null, pinned: false, archived: false, ...more }) as ThreadRecord
/**
 * Listed out of order, so the expected order can come only from sorting. 'Lamp 2' must precede
 * 'Lamp 10', which plain character order would reverse.
 */
const lamps = [
  { id: 'l10', name: 'Lamp 10' },
  { id: 'b', name: 'lámp 2' },
  { id: 'a', name: 'Lamp 2' },
]

test('every chat stands in one place, and archived ones in none', () => {
  const threads = [
    thread('pinned 10', { pinned: true, projectId: 'a' }),
    thread('pinned 2', { pinned: true }),
    thread('newer', { projectId: 'a' }),
    thread('older', { projectId: 'a' }),
    thread('lost', { projectId: 'gone' }),
    thread('free'),
    thread('old', { archived: true, projectId: 'also gone' }),
  ]
  const { pinnedProjects, projects, pinnedChats, chats } = sidebarSections(groupThreadsByProject(threads, lamps), ['b'])
  const ids = (listed: ThreadRecord[]) => listed.map(({ id }) => id)
  expect(pinnedProjects.map(({ key }) => key)).toEqual(['b'])
  // 'Lamp 10' stays though it has no chats, while 'also gone' gets no group because its one chat
  // is archived.
  expect(projects.map((group) => [group.title, ...ids(group.threads)])).toEqual([
    ['Lamp 2', 'newer', 'older'],
    ['Lamp 10'],
    ['Unknown project', 'lost'],
  ])
  // 'pinned 10' belongs to project 'a', yet pinning takes it out of that group.
  expect([ids(pinnedChats), ids(chats)]).toEqual([['pinned 2', 'pinned 10'], ['free']])
})

test('projects are found by all words of the text', () => {
  const groups = groupThreadsByProject([], lamps)
  // The words are '2' and 'lamp', in either order. 'lámp 2' fails because its accent counts, 'Lamp
  // 10' because it has no 2.
  expect(searchProjectGroups(groups, ' 2  LAMP ').map(({ key }) => key)).toEqual(['a'])
  expect(searchProjectGroups(groups, 'm').map(({ key }) => key)).toEqual(['a', 'b', 'l10'])
})

test('found messages stand under their chats, titles come from the first page', () => {
  const hit = (chat: ThreadRecord, id: string) => ({ thread: chat, message: { id } as never, snippet: id })
  const [a, b] = [thread('a', { projectId: 'lamp' }), thread('b')]
  // Chat 'b' has hits on both pages, which must end up under one entry.
  const pages = [
    { titles: [a, b], messages: [hit(b, '1'), hit(a, '2')], nextOffset: 2 },
    { titles: [b], messages: [hit(b, '3')] },
  ]
  const found = (projectId?: string) => {
    const { titles, chats } = chatHits(pages, projectId)
    return [
      titles.map(({ id }) => id),
      ...chats.map((chat) => [chat.thread.id, ...chat.hits.map((one) => one.snippet)]),
    ]
  }
  expect(found()).toEqual([
    ['a', 'b'],
    ['b', '1', '3'],
    ['a', '2'],
  ])
  expect(found('lamp')).toEqual([['a'], ['a', '2']])
})
