/*
 * Turns whatever was thrown, returned or printed into a title and advice for the user. The input
 * is first reduced to text, then read as JSON to find a message and a code. A usable sentence that
 * came with a status and a code is shown unchanged; otherwise the first matching rule in the
 * ordered table decides, and two general answers catch the rest. The status and agent given by the
 * caller add to what the failure itself tells. Nothing is remembered between calls, so the same
 * input and context give the same answer.
 */
import { record } from '@orvenix/common/record'
import type { AgentId } from '@orvenix/model/agents'

/** What a failure says. */
export interface ErrorPayload {
  /** The failure's own text, for the technical details. */
  raw: string
  /**
   * What the rules are matched against. Falls back to raw when the failure has no message of its
   * own, and can be empty.
   */
  message: string
  /**
   * Absent when the failure names none. Rules compare it exactly, including case.
   */
  code?: string
}

/** A failure in the user's words, and what to do about it. */
export interface ErrorHelpResult {
  /**
   * Has no full stop, because errorMessage puts one between title and message.
   */
  title: string
  /**
   * Ends as a full sentence, since errorMessage may append the sign-in command after it.
   */
  message: string
  /** Absent: an error. */
  severity?: 'warning'
  /** What the notice offers to open. */
  action?: 'projects' | 'auth' | 'agents' | 'models' | 'kicad'
  /** Signs the agent in, typed into a terminal. */
  command?: string
}

/**
 * What the caller knows and the failure may not say. An empty text with status 429 is still
 * explained as too many requests.
 */
export interface ErrorContext {
  /**
   * Goes before the status that the error carries itself.
   */
  status?: number
  /** The agent whose run failed. */
  agentId?: AgentId | null
}

/**
 * The values are shown to users, while the keys also go unescaped into the AN_AGENT pattern. A key
 * with a character that is special in regular expressions would change what the rules match.
 */
export const agentNames: Record<AgentId, string> = { claude: 'Claude', codex: 'Codex', cursor: 'Cursor', grok: 'Grok' }

/** Any of them, as their programs are called in messages. */
export const AN_AGENT = `(?:${Object.keys(agentNames).join('|')})`

/**
 * Kept as a table because the command does not follow from the id: cursor signs in with "agent
 * login".
 */
export const loginCommands: Record<AgentId, string> = {
  claude: 'claude auth login',
  codex: 'codex login',
  cursor: 'agent login',
  grok: 'grok login',
}

/** What an agent says when a conversation goes on with another model: a notice, no failure. */
export const modelChangeNotice =
  /^This session was recorded with model \S+ but is resuming with \S+\. Consider switching back to \S+ as it may affect Codex performance\.$/

/** What is said of an answer that is a web page. */
export const FOREIGN_PAGE = 'A web page has answered.'

/** Whoever cancels knows it: an abort is no failure to show. */
export const isAbort = (error: unknown): boolean => error instanceof Error && error.name === 'AbortError'

/**
 * Conditions together with the answer they lead to. One fulfilled condition is enough; they are
 * not combined. The inherited title and message may still hold placeholders, which explained fills
 * in. Patterns must not have the g flag, since test would then remember its position from one
 * failure to the next.
 */
interface Rule extends ErrorHelpResult {
  /** The rule applies when the text matches, or the code or the status is one of these. */
  text?: RegExp
  /**
   * Listing a code has a second effect: ownSentence no longer passes on the message that came with
   * it, except for invalid_args. Add a code only when the rule's wording is better than the
   * sentence sent along.
   */
  codes?: string[]
  /**
   * Unlike codes, these don't hold back a sentence of its own: a 409 with an unlisted code and a
   * proper message shows that message.
   */
  statuses?: number[]
  /** Applies when the context names an agent, too. */
  agentText?: RegExp
  /** The result gets the agent's sign-in command. */
  signIn?: true
}

/**
 * Tried in this order: an exact notice before a code, codes and texts before bare statuses. "{Agent}" stands for the
 * agent's name, at the start of a sentence, "{agent}" within one.
 */
