// Takes secrets and the user's folders out of error reports before they leave the machine.

const FILTERED = '[Filtered]'
/**
 * Both QUERY_SECRET_RE and SECRET_DATA_KEYS are built from this list. Keep its entries in lower
 * case, since data keys are lowered before they are compared.
 */
const SECRET_QUERY_KEYS = ['token', 'access_token', 'refresh_token', 'authorization', 'api_key', 'apikey']
const SECRET_HEADERS = ['authorization', 'proxy-authorization', 'cookie', 'set-cookie', 'x-api-key']
const SECRET_DATA_KEYS = [...SECRET_QUERY_KEYS, 'password', 'secret', 'cookie']
/**
 * Matches anywhere in a key, so `filename` and `environment` are caught too.
 */
const SECRET_EXTRA_KEY_RE = /prompt|circuit|source|content|file|path|body|token|secret|password|cookie|auth|env/i
/**
 * The key is captured and put back, and the value ends at the next mark: `?token=abc&x=1` becomes
 * `?token=[Filtered]&x=1`.
 */
const QUERY_SECRET_RE = new RegExp(`([?&#](?:${SECRET_QUERY_KEYS.join('|')})=)[^&#\\s"']*`, 'gi')
/** Keys as services write them, and what errors of other programs say of settings. */
const KEY_RE = /\b((?:sk|xai)-)[\w-]{8,}/g
const SETTING_RE = /\b((?:password|passwd|secret|token|api[_-]?key)=)[^&\s"',;]+/gi
const BEARER_RE = /\b(Bearer\s+)[A-Za-z0-9._~+/=-]+/g
/** Folders can have blanks in their names: the one for projects has one. Boards are called after what they are for. */
const PROJECT_FILE_RE =
  /(?<![\w:./\\-])(?:[A-Za-z]:)?[/\\](?:[^\n"'`<>]{0,1000}[/\\])?(?:(orvenix\.json|circuit(?:\.netlist|\.routed)?\.(?:tsx|json))|[^/\\\n"'`<>]*(\.kicad_[a-z]+))\b/g
/**
 * A name with blanks counts only if a separator follows: `/home/jo lee/x` gives `/home/[user]/x`,
 * but `/home/jo is missing` gives `/home/[user] is missing`.
 */
const USER_RE = /([/\\](?:home|Users)[/\\]+)(?:[^/\\\n"'`<>]+(?=[/\\])|[^/\\\s"'`<>]+)/g
/**
 * The second form looks for the `[user]` that USER_RE puts in, so it finds nothing unless that
 * replacement has run before.
 */
const PROJECT_FOLDER_RE = /((?:Orvenix Projects|\[user\][/\\]+orvenix)[/\\]+)[^/\\\n"'`<>]+/gi
/**
 * Without the `g` flag, `test` keeps no position from one call to the next.
 */
const TOKEN_STREAM_RE = /\/(?:events|ws)\?(?:.*&)?token=/i
const MAX_DEPTH = 4

/** The parts of an error report that may hold secrets, as the reporting client names them. */
export interface ReportEvent {
  request?: {
    url?: string
    headers?: Record<string, string>
    data?: unknown
    cookies?: unknown
    query_string?: unknown
  }
  message?: string
  extra?: Record<string, unknown>
  exception?: { values?: { value?: string }[] }
  breadcrumbs?: ReportBreadcrumb[]
}

export interface ReportBreadcrumb {
  message?: string
  data?: Record<string, unknown>
}

/**
 * Builds a new event and leaves the given one as it was. Spreading a missing part adds nothing, so
 * no empty keys appear; `flatMap` turns a null from scrubBreadcrumb into an empty list, which
 * drops that breadcrumb.
 */
export function scrubEvent<Event extends ReportEvent>(event: Event): Event {
  const { request, message, extra, exception, breadcrumbs } = event
  return {
    ...event,
    ...(request && { request: scrubRequest(request) }),
    ...(message && { message: scrubText(message) }),
    ...(extra && { extra: scrubExtra(extra) }),
    ...(exception?.values && {
      exception: {
        ...exception,
        values: exception.values.map((error) => (error.value ? { ...error, value: scrubText(error.value) } : error)),
      },
    }),
    ...(breadcrumbs && { breadcrumbs: breadcrumbs.flatMap((breadcrumb) => scrubBreadcrumb(breadcrumb) ?? []) }),
  }
}

/** Null for a request of the event stream: its address carries the core service's token, and it tells nothing. */
export function scrubBreadcrumb<Breadcrumb extends ReportBreadcrumb>(breadcrumb: Breadcrumb): Breadcrumb | null {
  const { message, data } = breadcrumb
  // The address may stand in `data.url` or within the message. Values in `data` are unknown, hence
  // the check for a string.
  if ([data?.['url'], message].some((text) => typeof text === 'string' && TOKEN_STREAM_RE.test(text))) return null
  return {
    ...breadcrumb,
    ...(message && { message: scrubText(message) }),
    ...(data && { data: scrubBreadcrumbData(data) }),
  }
}

function scrubBreadcrumbData(data: Record<string, unknown>) {
  const { headers: _1, request_headers: _2, response_headers: _3, ...rest } = data
  return scrubUnknown(rest)
}

function scrubRequest(request: NonNullable<ReportEvent['request']>) {
  // Body, cookies and separate query string are dropped unread; the query within `url` stays and
  // goes through scrubText.
  const { data: _1, cookies: _2, query_string: _3, url, headers, ...rest } = request
  return {
    ...rest,
    ...(url && { url: scrubText(url) }),
    ...(headers && {
      headers: Object.fromEntries(
        Object.entries(headers)
          .filter(([name]) => !SECRET_HEADERS.includes(name.toLowerCase()))
          .map(([name, value]) => [name, scrubText(value)]),
      ),
    }),
  }
}

/**
 * A matching key goes out with its value, while scrubUnknown keeps the key and writes FILTERED: `{
 * filePath: 'x', count: 3 }` leaves `{ count: 3 }`.
 */
function scrubExtra(extra: Record<string, unknown>) {
  return Object.fromEntries(
    Object.entries(extra)
      .filter(([key]) => !SECRET_EXTRA_KEY_RE.test(key))
      .map(([key, value]) => [key, scrubUnknown(value)]),
  )
}

function scrubUnknown(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return scrubText(value)
  // The type of null is 'object' too, and `Object.entries` would throw on it.
  if (typeof value !== 'object' || value === null || depth > MAX_DEPTH) return value
  if (Array.isArray(value)) return value.map((item) => scrubUnknown(item, depth + 1))
  // Keys must match as a whole, in either case: `Token` is filtered, `tokens` is not.
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => [
      key,
      SECRET_DATA_KEYS.includes(key.toLowerCase()) ? FILTERED : scrubUnknown(item, depth + 1),
    ]),
  )
}

/**
 * Whole paths of project files go first, while their folders are still intact:
 * `/home/jo/orvenix/lamp/circuit.json` becomes `[project]/circuit.json`. Only then are the user's
 * and the project's names replaced in other paths, in this order.
 */
function scrubText(text: string): string {
  return text
    .replace(QUERY_SECRET_RE, `$1${FILTERED}`)
    .replace(BEARER_RE, `$1${FILTERED}`)
    .replace(KEY_RE, `$1${FILTERED}`)
    .replace(SETTING_RE, `$1${FILTERED}`)
    .replace(PROJECT_FILE_RE, (_path, name?: string, ending = '') => `[project]/${name ?? `*${ending}`}`)
    .replace(USER_RE, '$1[user]')
    .replace(PROJECT_FOLDER_RE, '$1[project]')
}
