import { PCB_PATH, PCB_SVG_PATH, SCHEMATIC_PATH, SCHEMATIC_SVG_PATH } from '@orvenix/model/project-files'
import { useState } from 'react'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { useBoardSources, useProject, useProjectText } from '../../../data/accessors/projects.ts'
import { useRootSchematicPreview } from '../../../data/inspections/inspections.ts'
import { pcbSvgHasNativeCoordinates } from '../../../data/inspections/pcb-inspection.ts'
import { useShownPreview } from '../../state/kept-output.ts'
import type { NativeKind } from './missing-source.ts'
import { tabState } from './tab-state.ts'

const FILES = {
  pcb: { source: PCB_PATH, drawing: PCB_SVG_PATH },
  schematic: { source: SCHEMATIC_PATH, drawing: SCHEMATIC_SVG_PATH },
}

export type ShownDrawing = ReturnType<typeof useDrawing>

/** The saved drawing of the project's one board, and how it stands to the board. `page` is the sheet that is wanted. */
export function useDrawing(projectId: string | null, kind: NativeKind, isActive: boolean, page: string | null) {
  const project = useProject(projectId)
  const boards = useBoardSources(projectId)
  const scopeReady = boards.data?.mode === 'single' && !boards.isError
  const saved = useProjectText(projectId, FILES[kind].drawing)
  const isSchematic = kind === 'schematic'
  const schematic = useRootSchematicPreview(projectId, { selectedPath: page, enabled: isSchematic && scopeReady })
  const shown = useLatest(projectId, isSchematic ? schematic.data : undefined)
  const live = useShownPreview(kind, rootBoard(projectId ?? ''), { enabled: scopeReady, foreground: isActive })

  const svg = shown?.svg || saved.data || null
  const { source, drawing: path } = FILES[kind]
  return {
    project,
    boards,
    saved,
    schematic,
    live,
    svg,
    path,
    source,
    /** The project is known to have one board, and this is it. */
    scopeReady,
    /** A newer drawing is on its way. */
    isUpdating: live.updating || saved.isFetching,
    error: live.error,
    hasSource: project.data?.files.some(({ path }) => path === source) === true,
    /** The drawing's units are the board's millimetres. */
    nativeCoordinates: kind === 'pcb' && svg !== null && pcbSvgHasNativeCoordinates(svg),
    /** The sheets of the schematic, and the one that is shown. It stays until another has been read. */
    sheets: shown?.sheets ?? [],
    sheet: shown?.sheet ?? null,
    /** How the shown sheet stood to the saved ones when that was looked at last. */
    sheetState: schematic.isError ? undefined : shown?.state,
    sourceRevision: shown?.sourceRevision ?? null,
    state: tabState({
      projectId,
      project,
      boards,
      saved,
      sheet: isSchematic ? { data: shown, isError: schematic.isError } : null,
      scopeReady,
      drawing: svg,
      source,
    }),
  }
}

/** The value, or the one before it while there is none. It belongs to one project. */
function useLatest<T>(projectId: string | null, value: T | undefined): T | undefined {
  const [latest, setLatest] = useState({ projectId, value })
  if (latest.projectId === projectId && (value === undefined || value === latest.value)) return latest.value
  setLatest({ projectId, value })
  return value
}
