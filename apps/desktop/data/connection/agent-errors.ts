import { SHARED_SETTINGS_NOTICE } from '@orvenix/common/agent-notices'
import { AN_AGENT, errorPayload, modelChangeNotice, withoutWarningSign } from './error-help.ts'

/** An assistant's message that tells of a failure. */
export interface AgentErrorSplit {
  before: string
  error: string
  /** What follows a notice that leads the reply. */
  after?: string
}

const MODEL_CODES = ['model_not_found', 'model_not_supported', 'unsupported_model']

const FAILURES = [
  /^The (?:'[^'\n]*'|"[^"\n]*") model is not supported when using Codex with a ChatGPT account\.?$/i,
  /^Selected model is at capacity\.(?: Please try a different model\.)?$/i,
  /^(?:Failed to authenticate:|OAuth session expired|API Error:|Not logged in|authentication_error|rate_limit_error|insufficient_quota|quota exceeded|credit balance is too low|prompt is too long|model_not_found|context_length_exceeded|failed to start|Queued message could not be sent:|SQLITE_|FOREIGN KEY constraint failed|database is locked|ENOSPC|EACCES|EPERM|ENOENT|ECONNREFUSED|ECONNRESET|ETIMEDOUT|Failed to fetch|fetch failed)/i,
  new RegExp(`^${AN_AGENT} (?:could not be started|exited with code)`, 'i'),
]

/** Only behind a warning sign: an answer may begin with these words, too. */
const WARNINGS = /^(?:Error:|MCP server|No answer was received for the question\.)/i

/** The failure that the text tells of and nothing else, perhaps several times over; null when it says anything more. */
export function agentErrorText(text: string): string | null {
  const trimmed = text.trim()
  // Long answers are looked at with every word that they grow by: nearly always the beginning is enough.
  const paragraph = withoutWarningSign(trimmed.split(PARAGRAPH_BREAK, 1)[0] ?? '')
  const code = paragraph.startsWith('{') ? errorPayload(paragraph).code : undefined
  const failed =
    (code !== undefined && MODEL_CODES.includes(code)) ||
    isNotice(paragraph) ||
    (trimmed.startsWith('⚠ ') && WARNINGS.test(paragraph)) ||
    FAILURES.some((pattern) => pattern.test(paragraph))
  const saysNoMore = () => trimmed.split(PARAGRAPH_BREAK).every((other) => withoutWarningSign(other) === paragraph)
  return failed && saysNoMore() ? paragraph : null
}

const PARAGRAPH_BREAK = /\n\s*\n/

/** Takes the failure out of an assistant's message: all of it, a notice before the reply, or the last paragraph. */
export function splitAgentError(text: string): AgentErrorSplit | null {
  const firstBreak = text.indexOf('\n\n')
  if (firstBreak >= 0) {
    const notice = withoutWarningSign(text.slice(0, firstBreak))
    if (isNotice(notice)) return { before: '', error: notice, after: text.slice(firstBreak + 2) }
  }
  const whole = agentErrorText(text)
  if (whole !== null) return { before: '', error: whole }
  const lastWarning = text.lastIndexOf('\n\n⚠ ')
  const last = lastWarning < 0 ? null : agentErrorText(text.slice(lastWarning + 2))
  return last === null ? null : { before: text.slice(0, lastWarning), error: last }
}

const isNotice = (paragraph: string) =>
  paragraph.startsWith(SHARED_SETTINGS_NOTICE) || modelChangeNotice.test(paragraph)
