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

/** Filled by the composer while it is shown, and null without one. */
export const composerHandlers: { [Name in keyof ComposerHandlers]: ComposerHandlers[Name] | null } = {
  send: null,
  canSend: null,
  abort: null,
  finishIt: null,
  canSelectAgent: null,
  setAgent: null,
}
