/*
 * Shows one member board's schematic from two sources: a live preview that has the drawings made,
 * and the saved preview that supplies the SVG, the sheet list and the source state. The chosen
 * sheet lives in the UI store under a key for this board. Picking a sheet writes there, which
 * changes the path the saved preview is asked for and so the drawing on show.
 */
import type { BoardSourceSelection } from '@orvenix/model/assembly'
import type { ReactNode } from 'react'
import { useCore } from '../../../data/connection/provider.tsx'
import { useAssemblySchematicPreview } from '../../../data/inspections/inspections.ts'
import { useLivePreview } from '../../../data/previews/live-preview.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { PreviewError } from '../embed/preview-error.tsx'
import { SchematicSheetNav } from '../embed/schematic-sheet-nav.tsx'
import { SelectableSvgViewer } from '../embed/selectable-svg-viewer.tsx'
import { useChosenSheet, useSheetFollowing } from '../schematic/sheet-choice.ts'
import { SchematicPreviewStatus } from './schematic-preview-status.tsx'
import { Loading } from './loading.tsx'

interface Props {
  projectId: string
  /** The board's folder in the project. */
  directory: string
  board: BoardSourceSelection
  /** Off while it isn't certain which board is meant. */
  enabled: boolean
  /** Stands above the drawing. */
  tools: ReactNode
}

/** The schematic of one of several boards, sheet by sheet. */
export function MemberSchematic({ projectId, directory, board, enabled, tools }: Props) {
  const { baseUrl } = useCore()
  // Another manifest hash gives another key, so a sheet chosen under the earlier one isn't carried
  // over.
  const key = JSON.stringify([baseUrl, projectId, board.sourceId, board.manifestSha256])
  const chosen = useChosenSheet(key)
  const live = useLivePreview('schematic', { projectId, directory, board, enabled, foreground: true })
  const saved = useAssemblySchematicPreview(projectId, board, { selectedPath: chosen })
  // Without data the sheet list is empty rather than undefined, and the missing `svg` leads to the
  // error or loading view below.
  const { svg, sheet, sheets = [], state } = saved.data ?? {}
  // Sheets of an earlier drawing are held back: measured against an outdated list, a valid choice
  // could be dropped. With undefined, the choice stays untouched.
  useSheetFollowing(key, sheet, live.isEarlier ? undefined : live.data?.sheets)
  const select = (path: string) => useUiStore.getState().setSchematicPage(key, path)

  const error = live.error ?? saved.error
  // Follows the same precedence as `error`, so the retry always concerns the failure on show.
  const retry = () => (live.error ? live.retry() : void saved.refetch())
  // An existing drawing outranks an error, which then only shows in the strip. `viewportKey`
  // prefers the sheet's identity to its path, so it stays the same when a sheet is merely renamed.
  return (
    <div className="flex h-full flex-col">
      <div className="flex flex-none flex-wrap items-center gap-2 px-(--zq-canvas-gutter) pb-2">
        {tools}
        <SchematicSheetNav sheets={sheets} selected={sheet?.path} busy={live.updating} onSelect={select} />
        <div className="ml-auto">
          <SchematicPreviewStatus
            scopeReady={enabled}
            hasSource
            busy={live.updating || saved.isFetching}
            updated={!error}
            sourceState={saved.isError ? undefined : state}
            error={svg && error ? error.message : null}
            onUpdate={retry}
          />
        </div>
      </div>
      <div className="min-h-0 flex-1">
        {svg ? (
          <SelectableSvgViewer
            svg={svg}
            selectionSource={{ projectId, board }}
            selectionView="schematic"
            sheetPath={sheet?.path}
            onSelectionSheet={select}
            viewKey={`${key}:${sheet?.path}`}
            viewportKey={JSON.stringify([key, sheet?.nativeSheet?.identity ?? sheet?.path])}
          />
        ) : error ? (
          <PreviewError error={error} retry={retry} />
        ) : (
          <Loading />
        )}
      </div>
    </div>
  )
}
