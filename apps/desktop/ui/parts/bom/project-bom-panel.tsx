import type { ProjectBomSnapshot } from '@orvenix/model/core-answers'
import { messageOf } from '@orvenix/common/message-of'
import { useMemo, useRef, useState } from 'react'
import { useProjectBom } from '../../../data/accessors/project-bom.ts'
import { Button } from '../../kit/button.tsx'
import { EmptyState } from '../../kit/empty-state.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { BatchBar } from './batch-bar.tsx'
import { BomColumns, BomHead } from './bom-head.tsx'
import { BomHeader } from './bom-header.tsx'
import { filterLines, isHardware, listedLines, readBatch, totalOf, withHardware } from './bom-lines.ts'
import { BomNotices } from './bom-notices.tsx'
import { BomOrigins } from './bom-origins.tsx'
import { BomTable } from './bom-table.tsx'
import { CatalogPicker } from './catalog-picker.tsx'
import { ExportDialog } from './export-dialog.tsx'
import { newLineId, planAddOffboard, withoutLine, withQuantity } from './parts-file.ts'
import { PartsToolbar } from './parts-toolbar.tsx'
import { useBomExport } from './use-bom-export.ts'
import { useBomScroll } from './use-bom-scroll.ts'
import { type Hardware, useHardware } from './use-hardware.ts'
import { usePartsView } from './use-parts-view.ts'
import { useReveal } from './use-reveal.ts'

/** The parts of one complete build of the open project: what is mounted on its boards, and its hardware. */
export function ProjectBomPanel() {
  const projectId = useUiStore((ui) => ui.activeProjectId)
  return projectId ? <ProjectBom projectId={projectId} /> : <EmptyState title="No project selected" />
}

function ProjectBom({ projectId }: { projectId: string }) {
  const bom = useProjectBom(projectId)
  const hardware = useHardware(projectId)
  if (!bom.isPending && hardware.state.status !== 'loading') {
    return <PartsList projectId={projectId} bom={bom} hardware={hardware} />
  }
  return (
    <div role="status" className="zq-late flex-1">
      <EmptyState icon={<Spinner />} title="Reading parts for this build…">
        Loading saved design sources and project hardware. You can keep working and follow design tasks in Project
        activity.
      </EmptyState>
    </div>
  )
}

interface Props {
  projectId: string
  bom: ReturnType<typeof useProjectBom>
  hardware: Hardware
}

const NO_LINES: ProjectBomSnapshot['lines'] = []

