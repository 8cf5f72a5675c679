import type { FileExport } from './export-kinds.ts'

interface Circumstances {
  kind: FileExport
  /** What the core service can do; absent until it has said so. */
  manifest: unknown
  packageToolsReady: boolean
  /** Whether the project's boards are known. */
  scopeReady: boolean
  sourcesFailed: boolean
  /** Whether one of them can be exported. */
  sourceReady: boolean
  assembly: boolean
  hasFabricationFiles: boolean
  hasPcb: boolean
}

/** What an export is made from, or why there can't be one. */
export function sourceNote(now: Circumstances): string {
  if (!now.manifest) return 'Checking available export tools…'
  if (!now.packageToolsReady) {
    return 'This core must provide Gerber, drill and ZIP exporters to create a package. Individual exports remain in Project files.'
  }
  if (!now.scopeReady) {
    return now.sourcesFailed ? 'Board sources could not be checked. Retry before exporting.' : 'Checking board sources…'
  }
  if (now.assembly && !now.sourceReady) {
    return 'Choose an available board source before exporting. Changed source definitions must be selected again.'
  }
  if (now.kind === 'export_zip') {
    return now.hasFabricationFiles
      ? 'Packages this board’s existing Gerbers, drills, placements and BOM when present. Missing files are reported; nothing is regenerated.'
      : 'Export Gerbers, drill files or placements before creating a ZIP.'
  }
  if (!now.hasPcb) return 'Add this board’s saved KiCad PCB before creating manufacturing files.'
  if (now.kind === 'export_dxf') return 'F.Cu, B.Cu and Edge.Cuts in millimetres. Bottom layers use a top view.'
  return 'Uses the selected board’s saved PCB. Review checks, routing and clearances before fabrication.'
}
