import type { ReactNode } from 'react'

/** Fills the place of what is being read. The words say what that is where it isn't plain. */
export const Loading = ({ children }: { children?: ReactNode }) => (
  <div className="grid h-full place-items-center">
    <p
      role="status"
      aria-label={children ? undefined : 'Loading'}
      className="zq-late flex items-center gap-2 text-muted"
    >
      <i className="zq-spin size-5" />
      {children}
    </p>
  </div>
)
