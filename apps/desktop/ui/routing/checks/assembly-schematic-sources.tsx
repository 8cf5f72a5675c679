import { messageOf } from '@orvenix/common/message-of'
import type { AssemblySchematicInspection, BoardSourceSelection, ProjectBoardSources } from '@orvenix/model/assembly'
import { useState } from 'react'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { captureAssemblySourceSelection } from '../../../data/inspections/assembly.ts'
import { captureAssemblySchematicInspection } from '../../../data/inspections/schematic-inspection.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Status } from '../../kit/feedback/status.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { SchematicAvailability } from './check-report-status.tsx'

interface Props {
  projectId: string
  board: BoardSourceSelection
  data: ProjectBoardSources
  disabled: boolean
  onNavigate: (() => void) | undefined
}

/** Whether a member board has a schematic, and whether all of its files are there. Mount it afresh for each board. */
export function AssemblySchematicSources({ projectId, board, data, disabled, onNavigate }: Props) {
  const { run, state } = useRunTool()
  const [found, setFound] = useState<{ inspection: AssemblySchematicInspection; observedAt: string } | null>(null)
  const [mismatch, setMismatch] = useState<string | null>(null)

  const row = data.sources.find(({ source }) => source.id === board.sourceId)
  const path = row?.schematicPath
  const busy = state.status === 'running'
  const isCurrent = () =>
    !disabled &&
    !busy &&
    board.manifestSha256 === data.manifestSha256 &&
    row?.status === 'available' &&
    isActiveProject(projectId)

  const open = () => {
    const { assemblyBoardByProject, setAssemblyBoard, setBoardTab } = useUiStore.getState()
    const selection =
      isCurrent() && captureAssemblySourceSelection(data, board.sourceId, assemblyBoardByProject[projectId])
    if (!selection) return
    setAssemblyBoard(selection)
    onNavigate?.()
    setBoardTab('schematic')
  }
  const inspect = async () => {
    if (!isCurrent() || !path) return
    const { observedAt } = data
    setMismatch(null)
    const outcome = await run('schematic_inspect', { projectId, board: { ...board }, detail: 'summary' })
    if (outcome.status !== 'done' || toolFailure(outcome) !== null) return
    try {
      setFound({ inspection: captureAssemblySchematicInspection(outcome.result, projectId, board), observedAt })
    } catch (failure) {
      setMismatch(messageOf(failure))
    }
  }

  const error = mismatch ?? toolFailure(state)
  return (
    <SchematicAvailability available={path !== undefined} disabled={disabled || busy} onOpen={open}>
      {path !== undefined && (
        <details className="mt-2">
          <DisclosureSummary icon="folder" label="Schematic files" variant="compact" />
          <div className="flex flex-col items-start gap-2 py-2 text-sm">
            <p className="zq-ref">{path}</p>
            <p className="text-muted">
              Check referenced files to find missing sheets and count the saved components. This does not run electrical
              checks.
            </p>
            <Button variant="ghost" size="sm" disabled={disabled || busy} onClick={() => void inspect()}>
              {busy ? 'Checking files…' : found ? 'Check files again' : 'Check referenced files'}
            </Button>
            {found && <FoundFiles {...found.inspection} hasChanged={found.observedAt !== data.observedAt} />}
            {error && (
              <p role="alert" className="text-danger">
                {error}
              </p>
            )}
          </div>
        </details>
      )}
    </SchematicAvailability>
  )
}

function FoundFiles({ hierarchy, hasChanged }: AssemblySchematicInspection & { hasChanged: boolean }) {
  const { complete, counts, sheets, issues, pagination } = hierarchy
  const heading = hasChanged
    ? 'Files may have changed · check again'
    : complete
      ? 'All referenced sheets found'
      : 'Some schematic files need attention'
  return (
    <>
      <Status state={hasChanged || !complete ? 'outdated' : 'saved'}>{heading}</Status>
      <p>
        {complete
          ? `${counts.components} components · ${counts.nets} nets · ${counts.sheets} saved ${counts.sheets === 1 ? 'sheet' : 'sheets'}.`
          : 'Review the file issues below before relying on component or connection totals.'}
      </p>
      <ul>
        {sheets.map(({ nativePath, hierarchyPath }) => (
          <li key={hierarchyPath} className="wrap-anywhere">
            <span className="zq-ref">{nativePath}</span>
            {hierarchyPath !== '/' && ` · ${hierarchyPath}`}
          </li>
        ))}
        {issues.map(({ kind, path, detail }, index) => (
          <li key={index} className="wrap-anywhere">
            <span className="zq-ref">{path}</span> ·{' '}
            {kind === 'missing' ? 'Missing sheet. Import or restore it, then check files again.' : detail}
          </li>
        ))}
      </ul>
      {pagination.truncated && (
        <p>
          Showing {pagination.returned} of {pagination.total} sheet records. Ask Tallvine to inspect the remaining
          files.
        </p>
      )}
    </>
  )
}
