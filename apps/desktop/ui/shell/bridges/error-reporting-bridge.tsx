/*
 * Runs two separate effects, one for the reporting choice and one for the user, and draws nothing.
 * Each passes its value to the host and to the page whenever it changes.
 */
import type { AuthState } from '@orvenix/model/sign-in'
import { useEffect } from 'react'
import type { DesktopBridge, ErrorReportUser } from '../../../bridge/contract/channels.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { useSettings } from '../../../data/accessors/service.ts'
import { setErrorReportUser, stopErrorReports } from '../start/error-reports.ts'

type ReportingHost = Pick<DesktopBridge, 'setErrorReporting' | 'setSentryUser'>

/** Keeps host and page to the user's choice about error reports, and tells both who is signed in. */
export function ErrorReportingBridge({ bridge }: { bridge: ReportingHost }) {
  const enabled = useSettings().data?.errorReporting
  useEffect(() => {
    // Undefined means that the settings have not loaded, and no choice is passed on until they
    // have.
    if (enabled === undefined) return
    bridge.setErrorReporting(enabled).catch(() => {})
    if (!enabled) void stopErrorReports()
  }, [bridge, enabled])

  // Taken apart into two strings, because errorReportUser builds a new object on each render and
  // the effect would then run each time.
  const { id, username } = errorReportUser(useAuthStore(({ state }) => state)) ?? {}
  useEffect(() => {
    // The username is left out when unknown, not sent as undefined.
    const user = id === undefined ? null : { id, ...(username !== undefined && { username }) }
    void setErrorReportUser(user)
    bridge.setSentryUser(user).catch(() => {})
  }, [bridge, id, username])
  return null
}

const LOCAL_USER: ErrorReportUser = { id: 'local:dev', username: 'local' }

export function errorReportUser(state: AuthState | null): ErrorReportUser | null {
  if (state?.status !== 'signed_in') return null
  if (state.mode === 'local') return LOCAL_USER
  return state.principal ? { id: state.principal.subject, username: state.principal.handle } : null
}
