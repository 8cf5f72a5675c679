/*
 * Lays out the CAD area: the kernel tree at the side where `shouldShowCadKernelTree` allows it,
 * and the CAD screen next to it. The session's state decides whether that screen fills the area or
 * waits inside a closed disclosure below a short explanation. Changing between the two forms
 * mounts the screen anew, since it then sits elsewhere in the tree.
 */
import type { CadKernelTree as Tree } from '@orvenix/model/cad-bridge'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { CadKernelTree } from './cad-kernel-tree.tsx'
import { CadScreen } from './cad-screen.tsx'
import type { CadSession, CadSessionState } from './cad-session.ts'
import { shouldShowCadKernelTree } from './cad-tab.ts'

interface Props {
  projectId: string | null
  tree: Tree | null
  state: CadSessionState
  session: CadSession
}

/**
 * Statuses that unfold the area by themselves. With any other one, `error` included, it stays
 * folded unless the session is busy or has a view.
 */
const AT_WORK = ['ready', 'downloading', 'verifying']

/** The project in the optional CAD engine. Nobody needs it for a case, so an offer to install it stays folded. */
export function AdvancedCad({ projectId, tree, state, session }: Props) {
  const { runtime, busy, view } = state
  const isFolded = !busy && !view && !AT_WORK.includes(runtime?.status ?? '')
  const screen = <CadScreen hasProject={projectId !== null} state={state} session={session} />
  return (
    <div className={isFolded ? 'flex min-h-48' : 'flex h-[min(720px,calc(100vh-180px))]'}>
      {shouldShowCadKernelTree(projectId, tree) && <CadKernelTree tree={tree} />}
      <div className="min-w-0 flex-1 overflow-auto">
        {isFolded ? (
          <div className="p-5">
            <p className="mb-3 max-w-prose text-muted">
              New enclosures can be generated and exported locally. Modifying an imported case or editing mechanical
              parts in FreeCAD requires the native CAD service.
            </p>
            <details>
              <DisclosureSummary icon="cube" label="Advanced CAD editing — optional" />
              {screen}
            </details>
          </div>
        ) : (
          screen
        )}
      </div>
    </div>
  )
}
