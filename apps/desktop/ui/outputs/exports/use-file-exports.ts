/*
 * Holds the state of the export form and runs the exports of one board. A request goes through
 * `exportFiles`, which either runs a single tool or hands over to `makePackage` for the Gerber
 * sequence of several steps. `last` remembers the export and the board it was made from, while
 * `state` of the tool runner holds the result of the running or latest tool. A finished export
 * reads the project again, so that new files appear in its list.
 */
import { messageOf } from '@orvenix/common/message-of'
import { BOM_PATH, GERBER_FOLDER, POSITIONS_PATH } from '@orvenix/model/outputs'
import { PCB_PATH } from '@orvenix/model/project-files'
import { useState } from 'react'
import { boardPath } from '../../../data/connection/board-ref.ts'
import { certain } from '../../../data/accessors/certain.ts'
import { useProject, useProjectReader } from '../../../data/accessors/projects.ts'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { sha256Blob } from '../../../data/inspections/digests.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { isActiveProject, type OutputSource, useOutputSource, useProjectExitGuard } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { canMakePackage, type FileExport, fileExportChoices } from './export-kinds.ts'
import { sourceNote } from './export-notes.ts'
import { exportGerberPackage, gerberPackageFilename } from './gerber-package.ts'
import { DEFAULT_LASER_STENCIL_FORM, laserStencilToolArgs } from './laser-stencil.ts'
import { laserStencilArguments, stencilArguments } from './run-arguments.ts'

/** How the last export goes or went. */
export interface LastExport {
  kind: FileExport
  /** The board that it was made from. */
  scope: string
  /** Which step of a package runs. */
  phase?: string
  /**
   * Failure of the package sequence as a whole; the failure of a single tool run is returned as
   * `error` instead.
   */
  packageError?: string
  package?: { path: string; files: string[]; notes: string[] }
}

/** Another board, or the same after the boards of the project have changed. */
const scopeOf = ({ board: { directory, selection } }: OutputSource) =>
  `${directory}:${selection?.sourceId ?? 'root'}:${selection?.manifestSha256 ?? ''}`

/** Chooses and makes the manufacturing files of a board. */
export function useFileExports(projectId: string) {
  const project = useProject(projectId)
  const reader = useProjectReader()
  const source = useOutputSource(projectId)
  const { run, state, manifest } = useRunTool()
  const thickness = useUiStore((ui) => ui.stencilThicknessByProject[projectId])
  // What was asked for, which may not be on offer; `kind` below is what counts.
  const [requested, request] = useState<FileExport>('export_gerbers')
  const [laserForm, setLaserForm] = useState(DEFAULT_LASER_STENCIL_FORM)
  const [last, setLast] = useState<LastExport | null>(null)

  const { assembly, row, board } = source
  const inBoard = (path: string) => boardPath(board, path)
  const paths = (project.data?.files ?? []).map(({ path }) => path)
  // In an assembly the file alone is not enough: its source must be available too.
  const hasPcb = paths.includes(inBoard(PCB_PATH)) && (!assembly || row?.status === 'available')
  // One saved file is enough: anything under the Gerber folder, the positions or the parts list.
  const hasFabricationFiles = paths.some(
    (path) =>
      path.startsWith(inBoard(GERBER_FOLDER)) || [POSITIONS_PATH, BOM_PATH].some((saved) => path === inBoard(saved)),
  )
  const scopeReady = certain(source.sources) !== undefined
  // Gerbers stand first and are filtered from the rest, so they appear once, even before the
  // manifest is known. The parts list is no choice of its own and is reported by `hasPartsList`.
  const choices: FileExport[] = [
    'export_gerbers',
    ...fileExportChoices(manifest).filter((kind) => kind !== 'export_gerbers' && kind !== 'export_bom'),
  ]
  // Falls back without forgetting the request, which counts again once the manifest offers it.
  const kind = choices.includes(requested) ? requested : 'export_gerbers'
  const packageToolsReady = kind !== 'export_gerbers' || canMakePackage(manifest)
  // The phase bridges the gaps between the tool runs of a package. It is read from the unfiltered
  // `last`, so a package of another board also keeps this busy.
  const busy = state.status === 'running' || last?.phase !== undefined
  // A zip needs fabrication files that are already saved; the other kinds are made from the PCB.
  const canExport =
    scopeReady && source.ready && packageToolsReady && (kind === 'export_zip' ? hasFabricationFiles : hasPcb)
  useProjectExitGuard(
    projectId,
    last?.phase && 'The Gerber package sequence is running. Wait for its remaining export steps to finish.',
  )

  async function makePackage(begun: LastExport) {
    // Builds on `begun`, not on the previous state, so each call drops what the one before had
    // set. The last call, with a package or an error, thereby clears the phase and ends `busy`.
    const follow = (more: Partial<LastExport>) => setLast({ ...begun, ...more })
    follow({ phase: 'Checking package source…' })
    try {
      // Uses the hash listed with the source, or else reads the saved PCB and hashes its bytes.
      const sourceSha256 = row?.pcbSha256 ?? (await sha256Blob(await reader.readFileBlob(projectId, inBoard(PCB_PATH))))
      const { filename, ...made } = await exportGerberPackage({
        sourceSha256,
        filename: gerberPackageFilename(row?.source.name ?? project.data?.name ?? 'board'),
        board,
        run,
        // Asked anew at each call, so the sequence can notice that another project has become
        // active.
        isCurrent: () => isActiveProject(projectId),
        onPhase: (phase) => follow({ phase }),
      })
      follow({ package: { path: inBoard(`exports/${filename}`), ...made } })
      void project.refetch()
    } catch (error) {
      follow({ packageError: messageOf(error) || 'Manufacturing package did not finish.' })
    }
  }

  async function exportFiles() {
    if (!canExport || busy || !isActiveProject(projectId)) return
    const begun: LastExport = { kind, scope: scopeOf(source) }
    setLast(begun)
    if (kind === 'export_gerbers') return makePackage(begun)
    const { selection } = board
    // A board is named only together with the hash expected of its PCB. Otherwise this is null,
    // and spreading null adds no arguments.
    const member = selection && row?.pcbSha256 ? { board: selection, expectedSourceSha256: row.pcbSha256 } : null
    const args =
      kind === 'export_stencil'
        ? stencilArguments(projectId, thickness, member)
        : kind === 'export_laser_stencil'
          ? laserStencilArguments(projectId, laserStencilToolArgs(laserForm), member)
          : { projectId, ...member }
    const ended = await run(kind, args)
    // A failed run ends here without a throw and is shown through `error`.
    if (ended.status === 'done') void project.refetch()
  }

  return {
    project,
    source,
    hasPcb,
    scopeReady,
    choices,
    /** Whether the core service can write one. */
    hasPartsList: manifest?.some(({ name }) => name === 'export_bom') ?? false,
    kind,
    request,
    laserForm,
    setLaserForm,
    busy,
    canExport,
    exportFiles,
    note: sourceNote({
      kind,
      manifest,
      packageToolsReady,
      scopeReady,
      sourcesFailed: source.sources.isError,
      sourceReady: source.ready,
      assembly,
      hasFabricationFiles,
      hasPcb,
    }),
    run: state,
    error: toolFailure(state),
    /** Only of the board that is shown. */
    last: last?.scope === scopeOf(source) ? last : null,
  }
}

export type FileExports = ReturnType<typeof useFileExports>
