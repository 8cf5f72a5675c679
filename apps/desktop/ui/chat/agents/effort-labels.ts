/*
 * Holds the wording for reasoning efforts, which the effort section and the agent button share.
 */
import type { ReasoningEffort } from '@orvenix/model/agents'

/**
 * Keyed by the whole ReasoningEffort type: a level that is added there doesn't compile until it
 * has an entry here and in the details below.
 */
export const EFFORT_LABELS: Record<ReasoningEffort, string> = {
  none: 'None',
  minimal: 'Minimal',
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra high',
  max: 'Max',
  ultra: 'Ultra',
}

/**
 * Shown as the second line of a level's row.
 */
export const EFFORT_DETAILS: Record<ReasoningEffort, string> = {
  none: 'Skip reasoning when the model supports it.',
  minimal: 'Very light reasoning for simple requests.',
  low: 'Quick edits and straightforward questions.',
  medium: 'A balance of speed and reasoning depth.',
  high: 'More reasoning for complex changes.',
  xhigh: 'Deeper reasoning for difficult problems.',
  max: 'Extensive reasoning; may take more time and tokens.',
  ultra: 'Deepest effort; may use more time, tokens, and delegated work.',
}

/** Null leaves the effort to the agent. */
export const reasoningEffortLabel = (effort: ReasoningEffort | null): string =>
  effort ? EFFORT_LABELS[effort] : 'Auto'
