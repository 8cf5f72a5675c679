/*
 * Draws the toolbar above a board comparison: which drawing is shown, in which display, and
 * whether the change list is open. It keeps no state of its own. Values come in as props and each
 * choice goes out through a callback, so nothing changes here until the caller passes new props.
 * The report decides what can be chosen, and the blend controls are drawn only in overlay mode.
 */
import type { BoardDiffReport } from '@orvenix/model/board-diff'
import type { Ref } from 'react'
import { Button } from '../../kit/button.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import type { DiffDrawing, DiffMode } from './diff-report.ts'
import { hasMode } from './use-comparison.ts'

/**
 * The ids are looked up in the report's documents, where only an explicit false hides a drawing. A
 * report without documents therefore offers both.
 */
const DRAWINGS = [
  { id: 'pcb', label: 'PCB' },
  { id: 'schematic', label: 'Schematic' },
] as const

/**
 * Highlights can be chosen for every report. The other two stay visible but are disabled while
 * hasMode denies them for the current drawing.
 */
const MODES = [
  { id: 'structured', label: 'Highlights' },
  { id: 'overlay', label: 'Overlay' },
  { id: 'side-by-side', label: 'Side by side' },
] as const

interface Props {
  report: BoardDiffReport
  drawing: DiffDrawing
  onDrawing: (drawing: DiffDrawing) => void
  mode: DiffMode
  onMode: (mode: DiffMode) => void
  /**
   * In percent, from 0 for the From revision alone to 100 for the To revision alone.
   */
  blend: number
  onBlend: (blend: number) => void
  listRef: Ref<HTMLButtonElement>
  /** Of the change list. */
  listId: string
  isListOpen: boolean
  onToggleList: () => void
}

/** How the comparison is shown. */
export function ViewBar(props: Props) {
  const { report, drawing, onDrawing, mode, onMode, blend, onBlend, listRef, listId, isListOpen, onToggleList } = props
  return (
    <div className="flex flex-none flex-wrap items-center gap-x-3 gap-y-1.5 border-y border-border bg-panel px-(--zq-canvas-gutter) py-1.5">
      <Segment
        label="Drawing"
        options={DRAWINGS.filter(({ id }) => report.documents?.[id] !== false)}
        value={drawing}
        onChange={onDrawing}
      />
      <Segment
        label="Display"
        options={MODES.map((option) => ({
          ...option,
          disabled: option.id !== 'structured' && !hasMode(report, drawing, option.id),
        }))}
        value={mode}
        onChange={onMode}
      />
      {mode === 'overlay' && <BlendControls blend={blend} onBlend={onBlend} />}
      <Button
        ref={listRef}
        variant="ghost"
        size="sm"
        className="ml-auto"
        aria-pressed={isListOpen}
        aria-expanded={isListOpen}
        aria-controls={listId}
        onClick={onToggleList}
      >
        Change list
      </Button>
    </div>
  )
}

/**
 * The ids are numbers written as text, because they are compared with String(blend) and turned
 * back by Number(id). A slider value between these stops, such as 30, equals none of them.
 */
const BLENDS = [
  { id: '0', label: 'Before' },
  { id: '50', label: 'Both' },
  { id: '100', label: 'After' },
]

/** Fades from one revision to the other. */
function BlendControls({ blend, onBlend }: Pick<Props, 'blend' | 'onBlend'>) {
  // A blend of 30 gives "70% From" and "30% To". The slider announces both, so they stay available
  // where a narrow window hides the visible text.
  const [from, to] = [`${100 - blend}% From`, `${blend}% To`]
  return (
    <div role="group" aria-label="Compare revisions" className="flex items-center gap-3 text-sm">
      <Segment label="Shown revisions" options={BLENDS} value={String(blend)} onChange={(id) => onBlend(Number(id))} />
      <label className="zq-slider w-64 max-[1100px]:w-40">
        From
        <input
          type="range"
          min={0}
          max={100}
          step={1}
          value={blend}
          aria-label="Revision blend"
          aria-valuetext={`${from}, ${to}`}
          onChange={({ currentTarget }) => onBlend(currentTarget.valueAsNumber)}
        />
        To
      </label>
      <span className="text-muted max-[1300px]:hidden">{`${from} / ${to} · position and zoom stay fixed`}</span>
    </div>
  )
}
