import type { ComponentType } from 'react'

interface Dialog {
  onClose: () => void
}

interface OtherScreens {
  /** The ways to begin without a message. */
  freshStartActions: ComponentType
  /** Opened through the UI store. */
  sketchPad: ComponentType
  userFooter: ComponentType
  createProjectDialog: ComponentType<Dialog & { onCreated: (projectId: string) => void }>
  projectActionDialog: ComponentType<Dialog & { project: { id: string; name: string; action: 'rename' | 'delete' } }>
}

/** What other subjects show within the chat. No button or menu leads to one that is null. */
export const OTHER_SCREENS: { [Screen in keyof OtherScreens]: OtherScreens[Screen] | null } = {
  freshStartActions: null,
  sketchPad: null,
  userFooter: null,
  createProjectDialog: null,
  projectActionDialog: null,
}
