/*
 * Shows the saved schematic of one board, or the state that stands in for it while there is
 * nothing to draw. The outer component decides whether a requested part covers the content; the
 * inner one reads a saved inspection and a live preview, then returns the first state that
 * applies. Its hooks all run before the first early return, as React needs them in the same order
 * on each render. The chosen sheet is kept in the UI store, so the sheet navigation, a selection
 * in the drawing and the retry after a failed read all go through the same setter.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useCore } from '../../../data/connection/provider.tsx'
import { type AssemblySelection, assemblySelectionState, memberBoard } from '../../../data/inspections/assembly.ts'
import { useAssemblySchematicPreview } from '../../../data/inspections/inspections.ts'
import type { SchematicPreviewInspection } from '../../../data/inspections/schematic-inspection.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { MissingNativeSource } from '../../drawings/embed/missing-native-source.tsx'
import { SchematicFocusView } from '../../drawings/embed/schematic-focus-view.tsx'
import { SchematicSheetNav } from '../../drawings/embed/schematic-sheet-nav.tsx'
import { SelectableSvgViewer } from '../../drawings/embed/selectable-svg-viewer.tsx'
import { useChosenSheet, useSheetFollowing } from '../../drawings/schematic/sheet-choice.ts'
import { drawingKind, parseSvgViewBox } from '../../drawings/viewer/svg-geometry.ts'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Loading } from '../../kit/feedback/loading.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  data: ProjectBoardSources
  selection: AssemblySelection
  /** Off while it isn't certain which board is meant. */
  enabled: boolean
}

/** The schematic of one board. A part that is looked for shows over it, and leaves it as it was. Mount it afresh for each board. */
export function AssemblySchematicPreview(props: Props) {
  const { projectId, selection, enabled } = props
  const request = useUiStore((ui) => ui.schematicFocus)
  // Without a request the first comparison sets undefined against a string and fails, so the
  // second may read `request.focus` unguarded. A request for a sibling board has the same project
  // but another sourceId, and is left for that board.
  const isOwn = request?.focus.projectId === projectId && request.focus.board?.sourceId === selection.sourceId
  const focus = isOwn ? request : null
  // The content stays mounted beneath the focus view, so its state survives; `inert` keeps focus
  // and clicks out of it while it can't be seen. It also gets `enabled` false meanwhile, which is
  // passed to its queries and withdraws its assistant surface.
  return (
    <div className="relative h-full">
      <div inert={focus !== null} className={cn('h-full', focus && 'invisible')}>
        <AssemblySchematicContent {...props} enabled={enabled && focus === null} />
      </div>
      {focus && <SchematicFocusView key={focus.focus.id} focus={focus.focus} endpoint={focus.endpoint} />}
    </div>
  )
}

/**
 * The returns go from least to most usable: not owned, read failed, not read yet, no drawing and
 * no schematic path, no drawing yet, drawing. Later steps lean on earlier ones, so moving one
 * changes which message wins.
 */
