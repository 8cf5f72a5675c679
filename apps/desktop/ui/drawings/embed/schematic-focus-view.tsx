import type { SchematicFocus } from '@orvenix/model/schematic-focus'
import { useMemo, useRef, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useBoardSources, useProjectReader, useProjectText } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { Button } from '../../kit/button.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import {
  schematicFocusFilesMatch,
  schematicFocusHierarchyMatches,
  schematicFocusScope,
} from '../../state/schematic-focus.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { schematicFocusRegion } from '../schematic/focus-region.ts'
import { useCheckedValue } from '../selection/checked-value.ts'
import { type DrawingBox, svgPointToPercent } from '../viewer/svg-geometry.ts'
import { SvgViewer } from './svg-viewer.tsx'

interface Props {
  focus: SchematicFocus
  /** The core service that the focus came from: it holds for no other. */
  endpoint: string
}

/** Shows a component on its sheet, as long as all files are those in which it was found. Each focus has a view of its own. */
export function SchematicFocusView({ focus, endpoint }: Props) {
  const [attempt, setAttempt] = useState(0)
  const { svg, isReady, isChecking, recheck } = useFocusCheck(focus, endpoint, attempt)
  const region = useMemo(() => ({ ...schematicFocusRegion(focus), key: `${focus.id}/${attempt}` }), [focus, attempt])
  const [displayedKey, setDisplayedKey] = useState('')
  const isDisplayed = isReady && displayedKey === region.key
  const { clearSchematicFocus } = useUiStore.getState()

  useAssistantSurface({
    projectId: focus.projectId,
    priority: 28,
    label: `Schematic / ${focus.reference}`,
    details: JSON.stringify({
      reference: focus.reference,
      value: focus.value,
      sheet: focus.sourcePath,
      sourceSha256: focus.sourceSha256,
      displayStatus: isDisplayed
        ? 'verified saved component anchor highlighted on canvas'
        : 'not displayed: source/preview verification pending or changed',
      limitation: 'Saved symbol origins only; not ERC, PCB parity or semantic role verification.',
    }),
  })

  const viewRef = useRef<HTMLElement>(null)
  const tryAgain = () => {
    setAttempt((attempts) => attempts + 1)
    viewRef.current?.focus({ preventScroll: true }) // the button goes or is off meanwhile, and Escape would be lost
  }
  return (
    <section
      ref={viewRef}
      tabIndex={-1}
      aria-label={`Schematic component ${focus.reference}`}
      className="absolute inset-0 flex flex-col bg-bg"
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.stopPropagation()
        clearSchematicFocus()
      }}
    >
      <header className="flex flex-none flex-wrap items-center gap-x-4 gap-y-2 px-(--zq-canvas-gutter) pb-2">
        <div className="min-w-0 flex-1">
          <h2>
            {focus.reference} · {focus.value}
          </h2>
          <p className="zq-hint truncate">{sheetLine(focus)}</p>
          <p role="status" className="zq-hint">
            {focusStatus(isReady, isChecking)}
          </p>
        </div>
        <Button size="sm" disabled={!isReady} onClick={tryAgain}>
          Focus again
        </Button>
        <Button size="sm" onClick={clearSchematicFocus}>
          Return to previous view
        </Button>
      </header>
      <div className="min-h-0 flex-1">
        {isReady && svg ? (
          <SvgViewer
            svg={svg}
            viewKey={focus.id}
            focusRegion={region}
            onRegionFocused={() => setDisplayedKey(region.key)}
            overlay={(box) => box && <FocusMarkers focus={focus} box={box} />}
          />
        ) : (
          <div className="grid h-full place-items-center">
            {isChecking ? (
              <i role="status" aria-label="Checking saved sheet and preview" className="zq-spin zq-late size-5" />
            ) : (
              <Button
                onClick={() => {
                  recheck()
                  tryAgain()
                }}
              >
                Recheck saved files
              </Button>
            )}
          </div>
        )}
      </div>
    </section>
  )
}

/** Whether schematic, drawing and all sheets are still those in which the component was found. */
function useFocusCheck(focus: SchematicFocus, endpoint: string, attempt: number) {
  const { baseUrl } = useCore()
  const { readFile } = useProjectReader()
  const isOwn = endpoint === baseUrl
  const projectId = isOwn ? focus.projectId : null
  const boards = useBoardSources(projectId)
  const source = useProjectText(projectId, focus.sourcePath)
  const drawing = useProjectText(projectId, focus.svgPath)

  const hasTexts = typeof source.data === 'string' && typeof drawing.data === 'string'
  const matches = useCheckedValue(
    hasTexts ? [focus, source.data!, drawing.data!, readFile] : null,
    filesMatch,
    `${boards.data?.observedAt}/${attempt}`,
  )
  const known = certain(boards)
  const isInScope = known !== undefined && schematicFocusScope(focus, known) !== null
  const isReading = source.isFetching || drawing.isFetching
  return {
    svg: drawing.data,
    isReady: isInScope && matches === true && !isReading && !source.isError && !drawing.isError,
    isChecking: isOwn && (isReading || (hasTexts && matches === undefined)),
    recheck: () => {
      for (const { refetch } of isOwn ? [boards, source, drawing] : []) void refetch()
    },
  }
}

async function filesMatch(
  focus: SchematicFocus,
  source: string,
  drawing: string,
  readFile: (projectId: string, path: string) => Promise<string>,
): Promise<boolean> {
  try {
    const matches = await Promise.all([
      schematicFocusFilesMatch(focus, source, drawing),
      schematicFocusHierarchyMatches(focus, (path) => readFile(focus.projectId, path)),
    ])
    return !matches.includes(false)
  } catch {
    return false // what can't be read can't be shown to match
  }
}

function FocusMarkers({ focus: { points, reference }, box }: { focus: SchematicFocus; box: DrawingBox }) {
  return points.map(({ x, y, unit }) => {
    const { left, top } = svgPointToPercent(box, { x, y }) ?? {}
    return (
      <i
        key={`${unit}/${x}/${y}`}
        role="img"
        aria-label={`${reference} unit ${unit} saved origin at ${x}, ${y} mm`}
        data-canvas-tools
        className="zq-target not-italic"
        style={{ left: `${left}%`, top: `${top}%` }}
      >
        <b>{points.length > 1 ? `${reference} · unit ${unit}` : reference}</b>
      </i>
    )
  })
}

function sheetLine({ board, sheet }: SchematicFocus): string {
  const page = sheet?.pageNumber ? ` · page ${sheet.pageNumber}` : ''
  return `${board ? `Board source: ${board.sourceId} · ` : ''}Sheet: ${sheet?.hierarchyPath ?? '/'}${page}`
}

function focusStatus(isReady: boolean, isChecking: boolean): string {
  if (isReady) return 'Saved symbol location · not an electrical check'
  if (isChecking) return 'Checking saved sheet and preview…'
  return 'Source or preview changed or is unavailable. Highlight hidden; ask to locate this component again.'
}
