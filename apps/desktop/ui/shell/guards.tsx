import type { ComponentType, ReactNode } from 'react'
import { Button } from '../kit/button.tsx'
import { Dialog } from '../kit/popups/dialog.tsx'
import { EmptyState } from '../kit/feedback/empty-state.tsx'
import { ErrorBoundary } from '../kit/feedback/error-boundary.tsx'
import { MissingPart } from '../kit/on-demand.tsx'
import { type UiState, useUiStore } from '../state/ui-store.ts'
import { ErrorDetails, MISSING_PART, reload } from './start/page-boundary.tsx'

// Each screen gets an error boundary of its own: one that can't be drawn leaves the rest of the workspace as it is. What
// stands in its place depends on where it would be.

interface Failure<Props> {
  error: unknown
  retry: () => void
  /** What the screen was given. */
  given: Props
}

/** For what fills a place of the workspace. */
export const inPlace = <Props extends object>(Screen: ComponentType<Props>) =>
  guarded(Screen, ({ error, retry }) => <BrokenPlace error={error} retry={retry} />)

export const inPlaces = <Screens extends Record<string, ComponentType<never>>>(screens: Screens): Screens =>
  Object.fromEntries(Object.entries(screens).map(([name, Screen]) => [name, inPlace(Screen)])) as Screens

/** For the conversation. The open chat is remembered: without a way out it would break again at every start. */
export const inConversation = <Props extends object>(Screen: ComponentType<Props>) =>
  guarded(Screen, function BrokenConversation({ error, retry }) {
    const isOpen = useUiStore((ui) => ui.activeThreadId !== null)
    const leave = () => useUiStore.getState().setActiveThread(null)
    return (
      <BrokenPlace error={error} retry={retry}>
        {isOpen && <Button onClick={leave}>Leave this chat</Button>}
      </BrokenPlace>
    )
  })

/** For a button or a badge among others: it is missing, and a notice would only be in the way. */
export const inRow = <Props extends object>(Screen: ComponentType<Props>) => guarded(Screen, () => null)

/** For a dialog that is closed by whoever shows it. */
export const inDialog = <Props extends { open?: boolean; onClose: () => void }>(Screen: ComponentType<Props>) =>
  guarded(Screen, ({ given: { open = true, onClose }, error, retry }) => (
    <BrokenDialog error={error} retry={retry} open={open} onClose={onClose} />
  ))

/** For a dialog that shows itself while the UI store says so. */
export const inDialogOf = (
  flag: 'projectPickerOpen' | 'profileOpen' | 'settingsOpen' | 'sketchOpen' | 'whatsNewOpen',
  Screen: ComponentType<object>,
) =>
  guarded(Screen, function BrokenWindow({ error, retry }) {
    const open = useUiStore((ui) => ui[flag])
    const close = () => useUiStore.setState({ [flag]: false })
    return <BrokenDialog error={error} retry={retry} open={open} onClose={close} />
  })

function guarded<Props extends object>(Screen: ComponentType<Props>, Instead: ComponentType<Failure<Props>>) {
  return function Guarded(props: Props) {
    // Elsewhere the same screen may have something else to show.
    const place = useUiStore(placeOf)
    return (
      <ErrorBoundary subject={place} fallback={(error, retry) => <Instead error={error} retry={retry} given={props} />}>
        <Screen {...props} />
      </ErrorBoundary>
    )
  }
}

const placeOf = (ui: UiState): string =>
  [ui.activeProjectId, ui.activeThreadId, ui.workspaceArea, ui.boardTab, ui.activeOpenSourceId].join(' ')

interface BrokenProps {
  error: unknown
  retry: () => void
}

/** `children` are further ways on. */
export function BrokenPlace({ error, retry, children }: BrokenProps & { children?: ReactNode }) {
  return (
    <EmptyState
      icon="warning"
      title="This couldn’t be shown"
      action={
        <>
          <div className="zq-actions mt-3 justify-center">
            {children}
            <WayOn error={error} retry={retry} />
          </div>
          <ErrorDetails error={error} />
        </>
      }
    >
      <BrokenText error={error} />
    </EmptyState>
  )
}

function BrokenDialog({ error, retry, open, onClose }: BrokenProps & { open: boolean; onClose: () => void }) {
  return (
    <Dialog open={open} className="w-[480px]" title="This couldn’t be shown" onClose={onClose}>
      <BrokenText error={error} />
      <ErrorDetails error={error} />
      <div className="zq-actions mt-5">
        <WayOn error={error} retry={retry} />
      </div>
    </Dialog>
  )
}

const BrokenText = ({ error }: { error: unknown }) => (
  <span role="alert">
    {error instanceof MissingPart ? MISSING_PART : 'An unexpected error. Everything else goes on working.'}
  </span>
)

const WayOn = ({ error, retry }: BrokenProps) =>
  error instanceof MissingPart ? (
    <Button variant="primary" onClick={reload}>
      Reload
    </Button>
  ) : (
    <Button variant="primary" onClick={retry}>
      Try again
    </Button>
  )
