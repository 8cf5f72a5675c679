import { remembered } from '@orvenix/common/remembered'
import type { AgentId } from '@orvenix/model/agents'
import type { ThreadDetail } from '@orvenix/model/core-answers'
import type { MessageRecord, RunRecord } from '@orvenix/model/threads'
import type { LiveRun } from '../../../data/connection/runs-store.ts'

/** What is drawn as one: a message, or all that a finished run has written. */
export interface ConversationRow {
  /** Of its first message, or of the run that has written none. */
  id: string
  messages: readonly MessageRecord[]
  isFinishedRun: boolean
  /** The run that has written it, once it has ended and if the core service knows it. */
  run: RunRecord | null
  agentId: AgentId | null
  /** The live run still writes it. */
  streaming: boolean
  /** The first one of its day. */
  startsDay: boolean
  /** The first one of the live run. */
  startsLiveRun: boolean
  hasLatestReply: boolean
  /** What the thread's latest reply answers, if that is here. */
  prompt: MessageRecord | null
}

type Thread = Pick<ThreadDetail, 'runs' | 'run' | 'running'>

/** Arranges the messages in rows, with the runs gathered that are neither live nor about to be. */
export function conversationRows(
  messages: readonly MessageRecord[],
  thread: Partial<Thread> | null,
  liveRun?: Pick<LiveRun, 'runId' | 'agentId'>,
): ConversationRow[] {
  const runs = new Map(thread?.runs?.map((run) => [run.id, run]))
  if (thread?.run) runs.set(thread.run.id, thread.run)
  const unfinishedRunId = thread?.running ? thread.run?.id : undefined
  const latestReplyId = messages.findLast(({ role }) => role === 'assistant')?.id

  const rows: (ConversationRow & { messages: MessageRecord[] })[] = []
  let previous: MessageRecord | undefined
  let prompt: MessageRecord | null = null
  for (const message of messages) {
    const { id, role, runId } = message
    const isReply = role === 'assistant' && runId !== null
    const streaming = isReply && runId === liveRun?.runId
    const isFinishedRun = isReply && !streaming && runId !== unfinishedRunId
    const last = rows.at(-1)
    if (isFinishedRun && last?.isFinishedRun && previous?.runId === runId) last.messages.push(message)
    else {
      const run = runId === null ? undefined : runs.get(runId)
      rows.push({
        ...PLAIN_ROW,
        id,
        messages: [message],
        isFinishedRun,
        run: run && run.status !== 'running' ? run : null,
        agentId: run?.agentId ?? (streaming && liveRun ? liveRun.agentId : null),
        streaming,
        startsDay: !previous || dayOf(message) !== dayOf(previous),
        startsLiveRun: streaming && !rows.some((row) => row.streaming),
      })
    }
    if (id === latestReplyId) Object.assign(rows.at(-1)!, { hasLatestReply: true, prompt })
    if (role === 'user') prompt = message
    previous = message
  }

  const known = new Set([...messages.map((message) => message.runId), liveRun?.runId])
  for (const run of runs.values()) {
    if ((run.status === 'failed' || run.status === 'aborted') && !known.has(run.id)) insertSilentRun(rows, run)
  }
  return rows
}

const PLAIN_ROW = {
  isFinishedRun: true,
  streaming: false,
  startsDay: false,
  startsLiveRun: false,
  hasLatestReply: false,
  prompt: null,
}

/** A run that ended before its first word gets a row as well: else its prompt would look as if nobody had read it. */
function insertSilentRun(rows: ConversationRow[], run: RunRecord): void {
  const later = rows.findIndex(
    ({ messages: [first] }) => first && Date.parse(first.createdAt) > Date.parse(run.startedAt),
  )
  rows.splice(later < 0 ? rows.length : later, 0, { ...PLAIN_ROW, id: run.id, messages: [], run, agentId: run.agentId })
}

const dayOf = remembered(({ createdAt }: MessageRecord) => new Date(createdAt).toDateString())

const FIELDS = [
  'id',
  'isFinishedRun',
  'run',
  'agentId',
  'streaming',
  'startsDay',
  'startsLiveRun',
  'hasLatestReply',
  'prompt',
] as const satisfies (keyof ConversationRow)[]

/** Whether the row would be drawn the same. */
export const isSameRow = (row: ConversationRow, other: ConversationRow): boolean =>
  FIELDS.every((field) => row[field] === other[field]) &&
  row.messages.length === other.messages.length &&
  row.messages.every((message, index) => message === other.messages[index])
