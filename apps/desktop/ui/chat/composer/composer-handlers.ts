import { useLayoutEffect } from 'react'

/** What the composer on show can do for the rest of the page. */
export interface ComposerHandlers {
  /** Sends the draft. */
  send: () => void
  canSend: () => boolean
  /** Stops the chat's agent; there only while one is at work. */
  abort: () => void
  /** Lets the agent finish the project by itself. */
  finishIt: () => void
  canSelectAgent: () => boolean
  /** Tells whether the composer took the agent. */
  setAgent: (agentId: string, model?: string) => boolean
}

type Handlers = { [Name in keyof ComposerHandlers]: ComposerHandlers[Name] | null }

const NONE: Handlers = { send: null, canSend: null, abort: null, finishIt: null, canSelectAgent: null, setAgent: null }

/** Filled by the composer while it is shown, and null without one. */
export const composerHandlers: Handlers = { ...NONE }

/** Offers them for as long as the calling composer is shown, as they are at its latest drawing. */
export function useOfferedHandlers(handlers: Handlers): void {
  useLayoutEffect(() => void Object.assign(composerHandlers, handlers))
  useLayoutEffect(() => () => void Object.assign(composerHandlers, NONE), [])
}
