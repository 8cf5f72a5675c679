import type { ReactNode } from 'react'
import { cn } from '../../kit/cn.ts'
import { TallvineLogo } from '../../kit/pictures.tsx'
import { StartFrame } from './start-frame.tsx'

interface Props {
  title?: string
  /** There is nothing to do or to read but that it takes a moment. */
  waiting?: boolean
  children: ReactNode
}

/** The one card in the middle of the window, as long as there is no workspace to show. */
export function StartCard({ title = 'Tallvine', waiting = false, children }: Props) {
  const card = (
    <main className="zq-start grid h-full place-items-center overflow-auto p-6">
      <section
        className={cn('zq-elevated flex w-full max-w-[420px] flex-col gap-4 rounded-2xl p-6', waiting && 'zq-late')}
      >
        <h1 className="flex items-center gap-2.5 text-xl">
          <TallvineLogo />
          {title}
        </h1>
        {children}
      </section>
    </main>
  )
  return waiting ? <StartFrame>{card}</StartFrame> : card
}
