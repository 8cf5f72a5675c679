import type { MessagePart } from '@orvenix/model/message-parts'
import type { MessageRecord } from '@orvenix/model/threads'
import { appendDelta, appendPart, type RequestPart, upsertRequestPart } from './messages.ts'

/**
 * The fetched messages with what the live run has written since they were read: without it, the next piece of its answer
 * would be appended behind a hole. `before` and `now` are the cached messages when the fetch began and when it ended. They
 * can have holes themselves, in a page that has joined the run halfway, so only what arrived in between is taken from them.
 */
export function keepStreamed(
  fetched: MessageRecord[],
  before: MessageRecord[] | null | undefined,
  now: MessageRecord[] | undefined,
  liveRunId: string | undefined,
): MessageRecord[] {
  if (!liveRunId) return fetched
  const earlier = new Map(before?.map((message) => [message.id, message]))
  const written = now?.filter((message) => message.runId === liveRunId && message !== earlier.get(message.id)) ?? []
  const streamed = new Map(written.map((message) => [message.id, message]))
  const joined = fetched.map((message) => {
    const copy = streamed.get(message.id)
    streamed.delete(message.id)
    return copy ? joinCopies(message, earlier.get(message.id), copy) : message
  })
  return [...joined, ...streamed.values()]
}

function joinCopies(fetched: MessageRecord, before: MessageRecord | undefined, now: MessageRecord): MessageRecord {
  const isLater = goesOn(now.parts, fetched.parts)
  const isOvertaken = before && goesOn(fetched.parts, now.parts) // some events are still to come
  if (isLater || isOvertaken) return { ...fetched, contentMd: now.contentMd, parts: now.parts }
  const missing = missingParts(fetched.parts, partsSince(before?.parts ?? [], now.parts))
  const joined = missing.reduce(
    (message, part) => (isText(part) ? appendDelta(message, part.type, part.text) : appendPart(message, part)),
    fetched,
  )
  return now.parts.filter(isSettled).reduce(upsertRequestPart, joined)
}

type TextPart = Extract<MessagePart, { text: string }>

const isText = (part: MessagePart | undefined): part is TextPart => part !== undefined && 'text' in part

/** Whether the parts are the earlier ones, written further. */
const goesOn = (parts: MessagePart[], earlier: MessagePart[]): boolean =>
  earlier.every((old, index) => {
    const part = parts[index]
    return isSame(old, part) && (!isText(old) || !isText(part) || part.text.startsWith(old.text))
  })

/** What has been added: the text by which the last old part has grown, and the new parts. */
function partsSince(before: MessagePart[], now: MessagePart[]): MessagePart[] {
  const old = before.at(-1)
  const grown = now[before.length - 1]
  return [...(isText(old) && isText(grown) ? textFrom(grown, old.text.length) : []), ...now.slice(before.length)]
}

/** What the known parts lack of the arrived ones: they end just before these begin, or somewhere among them. */
function missingParts(known: MessagePart[], arrived: MessagePart[]): MessagePart[] {
  for (let count = Math.min(known.length, arrived.length); count > 0; count--) {
    const rests = known.slice(-count).map((part, index) => missingText(part, arrived[index]))
    const last = rests.pop()
    if (last && rests.every((rest) => rest?.length === 0)) return [...last, ...arrived.slice(count)]
  }
  return arrived
}

/** The end of the arrived part, if the known one lacks it; null when they are two different parts. */
function missingText(known: MessagePart, arrived: MessagePart | undefined): TextPart[] | null {
  if (!isSame(known, arrived)) return null
  if (!isText(known) || !isText(arrived)) return []
  let shared = arrived.text.length
  while (!known.text.endsWith(arrived.text.slice(0, shared))) shared--
  return textFrom(arrived, shared)
}

const textFrom = (part: TextPart, start: number): TextPart[] =>
  part.text.length > start ? [{ ...part, text: part.text.slice(start) }] : []

function isSame(a: MessagePart, b: MessagePart | undefined): boolean {
  return a.type === b?.type && idOf(a) === idOf(b)
}

const idOf = (part: MessagePart) => ('id' in part ? part.id : 'requestId' in part ? part.requestId : null)

const isSettled = (part: MessagePart): part is RequestPart =>
  (part.type === 'approval' && part.decision !== 'pending') || (part.type === 'question' && part.answer !== null)
