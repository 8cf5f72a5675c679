import type { ReactNode } from 'react'
import { Button } from '../button.tsx'
import { useElapsed } from '../use-elapsed.ts'

interface Props {
  label: string
  /** In milliseconds since 1970. */
  startedAt: number
  /** From 0 to 1; absent while nobody knows how long it will take. */
  progress?: number | undefined
  /** The latest news. */
  children?: ReactNode
  onStop?: (() => void) | undefined
  isStopping?: boolean | undefined
}

/** What runs, for how long, how far, and the way to stop it. */
export function Progress({ label, startedAt, progress, children, onStop, isStopping = false }: Props) {
  const elapsed = useElapsed(startedAt)
  return (
    <div className="zq-run">
      <b>
        {label} · {elapsed}
      </b>
      {progress !== undefined && <span>{Math.floor(progress * 100)} %</span>}
      <progress aria-label={label} value={progress} />
      {children && <span role="status">{children}</span>}
      {onStop && (
        <Button variant="ghost" size="sm" disabled={isStopping} onClick={onStop}>
          {isStopping ? 'Stopping…' : 'Stop'}
        </Button>
      )}
    </div>
  )
}
