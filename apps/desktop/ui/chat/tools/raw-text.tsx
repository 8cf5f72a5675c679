import { cn } from '../../kit/cn.ts'

/** What agents and tools have written for each other: as it is, in a box that scrolls. */
export function RawText({ text, className }: { text: string; className?: string }) {
  return (
    <pre
      className={cn(
        'max-h-60 overflow-auto rounded-md bg-code p-2 text-xs wrap-anywhere whitespace-pre-wrap',
        className,
      )}
    >
      {text}
    </pre>
  )
}
