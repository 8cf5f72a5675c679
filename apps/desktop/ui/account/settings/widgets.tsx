import type { ReactNode } from 'react'

interface RowProps {
  label: string
  hint?: ReactNode
  /** One control. */
  children: ReactNode
}

/** One setting: what it is called, what it does, and its control. */
export const Row = ({ label, hint, children }: RowProps) => (
  <label className="grid grid-cols-[180px_minmax(0,1fr)] items-center gap-x-4 gap-y-1.5 border-b border-line py-3 last:border-b-0 @max-[440px]:grid-cols-1">
    <span>
      <b className="block font-medium">{label}</b>
      {hint && <span className="zq-hint block">{hint}</span>}
    </span>
    <span className="flex min-w-0">{children}</span>
  </label>
)
