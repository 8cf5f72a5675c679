/*
 * Keeps one CAD session running while a project is shown and passes its state to React. The
 * session reports through setState; the effect resumes it, refreshes once and then polls until the
 * cleanup.
 */
import { useEffect, useMemo, useState } from 'react'
import { useCadViewLoader } from '../../../data/accessors/cad.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { CadSession, INITIAL_CAD_STATE } from './cad-session.ts'

const POLL_MS = 500

/** The project's way to the CAD bridge, for as long as it is shown. */
export function useCadSession(projectId: string | null) {
  const { cadRuntime } = useCore().host
  const loadView = useCadViewLoader(projectId)
  const [state, setState] = useState({ ...INITIAL_CAD_STATE, busy: true }) // it connects at once
  const session = useMemo(() => new CadSession(cadRuntime, loadView, setState), [cadRuntime, loadView])
  useEffect(() => {
    if (!projectId) return undefined
    // A cleanup may already have disposed this same memoized session, so it is resumed before use.
    session.resume()
    void session.refresh()
    // Without a runtime no timer starts, and clearInterval ignores the empty value.
    const polling = cadRuntime && setInterval(() => void session.poll(), POLL_MS)
    return () => {
      clearInterval(polling)
      session.dispose()
    }
  }, [session, projectId, cadRuntime])
  return { state, session }
}
