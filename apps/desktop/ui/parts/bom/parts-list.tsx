/*
 * Lays out the parts list of one project and connects its pieces: the snapshot of the boards'
 * parts, the editable hardware file, the remembered view and the dialogs. useBomLines combines
 * snapshot, hardware and view into the lines that header, origins, batch bar and results share.
 * Changes to hardware go through edit as functions of the file's content, and the results get null
 * instead of edit functions while the file can't be edited. A line that was added or looked up is
 * shown by clearing the filters and then handing its id to useReveal.
 */
import { counted } from '@orvenix/common/counted'
import { messageOf } from '@orvenix/common/message-of'
import { useMemo, useRef, useState } from 'react'
import type { useProjectBom } from '../../../data/accessors/project-bom.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { CatalogPicker } from '../hardware/catalog-picker.tsx'
import { newLineId, planAddOffboard, withoutLine, withQuantity } from '../hardware/parts-file.ts'
import type { Hardware } from '../hardware/use-hardware.ts'
import { BatchBar } from './batch-bar.tsx'
import { BomHeader } from './bom-header.tsx'
import { BomNotices } from './bom-notices.tsx'
import { BomOrigins } from './bom-origins.tsx'
import { BomResults } from './bom-results.tsx'
import { ExportDialog } from './export-dialog.tsx'
import { askAboutSourcing } from './sourcing.ts'
import { useBomExport } from './use-bom-export.ts'
import { useBomLines } from './use-bom-lines.ts'
import { useBomScroll } from './use-bom-scroll.ts'
import { usePartsView } from './use-parts-view.ts'
import { useReveal } from './use-reveal.ts'

interface Props {
  projectId: string
  bom: ReturnType<typeof useProjectBom>
  hardware: Hardware
}

