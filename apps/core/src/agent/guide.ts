import { rehearse } from './rehearsal.ts'
import type { Agent } from './turn.ts'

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
    const text = turn.text.trim()
    const rehearsal = /^rehearse\s+(.+)$/is.exec(text)?.[1]
    if (rehearsal) return rehearse(turn, rehearsal)
    if (turn.first) turn.say(INTRODUCTION)
    turn.say("I can't do that. I can: rehearse tour.")
  },
}

const INTRODUCTION = 'I am the board guide of this core service. I follow fixed phrases and know no language model.\n\n'
