/*
 * Pins down how a failure of any shape becomes words for the user. The first table feeds strings,
 * errors and plain objects through errorHelp and compares titles, so it guards the order of the
 * rules as much as their patterns. Later tests cover the fallbacks, sentences that pass through
 * unchanged, the one-line form and the reading of JSON replies. The last ones check how an agent's
 * reply is divided into its own words and its failure. The tests share only constants, so they can
 * run in any order.
 */
import { expect, test } from 'vitest'
import { agentErrorText, splitAgentError } from './agent-errors.ts'
import { type ErrorContext, errorHelp, errorMessage, errorPayload } from './error-help.ts'
import { CoreHttpError } from './http-error.ts'

/**
 * The one-word message keeps these bodies from being passed on as sentences of their own:
 * ownSentence wants at least two words. The title therefore has to come from the code.
 */
const body = (code: string) => JSON.stringify({ error: { code, message: 'No.' } })
/**
 * Has to match modelChangeNotice from beginning to end, for that pattern is anchored on both
 * sides. It serves the rules here and the splitting of replies below.
 */
const NOTICE =
  'This session was recorded with model o3 but is resuming with o4. Consider switching back to o3 as it may affect Codex performance.'

// Each title once, and the failures that more than one rule would match.
test.each<[unknown, string, ErrorContext?]>([
  [NOTICE, 'Model changed for this conversation'],
  ['⚠ AbortError: aborted', 'Task cancelled'],
  ['⚠ Task cancelled.', 'The action could not be completed'],
  ['⚠ Error: The core service ended before this was done.', 'Tallvine ended before this was done'],
  ['agent cannot run supervised', 'Approval pauses are unavailable for this agent'],
  ['No answer was received for the question. It was "Which one?"', 'The question was not answered'],
  ['Windows denied a Codex overlay symlink (EPERM). Shared settings are used.', 'Codex is using your shared settings'],
  [new CoreHttpError(404, '/projects/p', body('project_not_found')), 'Choose a project again'],
  ['{"error":"thread_not_found"}', 'This chat is no longer available'],
  ['SqliteError: FOREIGN KEY constraint failed', 'A linked item is no longer available'],
  ['could not clone https://github.com/a/b\nfatal: Authentication failed', 'GitHub could not open this repository'],
  ['could not clone https://github.com/a/b\nfatal: early EOF', 'Could not import this repository'],
  ['could not clone https://github.com/a/b: fatal: write error: No space left on device', 'Your disk is full'],
  ['could not clone https://github.com/a/b: Error: EACCES: rename', 'Access to a file or folder was denied'],
  [new CoreHttpError(401, '/cloud/status', body('cloud_signed_out')), 'Sign in to Tallvine'],
  ['invalid_api_key', 'The selected agent needs you to sign in again'],
  ['API Error: 401 Unauthorized', 'Grok needs you to sign in again', { agentId: 'grok' }],
  ['API Error: 401 Unauthorized', 'Your connection is no longer authorized', { status: 401 }],
  ['Your credit balance is too low', 'Your agent account has reached its usage limit'],
  ['', 'Too many requests right now', { status: 429 }],
  ['prompt is too long: 210000 tokens', 'This conversation is too long for the selected model'],
  ['Selected model is at capacity.', 'This model is busy right now'],
  ['The model o9 does not exist', 'The selected model is unavailable'],
  ['Core offline', 'Your computer is disconnected'],
  ['file format dated 20270101 or later', 'KiCad cannot open this board format'],
  ['PCB bridge is not running', 'The design tools are not connected'],
  ['failed to start: spawn codex ENOENT', 'Codex could not start', { agentId: 'codex' }],
  ['Codex could not be started. spawn EACCES', 'The selected agent could not start'],
  ['cursor exited with code 1', 'The selected agent stopped before finishing'],
  ['ENOSPC: write', 'Your disk is full'],
  ['database is locked', 'App data is busy'],
  ['database disk image is malformed', 'Saved app data could not be read'],
  ['EACCES: permission denied', 'Access to a file or folder was denied'],
  [{ code: 'git_missing' }, 'Git is not installed'],
  [{ code: 'invalid_parent_directory' }, 'Choose a different folder'],
  ['board.kicad_pcb does not exist', 'There is no board to work on yet'],
  ['ENOENT: no such file or directory', 'A required file or folder is missing'],
  ['An agent run is already active', 'An agent is already working here'],
  [new DOMException('The operation timed out.', 'TimeoutError'), 'The request took too long'],
  [new TypeError('Failed to fetch'), 'Could not connect'],
  ['', 'You do not have access to this action', { status: 403 }],
  [new CoreHttpError(404, '/x', 'Not Found'), 'This item is no longer available'],
  ['', 'This item has changed', { status: 409 }],
  ['', 'The service is temporarily unavailable', { status: 503 }],
  ['', 'Some information needs checking', { status: 422 }],
])('%s is explained as "%s"', (failure, title, context) => {
  // Only the title is compared, so rewording a message breaks nothing here. Rows without a context
  // pass undefined, which errorHelp replaces with an empty one.
  expect(errorHelp(failure, context).title).toBe(title)
})

