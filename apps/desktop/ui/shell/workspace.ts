import type { ReactNode } from 'react'
import type { CoreSupervisorStatus } from '../../bridge/contract/channels.ts'

/** What each layout of the workspace is given. */
export interface WorkspaceProps {
  onNewChat: () => void
  /** A page in a browser doesn't know it: there the core service counts as ready. */
  coreStatus?: CoreSupervisorStatus | null
  /** A notice to show directly under the header. */
  banner?: ReactNode
}
