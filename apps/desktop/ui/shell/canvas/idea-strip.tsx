import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { Canvas } from './use-canvas.ts'

/** It stands at the foot of the canvas, over whatever else is there. */
export const hasIdeaStrip = ({ isDraft, page }: Canvas): boolean => isDraft && !page

/** What an idea still is, and how it becomes a project. */
export function IdeaStrip({ canvas, onPromote }: { canvas: Canvas; onPromote: () => void }) {
  const assistantOpen = useUiStore((state) => state.assistantOpen)
  const { isReplying, record } = canvas
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-x-0 bottom-6 flex justify-center px-6 max-[480.01px]:pl-3',
        canvas.assistant === 'dock' && // neither below the dock nor below what opens it
          (assistantOpen
            ? 'right-[384px] max-[780.01px]:hidden'
            : 'max-[1100.01px]:right-[calc(var(--zq-assistant-room)-24px)]'),
      )}
    >
      <div className="zq-float pointer-events-auto flex items-center gap-3 py-1.5 pr-1.5 pl-3.5 text-sm">
        <Icon name="compose" width={16} height={16} className="text-muted" aria-hidden />
        <span>Idea draft · No engineering files yet</span>
        <Button variant="primary" size="sm" disabled={isReplying || !record.data} onClick={onPromote}>
          {isReplying ? 'Reply in progress…' : 'Create a project'}
        </Button>
      </div>
    </div>
  )
}
