import type { CadKernelTree } from '@orvenix/model/cad-bridge'

/** What the CAD bridge's own page may do in its frame. */
export const CAD_FRAME_SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-downloads allow-modals'

export const CAD_KERNEL_TREE_POLL_MS = 15_000

export const shouldShowCadKernelTree = (projectId: string | null, tree: CadKernelTree | null): tree is CadKernelTree =>
  Boolean(projectId) && tree !== null