function PartsList({ projectId, bom, hardware }: Props) {
  const { data: snapshot, isFetching, isError } = bom
  const [view, remember] = usePartsView(projectId)
  const { query, kinds } = view
  const [dialog, setDialog] = useState<'add' | 'export' | null>(null)
  const addRef = useRef<HTMLButtonElement>(null)
  const filterRef = useRef<HTMLDivElement>(null)
  const bomExport = useBomExport(projectId)
  const scroll = useBomScroll({ isThere: snapshot !== undefined, view, remember })
  const reveal = useReveal(projectId, scroll.center)

  const { parts, state, edit } = hardware
  const isEditable = state.status === 'ok'
  const saved = snapshot?.lines ?? NO_LINES
  const lines = useMemo(() => (isEditable ? withHardware(saved, parts) : saved), [saved, parts, isEditable])
  const listed = useMemo(() => listedLines(lines), [lines])
  const shown = useMemo(() => filterLines(listed, query, kinds), [listed, query, kinds])
  const current = useMemo(() => snapshot && { ...snapshot, lines: [...lines] }, [snapshot, lines])
  const batch = readBatch(view.buildQuantity)
  const partsPerBuild = totalOf(lines)
  const isFiltered = query !== '' || kinds.length > 0
  const isCurrent = !isFetching && !isError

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

  const filter = (change: { query?: string; kinds?: string[] }) => {
    remember(change)
    scroll.showResults()
  }
  const clearFilters = () => {
    filter({ query: '', kinds: [] })
    filterRef.current?.querySelector('input')?.focus()
  }

  const hasOneLine = lines.length === 1
  const edits = useMemo(
    () =>
      isEditable
        ? {
            setQuantity: (lineId: string, quantity: number) => void edit((now) => withQuantity(now, lineId, quantity)),
            remove: async (lineId: string) => {
              const isSaved = await edit((now) => withoutLine(now, lineId))
              if (!isSaved || !hasOneLine) return
              requestAnimationFrame(() => isActiveProject(projectId) && addRef.current?.focus())
            },
          }
        : null,
    [isEditable, edit, hasOneLine, projectId],
  )

  const showLine = (lineId: string) => {
    remember({ query: '', kinds: [] })
    reveal.show(lineId)
  }
  const addCatalog = async (catalogId: string): Promise<boolean> => {
    const id = newLineId() // the same one however often the file has to be read anew
    if (!isEditable || hardware.isSaving || !planAddOffboard(parts, catalogId, 1, () => id)) return false
    const file = await edit((now) => planAddOffboard(now, catalogId, 1, () => id) ?? now)
    const line = file?.parts.find((part) => part.catalogId === catalogId)
    if (!line || !isActiveProject(projectId)) return false
    showLine(line.id)
    return true
  }
  const revealCatalogPart = (catalogId: string) => {
    const line = parts.parts.find((part) => part.catalogId === catalogId)
    if (!line) return
    setDialog(null)
    showLine(line.id)
  }

  const askAboutSourcing = () => {
    if (!snapshot || batch === null) return
    const details = {
      revision: snapshot.revision,
      coverage: snapshot.coverage,
      buildQuantity: batch,
      lines: lines.map(({ refs, name, mpn, sku, qty }) => ({
        refs,
        name,
        mpn,
        sku,
        qtyPerBuild: qty,
        required: qty * batch,
      })),
    }
    askAboutSurface(
      { projectId, label: 'Parts / Batch sourcing', details: JSON.stringify(details) },
      `Review sourcing for ${batch} complete builds. Verify current immediate assembly stock for every assembled component at its required quantity, with its exact part identifier and Basic/Extended status. Flag missing information, ask for approval before choosing any replacement, and do not change the design while sourcing is unresolved.`,
    )
  }

  const count = `${lines.length} ${lines.length === 1 ? 'BOM line' : 'BOM lines'} · ${partsPerBuild.toLocaleString()} parts per build`
  const { pageRef, startRef, barRef, headRef, linesRef } = scroll.refs
  return (
    <div
      ref={pageRef}
      data-testid="project-bom"
      className="zq-page relative min-h-0 flex-1 pt-0"
      onScroll={scroll.onPageScroll}
    >
      <div className="pt-2">
        <BomHeader
          summary={isError && !snapshot ? 'Parts unavailable' : isError ? `Last read: ${count}` : count}
          hardwareParts={totalOf(lines.filter(isHardware))}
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
          {current && (
            <BomOrigins
              snapshot={current}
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
              onAsk={askAboutSourcing}
            />
          )}
        </div>
        <BomNotices bom={bom} hardware={hardware} exportFailure={bomExport.runFailure} />
      </div>

      <div ref={startRef} />
      {lines.length > 0 && (
        <div ref={barRef} data-testid="bom-filter" className="sticky top-0 z-1 bg-bg pt-2">
          <div ref={filterRef}>
            <PartsToolbar
              label="Search BOM"
              query={query}
              onQuery={(text) => filter({ query: text })}
              kinds={kinds}
              onKinds={(chosen) => filter({ kinds: chosen })}
              hasPcb
              open={view.filtersOpen}
              onOpenChange={(filtersOpen) => remember({ filtersOpen })}
            >
              <span role="status" className="text-sm text-muted">
                {shown.length} of {lines.length} lines
              </span>
              {isFiltered && (
                <Button variant="ghost" size="sm" onClick={clearFilters}>
                  Clear filters
                </Button>
              )}
            </PartsToolbar>
          </div>
          {shown.length > 0 && (
            <div
              ref={headRef}
              aria-hidden
              className="zq-card mt-2 overflow-x-auto rounded-b-none border-b-0 [scrollbar-width:none]"
              onScroll={scroll.onTableScroll}
            >
              <table className="zq-table min-w-220 table-fixed">
                <BomColumns />
                <BomHead batch={batch} />
              </table>
            </div>
          )}
        </div>
      )}
      <div
        ref={linesRef}
        role="region"
        aria-label="Project BOM lines"
        tabIndex={0}
        className="zq-card overflow-x-auto rounded-t-none border-t-0"
        onScroll={scroll.onTableScroll}
        onKeyDown={(event) => {
          const step = { ArrowLeft: -80, ArrowRight: 80 }[event.key]
          if (!step || event.target !== event.currentTarget) return
          event.preventDefault()
          event.currentTarget.scrollBy({ left: step })
        }}
      >
        {shown.length > 0 ? (
          <BomTable
            lines={shown}
            batch={batch}
            edits={edits}
            toReveal={dialog === 'add' ? null : reveal.waiting}
            onReveal={reveal.onFound}
            highlighted={reveal.highlighted}
          />
        ) : (
          <div className="flex flex-col items-center gap-3 p-8 text-muted">
            <p>{emptyText(isError, lines.length > 0)}</p>
            {isFiltered && <Button onClick={clearFilters}>Show all parts</Button>}
          </div>
        )}
      </div>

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

function emptyText(hasFailed: boolean, hasLines: boolean): string {
  if (hasFailed) return 'Parts could not be loaded. Use Retry above to read the design and hardware files again.'
  if (!hasLines) return 'No included parts are listed yet. Review Parts sources or choose Add hardware.'
  return 'No parts match your search or filters.'
}
