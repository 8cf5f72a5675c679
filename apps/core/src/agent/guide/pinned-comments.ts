import { type BoardComment, BoardComments } from '@orvenix/model/comments'
import * as z from 'zod'
import { inWords } from './board-questions.ts'
import { type BoardWork, inspectParts } from './board-work.ts'
import type { Turn } from '../turn.ts'

/** The comments that the message or what comes with it asks to answer. */
export function commentsIn({ text, context }: Turn): string[] {
  const ids = `${text}\n${context?.details}`.matchAll(/Comment id: (cmt_[\w.:-]+)/g)
  return [...new Set(Array.from(ids, ([, id = '']) => id))]
}

/** Answers each comment with what the saved board says about its place. */
export async function answerComments(work: BoardWork, ids: string[]): Promise<void> {
  const { call, turn } = work
  const { comments } = BoardComments.parse(await call('comment_list'))
  for (const id of ids) {
    const comment = comments.find((candidate) => candidate.id === id)
    if (!comment) {
      turn.say('One of these comments no longer exists.\n\n')
      continue
    }
    const facts = await factsAbout(work, comment)
    const answer = facts.length > 0 ? `The saved board says: ${facts.join(' ')}` : 'The saved board tells nothing here.'
    await call('comment_answer', { commentId: id, answer })
    turn.say(`**${comment.question}**\n\n${answer}\n\n`)
  }
}

async function factsAbout(work: BoardWork, { anchor }: BoardComment): Promise<string[]> {
  const { ref, net, xMm, yMm } = anchor
  const near = xMm !== undefined && yMm !== undefined ? { near: { x: xMm, y: yMm, radius: 5 } } : undefined
  const query = ref ? { references: [ref] } : near
  const { parts } = query ? await inspectParts(work, query) : { parts: [] }
  const facts = parts.map(inWords)
  if (!net) return facts
  // Whoever has pinned the comment has typed the name: there may be no such net.
  const { lines } = DescribedNet.parse(await work.call('design_inspect', { nets: [net] }))
  return [...facts, lines]
}

const DescribedNet = z.object({ lines: z.string() })
