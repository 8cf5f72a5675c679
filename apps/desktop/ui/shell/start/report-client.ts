import { scrubBreadcrumb, scrubEvent } from '@orvenix/common/scrub'
import { createTransport, init } from '@sentry/react'

// Named one by one, so that the rest of the large package isn't built into the page.
export { captureException, close, flush, setUser } from '@sentry/react'

export function startClient(): void {
  init({
    dsn: `https://${'0'.repeat(32)}@reports.invalid/1`, // without any address it wouldn't start
    transport: (options) =>
      createTransport(options, async ({ body }) => {
        await window.__orvenixReports?.(body)
        return { statusCode: 200 }
      }),
    dataCollection: { userInfo: false, cookies: false, httpHeaders: false, httpBodies: [], urlQueryParams: false },
    enhanceFetchErrorMessages: false,
    tracesSampleRate: 0,
    initialScope: { tags: { service: 'desktop-renderer', process: 'renderer' } },
    beforeSend: (event) => scrubEvent(event),
    beforeBreadcrumb: (breadcrumb) => scrubBreadcrumb(breadcrumb),
  })
}