export function PartsList({ projectId, bom, hardware }: Props) {
  const { data: snapshot, isFetching, isError } = bom
  const { parts, state, edit } = hardware
  const [view, remember] = usePartsView(projectId)
  // One value for both dialogs, so they can't be open together.
  const [dialog, setDialog] = useState<'add' | 'export' | null>(null)
  const addRef = useRef<HTMLButtonElement>(null)
  const list = useBomLines(snapshot, hardware, view)
  const bomExport = useBomExport(projectId)
  const scroll = useBomScroll({ isThere: snapshot !== undefined, view, remember })
  const reveal = useReveal(projectId, scroll.center)

  const { lines, partsPerBuild, batch } = list
  const isEditable = state.status === 'ok'
  // An earlier snapshot may still be on show during a refresh or after a failed one. Export and
  // questions about sourcing are held back then, though the lines stay visible.
  const isCurrent = !isFetching && !isError

  // Describes the list to the assistant as text. Before a first snapshot the fields read from it
  // are undefined, and JSON.stringify leaves those out.
  useAssistantSurface({
    projectId,
    label: 'Parts / Design BOM',
    priority: 10,
    details: JSON.stringify({
      revision: snapshot?.revision,
      sourceCoverage: snapshot?.coverage,
      completeSourceCoverage: snapshot?.complete,
      lines: lines.length,
      buildQuantity: batch,
      partsPerBuild,
      electricalParity: 'not established by BOM',
      error: bom.error ? messageOf(bom.error) : undefined,
    }),
  })

  // Taken from the render before the removal: with one line left, removing it leaves no row that
  // could take the focus.
  const isLastLine = lines.length === 1
  // Memoised so that the results get the same object until a dependency changes.
  const edits = useMemo(() => {
    if (!isEditable) return null
    const remove = async (lineId: string) => {
      const isSaved = await edit((now) => withoutLine(now, lineId))
      // The focus goes to the add button a frame later, when the emptied list has had a chance to
      // render. The project is checked inside the callback because the user may have moved on
      // while the file was being saved.
      if (isSaved && isLastLine) requestAnimationFrame(() => isActiveProject(projectId) && addRef.current?.focus())
    }
    return {
      setQuantity: (lineId: string, quantity: number) => void edit((now) => withQuantity(now, lineId, quantity)),
      remove: (lineId: string) => void remove(lineId),
    }
  }, [isEditable, edit, isLastLine, projectId])

  // The search and the kinds are cleared first, since a filter could hide the very line to be
  // shown. While the add dialog is open the results get no line to reveal, so scrolling waits
  // until it closes.
  const show = (lineId: string) => {
    remember({ query: '', kinds: [] })
    reveal.show(lineId)
  }
  // Resolves to true only if the saved file holds the part and the project is still active.
  const addCatalog = async (catalogId: string): Promise<boolean> => {
    const id = newLineId() // the same one however often the file has to be read anew
    // A trial run on the parts at hand: if no plan comes of it, nothing is written.
    if (!isEditable || hardware.isSaving || !planAddOffboard(parts, catalogId, 1, () => id)) return false
    // Planned again on the content that edit passes in, which may differ from the parts above. If
    // that yields no plan, the content is returned unchanged.
    const saved = await edit((now) => planAddOffboard(now, catalogId, 1, () => id) ?? now)
    // Looked up by catalogId rather than by the new id, so a line that was already in the file for
    // the same part is found and shown as well.
    const line = saved?.parts.find((part) => part.catalogId === catalogId)
    if (!line || !isActiveProject(projectId)) return false
    show(line.id)
    return true
  }
  // The dialog has to be closed here, because the results ignore the line to reveal as long as it
  // is open.
  const revealCatalogPart = (catalogId: string) => {
    const line = parts.parts.find((part) => part.catalogId === catalogId)
    if (!line) return
    setDialog(null)
    show(line.id)
  }

  const count = `${counted(lines.length, 'BOM line')} · ${partsPerBuild.toLocaleString()} parts per build`
  return (
    <div
      ref={scroll.refs.pageRef}
      data-testid="project-bom"
      className="zq-page relative h-full min-h-0 flex-1 scroll-pt-30 pt-0" // lines aren't scrolled under the bar
      onScroll={scroll.onPageScroll}
    >
      <BomHeader
        summary={isError ? (snapshot ? `Last read: ${count}` : 'Parts unavailable') : count}
        hardwareParts={list.hardwareParts}
        isComplete={snapshot?.complete === true && isEditable && !isError}
        isReading={isFetching}
        isExporting={bomExport.isDownloading}
        canExport={isCurrent && !bomExport.isDownloading && lines.length > 0}
        onAdd={() => setDialog('add')}
        onRefresh={() => void bom.refetch()}
        onExport={() => setDialog('export')}
        addRef={addRef}
      />
      <div className="mt-2 flex flex-wrap items-center gap-3">
        {snapshot && (
          <BomOrigins
            snapshot={snapshot}
            lines={lines}
            open={view.sourcesOpen}
            onOpenChange={(sourcesOpen) => remember({ sourcesOpen })}
            hardwareState={state.status}
            refreshFailed={isError}
          />
        )}
        {lines.length > 0 && (
          <BatchBar
            quantity={view.buildQuantity}
            onQuantity={(buildQuantity) => remember({ buildQuantity })}
            batch={batch}
            partsPerBuild={partsPerBuild}
            canAsk={isCurrent && batch !== null}
            onAsk={() => snapshot && batch !== null && askAboutSourcing(snapshot, lines, batch)}
          />
        )}
      </div>
      <BomNotices bom={bom} hardware={hardware} exportFailure={bomExport.runFailure} />
      <BomResults
        bom={list}
        hasFailed={isError}
        view={view}
        remember={remember}
        scroll={scroll}
        edits={edits}
        toReveal={dialog === 'add' ? null : reveal.waiting}
        onReveal={reveal.onFound}
        highlighted={reveal.highlighted}
      />

      <CatalogPicker
        open={dialog === 'add'}
        onClose={() => setDialog(null)}
        inUse={new Set(parts.parts.flatMap(({ catalogId }) => catalogId ?? []))}
        canAdd={isEditable && !hardware.isSaving}
        onAdd={addCatalog}
        onShow={revealCatalogPart}
      />
      <ExportDialog
        open={dialog === 'export'}
        onClose={() => setDialog(null)}
        snapshot={snapshot}
        isCurrent={isCurrent}
        bomExport={bomExport}
      />
    </div>
  )
}
