import { plainFileName } from '@orvenix/common/project-paths'
import { record } from '@orvenix/common/record'
import { boardArguments, type BoardRef } from '../../../data/connection/board-ref.ts'
import { isRefusal, refusalText, type ToolRunState } from '../../../data/inspections/tool-reply.ts'
import type { FileExport } from './export-kinds.ts'

interface PackageRequest {
  /** Of the PCB that the user was looking at: no step works on another. */
  sourceSha256: string
  filename: string
  board: BoardRef
  run: (tool: FileExport, args: object) => Promise<ToolRunState>
  /** Whether the project is still open. */
  isCurrent: () => boolean
  onPhase: (label: string) => void
}

export interface GerberPackage {
  filename: string
  /** The names of the ZIP's entries. */
  files: string[]
  /** What the board lacks to be made from them. */
  notes: string[]
}

const isLayer = (path: string) => /\.(gbr|g[a-z0-9]+)$/i.test(path) && !path.endsWith('.gbrjob')
const isDrillFile = (path: string) => /\.(drl|xln)$/i.test(path)

/**
 * Makes layers, drill files and their ZIP, and only calls it a package when the ZIP holds exactly what was made. What earlier
 * steps have saved stays when a later one fails.
 */
export async function exportGerberPackage(request: PackageRequest): Promise<GerberPackage> {
  const { sourceSha256, filename, board, run, isCurrent, onPhase } = request
  const common = { ...boardArguments(board), expectedSourceSha256: sourceSha256 }

  const notes: string[] = []
  async function step(tool: FileExport, label: string, more: object = {}): Promise<string[]> {
    if (!isCurrent()) throw new Error('Project changed. Reopen this export to review its results.')
    onPhase(label)
    const { status, result, error } = await run(tool, { ...common, ...more })
    if (status !== 'done' || isRefusal(result)) {
      const unfinished = `${label.replace(/…$/, '')} did not finish. Existing files are retained; review before downloading.`
      throw new Error(error || [refusalText(result), unfinished].join(' ').trim())
    }
    notes.push(...exportNotes(result))
    return resultFiles(result)
  }

  const layers = await step('export_gerbers', 'Exporting Gerber layers…')
  if (!layers.some(isLayer)) throw new Error('The exporter did not report any Gerber layers. No package was created.')
  const drills = await step('export_drill', 'Exporting drill files…')
  if (!drills.some(isDrillFile)) {
    throw new Error('The exporter did not report a drill file. The Gerber layers were kept; no package was created.')
  }
  const gerberFiles = [...new Set([...layers, ...drills].map(nameInFolder))]
  const files = await step('export_zip', 'Packaging manufacturing files…', { filename, gerberFiles })
  if (files.length !== gerberFiles.length || !gerberFiles.every((name) => files.includes(`gerbers/${name}`))) {
    throw new Error(
      'The ZIP contents do not match this export’s Gerber and drill files. Review the saved files before downloading.',
    )
  }
  return { filename, files, notes }
}

function nameInFolder(path: string): string {
  const name = /(?:^|\/)exports\/gerbers\/([^/]+)$/.exec(path.replaceAll('\\', '/'))?.[1]
  if (name === undefined || name === '.' || name === '..') {
    throw new Error('The exporter returned a file outside this board’s manufacturing folder. No package was created.')
  }
  return name
}

/** The paths that a tool says it has written. */
export const resultFiles = (result: unknown): string[] => texts(record(record(result)?.['json'])?.['files'])

/** What a tool says may go wrong with its files. */
export function exportNotes(result: unknown): string[] {
  const warnings = record(record(result)?.['json'])?.['warnings']
  const messages = Array.isArray(warnings) ? warnings.map((warning) => record(warning)?.['message']) : []
  return texts(messages).filter((message) => message.trim() !== '')
}

export const texts = (values: unknown): string[] =>
  Array.isArray(values) ? values.filter((value): value is string => typeof value === 'string') : []

export const gerberPackageFilename = (board: string): string => `${plainFileName(board)}-gerbers.zip`
