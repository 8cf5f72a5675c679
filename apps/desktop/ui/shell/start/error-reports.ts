import type { DesktopBridge, ErrorReportUser } from '../../../bridge/contract/channels.ts'

/** The reporting client, loaded only where the host sends reports. */
let client: Promise<typeof import('./report-client.ts') | null> = Promise.resolve(null)

/** Begins to report unexpected errors of the page. They leave the computer through the host, with its own. */
export function startErrorReports({ errorReporting, sentryTest }: DesktopBridge): void {
  if (!errorReporting) return
  client = import('./report-client.ts').then(
    (loaded) => {
      loaded.startClient()
      return loaded
    },
    (error: unknown) => {
      console.error('[sentry] renderer init failed', error)
      return null
    },
  )
  if (sentryTest) void sendTest()
}

/** For good: only the next start of the application reports again. */
export async function stopErrorReports(): Promise<void> {
  await (await client)?.close(2_000)
}

export async function setErrorReportUser(user: ErrorReportUser | null): Promise<void> {
  ;(await client)?.setUser(user && { ...user })
}

async function sendTest(): Promise<void> {
  const reports = await client
  if (!reports) return
  const id = reports.captureException(new Error('orvenix sentry test renderer'))
  const flushed = await reports.flush(5_000)
  console.log(`[sentry] test event process=renderer id=${id} flushed=${flushed}`)
}

/** For errors of a screen that has something to show in its place: nobody else would hear of them. */
export function reportCaughtError(error: unknown): void {
  console.error(error)
  void client.then((reports) => reports?.captureException(error))
}