const rules: Rule[] = [
  {
    text: modelChangeNotice,
    title: 'Model changed for this conversation',
    message:
      'This reply uses your newly selected model. Earlier messages remain in the conversation. Review the reply as usual.',
    severity: 'warning',
  },
  {
    text: /^(?:cancelled|canceled|AbortError: (?:the operation was aborted|aborted))\.?$/i,
    title: 'Task cancelled',
    message:
      'This task stopped. Files saved before cancellation may remain; review the outputs before starting it again.',
    severity: 'warning',
  },
  {
    text: /^(?:Error: )?The core service ended before this was done/,
    title: 'Tallvine ended before this was done',
    message: 'What was done until then is kept. Send your message again to go on.',
  },
  {
    codes: ['approval_not_supported'],
    text: /^agent cannot run supervised$/,
    title: 'Approval pauses are unavailable for this agent',
    message: 'Keep the current permission setting to continue. Your selected agent and model have not changed.',
  },
  {
    text: /^No answer was received for the question\./,
    title: 'The question was not answered',
    message: 'Send a message to ask the question again, then choose an option or type your answer.',
  },
  {
    text: /^Windows denied a Codex overlay symlink \(EPERM\)\./,
    title: 'Codex is using your shared settings',
    message:
      'Windows blocked the link needed to keep this project’s Codex settings separate. Codex can continue with your usual login, but it may update your shared settings and app data. Extra integrations are disabled, but complete separation from your usual setup is not guaranteed. If you need separate settings, stop this run and ask your administrator to allow symbolic links, then restart Tallvine.',
    severity: 'warning',
  },
  {
    codes: ['project_not_found'],
    title: 'Choose a project again',
    message:
      'The selected project is no longer available. Choose an existing project or create a new one, then send your message again.',
    action: 'projects',
  },
  {
    codes: ['parent_thread_not_found', 'thread_not_found'],
    title: 'This chat is no longer available',
    message: 'Open an existing chat or start a new one, then send your message again.',
  },
  {
    text: /FOREIGN KEY constraint failed/i,
    title: 'A linked item is no longer available',
    message:
      'The project, chat, or folder this action refers to could not be found. Reopen the project or start a new chat, then try again.',
    action: 'projects',
  },
  {
    codes: ['git_missing'],
    title: 'Git is not installed',
    message: 'Git fetches the repository. Install it on the computer where Tallvine runs, then try again.',
  },
  {
    text: /ENOSPC|SQLITE_FULL|database or disk is full|no space left on device/i,
    title: 'Your disk is full',
    message: 'Free up space on the drive containing your project and app data, then try again.',
  },
  {
    text: /^could not clone https:\/\/github\.com\/(?=[^]*(?:could not read Username|authentication failed|repository.*not found))/i,
    title: 'GitHub could not open this repository',
    message:
      'Check the repository URL and public visibility. This importer supports public repositories only. Your import details are kept so you can correct the URL and try again.',
  },
  {
    codes: ['cloud_signed_out'],
    title: 'Sign in to Tallvine',
    message: 'Your Tallvine session has ended. Open Settings → Account and sign in again, then retry.',
    action: 'auth',
  },
  {
    text: /OAuth session expired|refresh[_ ]token.*(?:expired|invalid|reused)|could not be refreshed|not logged in|authentication[_ ](?:error|failed|required)|failed to authenticate|invalid (?:API key|authentication)|invalid_api_key/i,
    agentText: /^(?:API Error:\s*)?401\b/,
    title: '{Agent} needs you to sign in again',
    message:
      'Your agent login has expired or is not valid. Sign in to {agent} again, then resend your message. You can also choose another signed-in agent below the message box.',
    action: 'agents',
    signIn: true,
  },
  {
    text: /insufficient_quota|quota exceeded|credit balance.*(?:low|insufficient)|insufficient credits|billing.*(?:limit|hard)|usage limit|out of credits/i,
    title: 'Your agent account has reached its usage limit',
    message:
      'Check your agent account’s usage and billing. Wait for your allowance to reset, add credits if needed, or choose another agent.',
    action: 'agents',
  },
  {
    statuses: [429],
    text: /rate[_ -]?limit|too many requests/i,
    title: 'Too many requests right now',
    message: 'Wait a little before trying again. If this keeps happening, check your account’s usage limits.',
  },
  {
    text: /context_length_exceeded|maximum context length|prompt is too long|too many tokens/i,
    title: 'This conversation is too long for the selected model',
    message:
      'Start a new chat with a short summary, or shorten your message and remove large attachments, then send again.',
  },
  {
    text: /selected model is at capacity|model.*temporarily at capacity/i,
    title: 'This model is busy right now',
    message: 'Try again later, or choose a different model for this chat and resend your message when you’re ready.',
    action: 'models',
  },
  {
    codes: ['model_not_found', 'model_not_supported', 'unsupported_model'],
    text: /model_not_found|model.*(?:does not exist|not found|not available|not supported|do not have access)|unsupported model/i,
    title: 'The selected model is unavailable',
    message:
      'Choose a different model for this chat, then send your message again. A model appearing in the picker does not guarantee access with your agent account.',
    action: 'models',
  },
  {
    text: /core offline|core disconnected/i,
    title: 'Your computer is disconnected',
    message: 'Open Tallvine on the computer you paired with and check that it is online, then reconnect.',
  },
  {
    text: /KiCad was unable to open this file because it was created with a more recent version|file format dated .* or later/i,
    title: 'KiCad cannot open this board format',
    message:
      'Choose a KiCad build that supports this file format in Settings → KiCad. Nightly builds can report the same version number while supporting different file dates. Your native sources and previous outputs are preserved.',
    action: 'kicad',
  },
  {
    text: /MCP server.*(?:failed to connect|not connected)|PCB bridge.*(?:unavailable|not running|failed)|QelPCB.*unavailable/i,
    title: 'The design tools are not connected',
    message: 'Restart Tallvine and try again. If board tools still fail, check the KiCad setup in Settings.',
    action: 'kicad',
  },
  {
    text: new RegExp(
      `failed to start.*(?:ENOENT|not found)|${AN_AGENT}.*could not be started|agent.*not installed`,
      'i',
    ),
    title: '{Agent} could not start',
    message:
      'Open Settings → Agents to check that the agent is installed and its program location is correct, then try again.',
    action: 'agents',
  },
  {
    text: new RegExp(`${AN_AGENT}.*exited with code`, 'i'),
    title: '{Agent} stopped before finishing',
    message:
      'Open Settings → Agents and check that the agent is installed and signed in. Then resend your message. If it fails again, share the technical details with support.',
    action: 'agents',
  },
  {
    text: /SQLITE_BUSY|database is locked/i,
    title: 'App data is busy',
    message: 'Wait a moment and try again. If this continues, close other Tallvine windows and restart the app.',
  },
  {
    text: /SQLITE_CORRUPT|database disk image is malformed/i,
    title: 'Saved app data could not be read',
    message: 'Stop retrying and contact support with the technical details. Keep your app data so it can be recovered.',
  },
  {
    text: /EACCES|EPERM|permission denied|read-only file system/i,
    title: 'Access to a file or folder was denied',
    message: 'Choose a folder you can write to, or check its permissions, then try again.',
  },
  {
    text: /^could not clone https:\/\/github\.com\//i,
    title: 'Could not import this repository',
    message: 'Check your connection and the GitHub repository URL, then try again. Your import details are kept.',
  },
  {
    codes: ['invalid_parent_directory'],
    title: 'Choose a different folder',
    message: 'The project location is missing or is not a folder. Choose an existing folder you can write to.',
  },
  {
    text: /board\.kicad_(?:pcb|sch).*(?:not found|does not exist)/i,
    title: 'There is no board to work on yet',
    message: 'Ask the agent to build the board first, then retry this action.',
  },
  {
    text: /ENOENT|no such file or directory/i,
    title: 'A required file or folder is missing',
    message:
      'Check that the file still exists and select it again. If it was on an external drive, reconnect the drive first.',
  },
  {
    text: /an agent run is already active/i,
    title: 'An agent is already working here',
    message: 'Wait for the current run to finish, or stop it before starting another run on this project.',
  },
  {
    text: /ETIMEDOUT|timed? out|TimeoutError/i,
    statuses: [504, 408],
    title: 'The request took too long',
    message: 'Check whether the action completed before retrying. If it did not, check your connection and try again.',
  },
  {
    text: new RegExp(`^${FOREIGN_PAGE}$`),
    title: 'Something else has answered in place of Tallvine',
    message: 'Your network may ask you to sign in. Open any web page to find out, then try again.',
  },
  {
    text: /ECONNREFUSED|ECONNRESET|ENOTFOUND|EAI_AGAIN|Failed to fetch|fetch failed|NetworkError|network request failed|Load failed/i,
    title: 'Could not connect',
    message: 'Check your connection and that Tallvine is running. Reconnect or restart the app, then try again.',
  },
  {
    statuses: [401],
    title: 'Your connection is no longer authorized',
    message: 'Restart Tallvine to reconnect. If you are using a paired device, reconnect or pair it again.',
  },
  {
    statuses: [403],
    title: 'You do not have access to this action',
    message: 'Check that you are using the right account and have permission to access this item.',
  },
  {
    statuses: [404],
    title: 'This item is no longer available',
    message: 'Refresh the list and select the project, chat, or file again. It may have been moved or deleted.',
  },
  {
    statuses: [409, 412],
    title: 'This item has changed',
    message: 'Refresh it and check its current state before trying again.',
  },
  {
    statuses: [502, 503, 529],
    text: /overloaded_error|service (?:temporarily )?unavailable/i,
    title: 'The service is temporarily unavailable',
    message: 'Wait a moment and try again. If it continues, check the service’s status or choose another agent.',
  },
  {
    codes: ['invalid_args'],
    statuses: [400, 422],
    title: 'Some information needs checking',
    message: 'Check the values you entered and any selected files, then try again.',
  },
]