// One row for each way through the fallbacks. '' and 'Nope' hold no white space and get general
// advice, the outline sentence is quoted, and the list turns into '["a list"]', whose opening
// bracket marks it as text that helps nobody.
test.each<[unknown, string]>([
  ['', 'Try again. If this continues, restart Tallvine and share the technical details with support.'],
  ['Nope', 'Try again. If this continues, restart Tallvine and share the technical details with support.'],
  [
    'The outline is open.',
    'The outline is open. Check the details and try again. If this continues, share the technical details with support.',
  ],
  [
    ['a list'],
    'Check whether anything changed before retrying. If it fails again, restart Tallvine and share the technical details with support.',
  ],
])('a failure that nothing explains keeps its own words when they help: %j', (failure, message) => {
  // toEqual also proves that the fallbacks offer no action, severity or command.
  expect(errorHelp(failure)).toEqual({ title: 'The action could not be completed', message })
})

test('a refusal with a sentence of its own says just that', () => {
  // Both the status and the code matter: ownSentence gives up when either is missing.
  const refusal = (status: number, code: string, message: string) =>
    new CoreHttpError(status, '/x', JSON.stringify({ error: { code, message } }))
  // 409 has a rule, 'This item has changed', but no rule lists this code, so the sentence goes
  // before the rule for the status.
  const full = refusal(409, 'too_many_comments', 'A board holds at most 500 comments.')
  // The error's own message and both helpers must agree, whichever of them a screen shows.
  const said = [full.message, errorHelp(full).message, errorMessage(full)]
  expect(said).toEqual(Array(3).fill('A board holds at most 500 comments.'))
  // Without its own sentence, the 502 would be explained as a service that is temporarily
  // unavailable.
  expect(refusal(502, 'speech_refused', 'Incorrect API key provided').message).toBe('Incorrect API key provided')
  // invalid_args may speak for itself, but a message that begins with ✖ is turned down, and the
  // rule for invalid_args answers instead.
  expect(refusal(400, 'invalid_args', '✖ Invalid input').message).toMatch(/^Some information needs checking/)
  // The code internal never counts as a sentence of its own. The text is still matched, so the
  // full disk is found before the general answer for a 500.
  expect(refusal(500, 'internal', 'ENOSPC: no space left on device').message).toMatch(/^Your disk is full/)
})

test('an agent that is signed out names the command that signs it in', () => {
  // Covers both placeholders, the one in the title and the one in the message, and the command
  // that is added only when the agent is known.
  expect(errorMessage('not logged in', { agentId: 'codex' })).toMatch(
    /^Codex needs you to sign in again\. .* Sign in to Codex again, .* Run codex login in a terminal to sign in\.$/,
  )
})

test.each<[string, unknown, object]>([
  ['a nested error', { error: { code: 'busy', message: 'Wait.' } }, { message: 'Wait.', code: 'busy' }],
  ['a named error', { error: 'thread_not_found' }, { message: 'thread_not_found', code: 'thread_not_found' }],
  ['an error in words', { error: 'Not now' }, { message: 'Not now' }],
])('%s in a reply is read', (_form, reply, expected) => {
  // errorPayload gives back the text exactly as it came in raw, so the string is kept for the
  // comparison.
  const raw = JSON.stringify(reply)
  // For 'Not now' the code is present but undefined, which toEqual treats like a missing one.
  expect(errorPayload(raw)).toEqual({ raw, ...expected })
})

test('a value that has no text is still a failure', () => {
  const circular: { self?: unknown } = {}
  // A reference to itself makes JSON.stringify throw, which is the branch under test.
  circular.self = circular
  expect(errorPayload(circular).message).toBe('Unrecognized error details')
})

test('a reply of megabytes on one line is explained at once', () => {
  // Six million characters without a line break. The word is chosen because several patterns begin
  // with "model.*": each occurrence starts another scan to the end of the line, which would take
  // far too long without a limit on what is matched.
  const long = 'model '.repeat(1_000_000)
  // The limit applies to matching only. The answer still quotes the whole text, trimmed at its
  // end.
  expect(errorHelp(long).message).toBe(
    `${long.trim()} Check the details and try again. If this continues, share the technical details with support.`,
  )
})

// null means that the text holds no failure. A warning sign marks one, and "API Error:" does so
// without a sign, but a bare "Error: busy" does not. The same failure said twice counts once, and
// what follows a model notice is kept in after.
test.each<[string, ReturnType<typeof splitAgentError>]>([
  ['The board has 20 parts.\n\nThey all fit.', null],
  ['API Error: 529 overloaded', { before: '', error: 'API Error: 529 overloaded' }],
  ['⚠ Error: busy\n\n⚠ Error: busy', { before: '', error: 'Error: busy' }],
  ['Routed 4 nets.\n\n⚠ Error: busy', { before: 'Routed 4 nets.', error: 'Error: busy' }],
  ['Error: busy', null],
  [`⚠ ${NOTICE}\n\nRouted 4 nets.`, { before: '', error: NOTICE, after: 'Routed 4 nets.' }],
])('%j is split into what the agent said and how it failed', (text, split) => {
  expect(splitAgentError(text)).toEqual(split)
})

test('two different paragraphs are no failure of their own', () => {
  // Each paragraph could be a failure by itself, but they differ, so neither may stand for the
  // whole text. The repeated "Error: busy" above is the opposite case.
  expect(agentErrorText('⚠ Error: busy\n\nNot logged in')).toBeNull()
})
