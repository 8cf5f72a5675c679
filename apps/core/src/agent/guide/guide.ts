import type { ProjectManifest } from '@orvenix/model/projects'
import { aboutWorkingCopy, callOrDecline, workOn } from './board-work.ts'
import { Refusal } from '../../base/refusal.ts'
import { PHRASES } from './phrases.ts'
import { answerComments, commentsIn } from './pinned-comments.ts'
import { AGENT_PROGRAMS } from '../programs/agent-programs.ts'
import { rehearse } from './rehearsal.ts'
import type { Agent, Turn } from '../turn.ts'
import { closest, plainWords } from './wording.ts'

const MODEL = 'built-in'

/** The agent that comes with the core service. It follows a table of phrases and knows no language model. */
export const guide: Agent = {
  info: {
    id: 'claude', // that of new chats
    displayName: 'Board guide',
    installed: true,
    installHint: '',
    models: [MODEL],
    defaultModel: MODEL,
    modelEfforts: { [MODEL]: ['low', 'high'] },
    supportsSupervised: true,
  },
  async run(turn) {
    const rehearsal = /^\s*rehearse\s+(.+?)\s*$/is.exec(turn.text)?.[1]
    if (rehearsal) return rehearse(turn, rehearsal)
    const manifest = turn.project && (await turn.projects.manifest(turn.project))
    try {
      if (manifest?.ideaDraft) return await planIdea(turn, manifest.ideaDraft)
      turn.say(greeting(turn))
      await answer(turn, manifest)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      turn.say(error.message)
    }
  },
}

const greeting = ({ first }: Turn) => (first ? `${introduction()}\n\n` : '')

/** Says also how to get somebody who understands everything. */
function introduction(): string {
  const [first, ...others] = AGENT_PROGRAMS
  const names = new Intl.ListFormat('en-GB').format(others.map(({ displayName }) => displayName))
  return `I am the board guide. I follow fixed phrases and know no language model. To talk freely, install an agent, such as ${first?.displayName}: run \`${first?.install}\` in a terminal, then \`${first?.signIn}\`. ${names} work here, too: the menu below the message says how to get them.`
}

async function answer(turn: Turn, manifest: ProjectManifest | undefined): Promise<void> {
  const { project, text } = turn
  if (turn.first && manifest?.importedBoard) turn.say(aboutWorkingCopy(manifest.importedBoard.path))

  const known = PHRASES.filter(({ tools }) => tools.every((name) => turn.tools.some((tool) => tool.name === name)))
  const plain = plainWords(text)
  for (const { when, asWritten, tools, ofProject, run } of known) {
    const [whole, ...values] = when.exec(asWritten ? text : plain) ?? []
    if (whole === undefined) continue
    if (turn.effort === 'high') {
      const steps = turn.tools.filter(({ name }) => tools.includes(name)).map(({ description }) => `- ${description}`)
      turn.think([`"${whole}" is one of my phrases.`, ...steps].join('\n'))
    }
    return run(await workOn(turn, ofProject), values)
  }
  const comments = commentsIn(turn)
  if (comments.length > 0) return answerComments(await workOn(turn), comments)

  const examples = known.map(({ example }) => example)
  const hasBoard = (await project?.files())?.some(({ path }) => path.endsWith('.kicad_pcb'))
  const near = hasBoard === false ? [] : closest(text, examples)
  const list = (phrases: string[]) => phrases.map((phrase) => `- ${phrase}`).join('\n')
  if (ADVICE.test(text)) {
    turn.say(
      'I can’t explain or judge a design. Agents can: the menu below the message has them. What I can do is to check the board, move its parts and route it. Write "help" for all.',
    )
  } else if (SMALL_TALK.test(plain)) turn.say(`I can:\n\n${list([...examples, 'rehearse tour'])}`)
  else if (near.length > 0) turn.say(`I can't do that. Close to it I can:\n\n${list(near)}\n\nWrite "help" for all.`)
  else if (WISH.test(text) || hasBoard === false) {
    turn.say(
      'I can’t design a circuit. Agents can: the menu below the message has them. With me you can begin with an empty board: write "add a board 50 by 30".',
    )
  } else turn.say(`I can't do that. I can:\n\n${list(examples)}`)
}

/** Whoever writes this wants to know what to write. */
const SMALL_TALK =
  /^$|^(?:hi|hello|hey|help|thanks|thank you)\b|^who are you|^(?:what|how) (?:can|do|does|should) (?:you|i|it)\b/

/** So begin the questions that the application's own screens prepare. */
const ADVICE = /^\s*(?:explain|help me|review|suggest|compare|why)\b|\bshould (?:i|we)\b/i

/** "Build me a lamp", "could you make one", "I need a lamp". */
const WISH = /(?:^\s*|\b(?:please|you|to) )(?:build|make|design|create)\b|^\s*i(?: want| need| would like|'d like) /i

/**
 * An idea draft has no board yet. What the user wants built is kept until it becomes a project: the first thing that is
 * no question, however it is worded, and later wishes.
 */
async function planIdea(turn: Turn, { requestedBuild }: NonNullable<ProjectManifest['ideaDraft']>): Promise<void> {
  const { projects, text, attachments } = turn
  // In one piece and after the call: what stands before it counts as a step on the way, and is folded.
  const say = (words: string) => turn.say(greeting(turn) + words)
  if (attachments.some(({ path }) => /\.kicad_\w+$/.test(path))) {
    return say(
      `I can't work on an attached board. Copy its folder into \`${projects.folder}\`: there it becomes a project, and I can draw, check and route it.`,
    )
  }
  const isIdea = !requestedBuild && !text.trim().endsWith('?') && !SMALL_TALK.test(plainWords(text))
  if (!isIdea && !WISH.test(text)) {
    return say(
      'This is an idea draft. Write "build me ..." and what the board should do, and I keep it for the project.',
    )
  }
  await callOrDecline(turn, 'idea_note', { requestedBuild: text.slice(0, 12_000) })
  say(
    `I have noted what you want to build. An idea has no board yet: create a project, and we go on there. Designing the circuit takes an agent, though. To see what I can do, go Home, open "USB timer" and write "draw the board". KiCad projects of your own that you copy into \`${projects.folder}\` are on the same list.`,
  )
}
