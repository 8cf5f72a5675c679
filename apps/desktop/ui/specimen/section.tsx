import type { ReactNode } from 'react'

interface Props {
  title: string
  /** What to know before using these controls. */
  note: ReactNode
  children: ReactNode
}

/** One subject of the page: its heading and a note at the left, the controls beside them. */
export function Section({ title, note, children }: Props) {
  return (
    <section aria-label={title} className="grid grid-cols-[200px_minmax(0,1fr)] gap-10 border-t border-border py-9">
      <div>
        <h2 className="text-lg">{title}</h2>
        <p className="mt-1.5 text-muted">{note}</p>
      </div>
      <div className="flex min-w-0 flex-col items-start gap-5">{children}</div>
    </section>
  )
}
