import { type ComponentType, Suspense, useState } from 'react'
import { SCREENS } from './screens.ts'
import { type UiState, useUiStore } from './state/ui-store.ts'

interface Props {
  screen: 'profile' | 'settings' | 'whatsNew' | 'sketchPad'
  open: (ui: UiState) => boolean
}

/** A dialog that shows itself. It is loaded when it is first opened, and stays from then on. */
export function ScreenDialog({ screen, open }: Props) {
  const isOpen = useUiStore(open)
  const [wasOpened, setWasOpened] = useState(isOpen)
  if (isOpen && !wasOpened) setWasOpened(true)
  const Dialog: ComponentType | null = SCREENS[screen]
  return wasOpened && Dialog ? (
    <Suspense>
      <Dialog />
    </Suspense>
  ) : null
}
