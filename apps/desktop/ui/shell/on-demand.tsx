import { type ComponentType, Suspense, useState } from 'react'
import { type UiState, useUiStore } from './state/ui-store.ts'

interface Props {
  /** Shows itself while it is open. */
  screen: ComponentType | null
  open: (ui: UiState) => boolean
}

/** Brings up a dialog when it is first opened. From then on it stays, with what it remembers. */
export function OnDemand({ screen: Screen, open }: Props) {
  const isOpen = useUiStore(open)
  const [wasOpened, setWasOpened] = useState(isOpen)
  if (isOpen && !wasOpened) setWasOpened(true)
  return wasOpened && Screen ? (
    <Suspense>
      <Screen />
    </Suspense>
  ) : null
}
