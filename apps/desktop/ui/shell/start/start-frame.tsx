import type { ReactNode } from 'react'
import { Brand } from '../../kit/pictures.tsx'

/**
 * The window while there is something to wait for: its bar, which the workspace will have at the same place, and below
 * it the reason, for those who wait longer. The page file shows the bar before any script has run.
 */
export const StartFrame = ({ children }: { children?: ReactNode }) => (
  <div className="flex h-full flex-col">
    <div className="zq-header">
      <span className="zq-brand">
        <Brand />
      </span>
    </div>
    {children}
  </div>
)
