import type { HostNotices, HostRequests } from '../bridge/contract/channels.ts'
import type { Caller, Shell } from './shell/shell.ts'

type Answer<K extends keyof HostRequests> = ReturnType<HostRequests[K]>

/** Answers a request of the page. What the page sends is unknown: each handler looks at its arguments itself. */
export function answer<K extends keyof HostRequests>(
  shell: Pick<Shell, 'handle'>,
  channel: K,
  handler: (caller: Caller, ...args: unknown[]) => Answer<K> | Promise<Answer<K>>,
): void {
  shell.handle(channel, handler)
}

/** Tells every window. */
export function notifyWindows<K extends keyof HostNotices>(
  shell: Pick<Shell, 'windows'>,
  notice: K,
  payload: HostNotices[K],
): void {
  for (const window of shell.windows()) window.send(notice, payload)
}
