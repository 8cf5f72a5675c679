import { type ComponentType, useState } from 'react'
import { type UiState, useUiStore } from '../state/ui-store.ts'

interface Props {
  /** Shows itself while it is open. */
  screen: ComponentType | null
  open: (ui: UiState) => boolean
}

/** Brings up what is shown above the workspace when it is first opened. From then on it stays, with what it remembers. */
export function KeptScreen({ screen: Screen, open }: Props) {
  const isOpen = useUiStore(open)
  const [wasOpened, setWasOpened] = useState(isOpen)
  if (isOpen && !wasOpened) setWasOpened(true)
  return wasOpened && Screen ? <Screen /> : null
}
