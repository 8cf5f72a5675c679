import type { EnclosureDesigner } from './designer.ts'
import { INITIAL_STATE } from './designer-state.ts'

/** Asks again what the services for boards and cases can do. Runs within `designer.run`. */
export async function refreshConnections({ call, update, view }: EnclosureDesigner): Promise<void> {
  const { capabilities = INITIAL_STATE.capabilities, board = null } = await call('status')
  const isOther = board?.pcbRevision !== view.getState().board?.pcbRevision
  update({
    capabilities,
    ...(isOther && { board, fitBoards: null, preview: null, baseReport: null, archive: null }),
    notice: 'Connection status refreshed. Your enclosure settings were kept.',
  })
}