/**
 * Shared by sentences passed on and by both general answers, so the title alone does not tell
 * which of them was given.
 */
const NOT_DONE = 'The action could not be completed'

/** The last rule: a failure whose text wouldn't help anybody. */
const UNEXPLAINED = /exited with code|parser error|^\s*[[{<]|^\w*(?:Error|Exception):/

/** Patterns with ".*" grow with the square of a long line. Whatever explains a failure stands at its beginning. */
const READ_CHARACTERS = 20_000

/**
 * Everything goes through text first, so an object and its JSON string give the same result. {
 * code: 'git_missing' } becomes '{"code":"git_missing"}', yields that code and, having no message,
 * keeps the JSON as its message.
 */
export function errorPayload(input: unknown): ErrorPayload {
  const raw = rawText(input)
  // Plain words are not JSON and come back as null. They then serve as their own message, without
  // a code.
  const body = record(parsed(raw))
  if (!body) return { raw, message: raw }
  // The error field comes in two forms: an object with its own code and message, read here, or a
  // bare string, read on the next line.
  const nested = record(body.error)
  const name = asText(body.error)
  // From the most specific place to the least. Because of ??, an empty message counts as found and
  // stops the search.
  const message = asText(body.message) ?? asText(nested?.message) ?? name ?? raw
  // A bare string in error is a code only if it consists of lower-case letters and underscores.
  // 'thread_not_found' is therefore both message and code, while 'Not now' is only a message.
  const code = asText(body.code) ?? asText(nested?.code) ?? (name && /^[a-z_]+$/.test(name) ? name : undefined)
  return { raw, message, code }
}

/** With these the core service passes on what other programs say, or what it has found wrong in a request. */
const NOT_ITS_OWN = ['internal', 'clone_failed', 'unauthorized']

/** A refusal for which the core service has a sentence of its own: nobody can say it better. */
function ownSentence(input: unknown, { status = statusOf(input) }: ErrorContext): string | undefined {
  const { message, code } = errorPayload(input)
  // A status and a code together mark a refusal in the service's own form. A plain string without
  // a status in the context ends here and is left to the rules.
  if (status === undefined || code === undefined || NOT_ITS_OWN.includes(code)) return undefined
  // invalid_args is listed in a rule but exempt here, because its message can be a proper sentence
  // about the value that was wrong. The rule remains for when it is not.
  const isExplained = code !== 'invalid_args' && rules.some(({ codes }) => codes?.includes(code))
  // Asks for two words parted by one space, the first not beginning with ✖. 'A board holds at most
  // 500 comments.' passes; 'No.' and 'thread_not_found' have no second word and fail.
  return !isExplained && /^[^✖\s]\S* \S/.test(message) ? message : undefined
}

/**
 * Finds an answer for every input. The order matters: a sentence of its own, then the rules, then
 * the general answers, each step being less specific than the one before.
 */
export function errorHelp(input: unknown, context: ErrorContext = {}): ErrorHelpResult {
  const own = ownSentence(input, context)
  if (own !== undefined) return { title: NOT_DONE, message: own }
  const { message, code } = errorPayload(input)
  // Many patterns are anchored at the start, so a leading sign would hide the match: '⚠
  // AbortError: aborted' is recognized as cancelled only without it.
  const whole = withoutWarningSign(message)
  // Only matching works on the shortened text. The whole one is kept for quoting at the end.
  const text = whole.slice(0, READ_CHARACTERS)
  // Must follow the same precedence as the default in ownSentence, or the two would judge one
  // failure by different statuses.
  const status = context.status ?? statusOf(input)
  // The context allows null for no agent, while explained takes undefined.
  const agentId = context.agentId ?? undefined
  // The first rule with a fulfilled condition wins, even if a later one fits more closely. 'API
  // Error: 401 Unauthorized' with agent grok stops at the sign-in rule through agentText. Without
  // an agent that pattern is not tried, and status 401 leads to the rule about the connection.
  const rule = rules.find(
    (rule) =>
      rule.text?.test(text) ||
      (code !== undefined && rule.codes?.includes(code)) ||
      (status !== undefined && rule.statuses?.includes(status)) ||
      (agentId && rule.agentText?.test(text)),
  )
  if (rule) return explained(rule, agentId)
  // Reached only when no rule applied, as with a plain 500. The outcome of the action is uncertain
  // here, so the advice is to look for changes before retrying. The text is not quoted, since it
  // is likely to be a stack, markup or program output.
  if (code === 'internal' || (status ?? 0) >= 500 || UNEXPLAINED.test(text)) {
    return {
      title: NOT_DONE,
      message:
        'Check whether anything changed before retrying. If it fails again, restart Tallvine and share the technical details with support.',
    }
  }
  return {
    title: NOT_DONE,
    message: /\s/.test(text)
      ? `${whole} Check the details and try again. If this continues, share the technical details with support.`
      : 'Try again. If this continues, restart Tallvine and share the technical details with support.',
  }
}

/** The explanation in one line. */
export function errorMessage(input: unknown, context: ErrorContext = {}): string {
  // Asked here as well as in errorHelp, because that result would put the general title in front
  // of a sentence that needs none.
  const own = ownSentence(input, context)
  if (own !== undefined) return own
  const { title, message, command } = errorHelp(input, context)
  // The command exists only when a sign-in rule applied and the agent is known. For codex the line
  // ends with "Run codex login in a terminal to sign in."
  return `${title}. ${message}${command ? ` Run ${command} in a terminal to sign in.` : ''}`
}

/**
 * Removes one sign at the very start and trims the rest in either case, so text without a sign
 * loses its outer white space too.
 */
export const withoutWarningSign = (text: string): string => text.replace(/^\s*⚠\s*/, '').trim()

/**
 * Copies only what belongs to a result, so the patterns of a rule stay inside this module.
 * Optional fields are left out rather than set to undefined.
 */
function explained({ title, message, severity, action, signIn }: Rule, agentId?: AgentId): ErrorHelpResult {
  // The name comes from the context alone. 'cursor exited with code 1' without an agentId still
  // reads "The selected agent stopped before finishing".
  const name = agentId && agentNames[agentId]
  // replace with a string changes the first occurrence only, and each spelling is looked for in
  // one field: {Agent} once in the title, {agent} once in the message.
  return {
    title: title.replace('{Agent}', name ?? 'The selected agent'),
    message: message.replace('{agent}', name ?? 'the selected agent'),
    ...(severity && { severity }),
    ...(action && { action }),
    ...(signIn && agentId && { command: loginCommands[agentId] }),
  }
}

function rawText(input: unknown): string {
  if (typeof input === 'string') return input
  // rawMessage goes first, so an error whose message is already worded for the user can still be
  // matched by its original text. The name of an error is not part of the text: a TimeoutError is
  // recognized by what its message says.
  if (input instanceof Error) return asText((input as { rawMessage?: unknown }).rawMessage) ?? input.message
  try {
    // JSON.stringify returns undefined for undefined, functions and symbols, which become an empty
    // text.
    return JSON.stringify(input) ?? ''
  } catch {
    // Circular objects and BigInt values make JSON.stringify throw. Explaining a failure must not
    // cause another one.
    return 'Unrecognized error details'
  }
}

function statusOf(input: unknown): number | undefined {
  // Only errors are asked. A plain object with a status field gets none from here, and the caller
  // has to pass it in the context.
  const status = input instanceof Error ? (input as { status?: unknown }).status : undefined
  // A status given as a string would never equal a number in the rules, so it is dropped.
  return typeof status === 'number' ? status : undefined
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    // The ordinary outcome for failures in plain words, not a problem to report. A literal null in
    // JSON gives the same result, and errorPayload treats both as having no body.
    return null
  }
}

/**
 * Checks without converting: a numeric code such as 404 becomes undefined, and the ?? chains in
 * errorPayload move on to the next place. An empty string is kept.
 */
const asText = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
