import * as z from 'zod'
import failure from '../../../samples/rehearsals/failure.json' with { type: 'json' }
import images from '../../../samples/rehearsals/images.json' with { type: 'json' }
import silent from '../../../samples/rehearsals/silent.json' with { type: 'json' }
import slow from '../../../samples/rehearsals/slow.json' with { type: 'json' }
import tour from '../../../samples/rehearsals/tour.json' with { type: 'json' }
import { sleep } from '../../base/clock.ts'
import type { Turn } from '../turn.ts'

const READY: Record<string, unknown> = { tour, images, failure, silent, slow }

/** A call that nobody makes, with the outcome that it shows after `ms`. */
const Call = z.strictObject({
  name: z.string(),
  input: z.unknown().optional(),
  output: z.unknown().optional(),
  isError: z.boolean().optional(),
  ms: z.number().optional(),
})

/** What one step shows, in this order. */
const Step = z
  .strictObject({
    think: z.string(),
    say: z.string(),
    tool: Call,
    /** A call that waits for the user's decision. */
    approve: Call.extend({ summary: z.string(), forChat: z.literal(true).optional() }),
    ask: z.strictObject({ question: z.string(), options: z.array(z.string()).optional() }),
    usage: z.strictObject({
      inputTokens: z.number().optional(),
      outputTokens: z.number().optional(),
      costUsd: z.number().optional(),
    }),
    /** Milliseconds. */
    wait: z.number(),
    /** Ends the run with this failure. */
    error: z.string(),
    /** Ends the run without a word. */
    end: z.enum(['completed', 'failed']),
  })
  .partial()
type Step = z.infer<typeof Step>

/** Plays a ready list, or the steps written in the message, so that what real work seldom shows can be seen. */
export async function rehearse(turn: Turn, what: string): Promise<void> {
  const steps = stepsOf(what)
  if (typeof steps === 'string') return turn.say(steps)
  // A run that is to fail silently can't begin with a word.
  if (!steps[0]?.end) turn.say('Rehearsal: the steps below only show how things look.\n\n')
  for (const step of steps) {
    await play(turn, step)
    if (step.end === 'failed') throw new Error('')
    if (step.end) return
  }
}

async function play(turn: Turn, { think, say, tool, approve, ask, usage, wait, error }: Step): Promise<void> {
  if (think) turn.think(think)
  if (say) turn.say(say)
  if (tool) {
    const end = turn.show(tool.name, tool.input)
    await pause(turn, tool.ms)
    end(tool.output, tool.isError)
  }
  if (approve) {
    const end = turn.show(approve.name, approve.input)
    const request = approve.forChat ? turn.approveCommands : turn.approve
    const allowed = await request(approve.name, approve.input, approve.summary)
    if (allowed) end(approve.output, approve.isError)
    else end('The user did not allow this call.', true)
  }
  if (ask) await turn.ask(ask.question, ask.options)
  if (usage) turn.usage(usage)
  await pause(turn, wait)
  if (error) throw new Error(error)
}

async function pause({ signal }: Turn, ms = 0): Promise<void> {
  if (ms > 0) await sleep(ms, signal)
  signal.throwIfAborted()
}

/** The steps, or a sentence about what is wrong with them. */
function stepsOf(what: string): Step[] | string {
  const ready = READY[what.toLowerCase()]
  if (!ready && !what.startsWith('[')) {
    return `There is no rehearsal "${what}". There are: ${Object.keys(READY).join(', ')}.`
  }
  try {
    const { data, error } = z.array(Step).safeParse(ready ?? JSON.parse(what))
    return data ?? `These steps can't be played.\n\n${z.prettifyError(error)}`
  } catch (error) {
    return `These steps are no JSON text. ${(error as Error).message}`
  }
}