function AssemblySchematicContent({ projectId, data, selection, enabled }: Props) {
  const { baseUrl } = useCore()
  const { sourceId } = selection
  const boardRef = memberBoard(data, selection)
  const { directory, selection: board } = boardRef
  const row = data.sources.find(({ source }) => source.id === sourceId)
  // Gates both queries below. With any other state they are disabled, and the first return asks
  // the user to select the board again.
  const isOwned = assemblySelectionState(data, selection) === 'owned'

  // JSON keeps the parts apart whatever characters they hold: "a/b" with "c" and "a" with "b/c"
  // would be equal if joined by a slash, but differ here.
  const key = JSON.stringify([baseUrl, projectId, sourceId])
  const chosen = useChosenSheet(key)
  const select = (path: string | null) => useUiStore.getState().setSchematicPage(key, path)
  const saved = useAssemblySchematicPreview(projectId, board, { selectedPath: chosen, enabled: enabled && isOwned })
  const live = useLivePreview('schematic', boardRef, { enabled: enabled && isOwned, foreground: true })
  // Before the first result there is no data, so everything here is undefined and `sheets` falls
  // back to an empty list.
  const { sheet, sheets = [], state, sourceRevision } = saved.data ?? {}
  useSheetFollowing(key, sheet, live.isEarlier ? undefined : live.data?.sheets)

  // Undefined while nothing is read or the sheet has no native instance. The assistant surface is
  // then null, since its details must name an exact sheet.
  const nativeSheet = sheet?.nativeSheet
  useAssistantSurface(
    enabled && nativeSheet
      ? {
          projectId,
          priority: 8,
          label: `Schematic · ${row?.source.name ?? 'Board'} · ${nativeSheet.hierarchyPath === '/' ? 'Root circuit' : nativeSheet.hierarchyPath}`,
          details: JSON.stringify({
            board,
            sheet: nativeSheet,
            sourceRevision,
            previewState: state,
            instruction:
              'Use this exact member source and native sheet instance. Inspect the current files before editing or making electrical claims.',
          }),
        }
      : null,
  )

  // A running update blocks part selection and goes before the saved state in the texts below.
  const busy = live.updating
  // A drawing whose view box can't be parsed counts as no drawing, so it ends in the same branches
  // as a missing one and never reaches the viewer.
  const svg = saved.data?.svg && parseSvgViewBox(saved.data.svg) ? saved.data.svg : null
  // Kept apart from the retry button because the two are placed separately: under the viewer when
  // there is a drawing, beside the action when there is none.
  const failure = live.error && (
    <p role="alert" className="px-(--zq-canvas-gutter) py-2 text-sm text-danger">
      {live.error.message}
    </p>
  )
  // Once the live preview has failed this is a button, otherwise a line of status. It is placed in
  // the toolbar, in the details or in the empty state.
  const render = live.error ? (
    <Button size="sm" onClick={live.retry}>
      Retry preview
    </Button>
  ) : (
    <span role="status" className="zq-status">
      {busy ? 'Updating preview automatically…' : 'Preview follows saved source'}
    </span>
  )

  if (!isOwned) {
    return (
      <EmptyState title="Schematic source changed or is unavailable">
        Select this board again before opening its saved schematic.
      </EmptyState>
    )
  }
  if (saved.isError) {
    // With a sheet chosen, a retry drops the choice instead of repeating the read for the same
    // path. Without one it simply reads again.
    return (
      <LoadError
        title="Could not verify this source’s saved schematic preview"
        onRetry={() => (chosen ? select(null) : void saved.refetch())}
      />
    )
  }
  if (!saved.data) return <Loading />
  // Both must be lacking: a drawing that was saved earlier is still shown when the board has no
  // schematic path. A board without a row in the sources counts as having no path.
  if (!svg && !row?.schematicPath) {
    return (
      <MissingNativeSource
        {...{ projectId, selection, directory }}
        kind="schematic"
        enabled={enabled && !busy}
        membership={data}
        name={row?.source.name ?? 'Selected board'}
      />
    )
  }
  // A schematic path exists from here on, so a drawing can be made. While busy the title alone
  // tells of the progress, and the action is held back.
  if (!svg) {
    return (
      <EmptyState
        icon="schematic"
        title={busy ? 'Opening schematic…' : 'Open this board’s schematic'}
        action={
          <>
            {!busy && render}
            {failure}
          </>
        }
      >
        The native KiCad files were found. Tallvine creates the drawing here without changing your circuit.
      </EmptyState>
    )
  }

  const { isCircuit } = drawingKind(svg)
  // False just for a circuit drawing whose source is unchanged with no update running; `render`
  // then moves into the details. If an update starts, `busy` brings it back to the toolbar.
  const inToolbar = !(isCircuit && state === 'source-unchanged' && !busy)
  // Sets the warning tone. A missing preview or an unknown state stays neutral, as no older
  // drawing is being passed off as current.
  const isOutdated = state === 'source-changed' || state === 'artifact-changed' || state === 'scope-unverified'
  // Parts can't be selected during an update, as the drawing may be about to change. The viewport
  // key prefers the identity of the native sheet and falls back to its path.
  return (
    <div className="flex h-full flex-col">
      <div className="min-h-0 flex-1">
        <SelectableSvgViewer
          svg={svg}
          selectionSource={{ projectId, board, enabled: enabled && !busy }}
          selectionView="schematic"
          sheetPath={sheet?.path}
          onSelectionSheet={select}
          viewKey={`${projectId}/${sourceId}/${sheet?.path}`}
          viewportKey={JSON.stringify([baseUrl, projectId, sourceId, nativeSheet?.identity ?? sheet?.path])}
          initialFit={isCircuit ? 'sheet' : 'width'}
          header={<SchematicSheetNav sheets={sheets} selected={sheet?.path} busy={busy} onSelect={select} />}
          status={
            <>
              {inToolbar && render}
              <span role="status" className="zq-status" data-tone={isOutdated ? 'warning' : undefined}>
                {schematicStatus({ enabled, busy, checking: saved.isFetching, state })}
              </span>
              <details className="relative">
                <DisclosureSummary variant="compact" icon="info" label="Preview details" />
                <div className="zq-float absolute right-0 z-1 w-72 p-3 text-sm text-muted">
                  <p>
                    Read-only native sheet · ERC, PCB parity, external symbol libraries and assembly compatibility are
                    unverified.
                  </p>
                  {!inToolbar && <div className="mt-2">{render}</div>}
                </div>
              </details>
            </>
          }
        />
      </div>
      {failure}
    </div>
  )
}

interface StatusFacts {
  enabled: boolean
  busy: boolean
  checking: boolean
  state: SchematicPreviewInspection['state'] | undefined
}

/**
 * What is going on outranks what is saved: enabled, busy and checking together give "Rendering the
 * inspected hierarchy…". The switch has no default, so under strict checks a new state without a
 * case fails to compile instead of showing nothing.
 */
function schematicStatus({ enabled, busy, checking, state }: StatusFacts): string {
  if (!enabled) return 'Checking source ownership…'
  if (busy) return 'Rendering the inspected hierarchy…'
  if (checking) return 'Checking saved sheets and preview…'
  switch (state) {
    case 'source-unchanged':
      return 'Saved source files match this preview'
    case 'source-changed':
      return 'Schematic changed since preview · showing an earlier drawing'
    case 'artifact-changed':
      return 'Preview file changed or is missing · source unverified'
    case 'scope-unverified':
      return 'Preview ownership is unverified · render this source again'
    case 'missing-preview':
    case undefined:
      return 'No saved schematic preview for this source'
  }
}
