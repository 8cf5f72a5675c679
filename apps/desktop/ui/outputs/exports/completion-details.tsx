import { record } from '@orvenix/common/record'
import type { FileExport } from './export-kinds.ts'
import { resultFiles } from './gerber-package.ts'

/** What a finished export has told beyond that it is done. */
export function ExportCompletionDetails({ kind, result }: { kind: FileExport; result: unknown }) {
  const answer = record(record(result)?.['json'])
  if (!answer) return null
  if (kind === 'export_zip') {
    const missing = texts(answer['missing'])
    const lacks = missing.length > 0 ? ` · Not included: ${missing.join(', ')}` : ''
    return <p>{`${resultFiles(result).length} saved files packaged${lacks}`}</p>
  }
  if (kind !== 'export_stencil' && kind !== 'export_laser_stencil') return null
  const { apertureCount: count, warnings } = answer
  const notes = (Array.isArray(warnings) ? warnings : []).flatMap((warning) => {
    return texts([record(warning)?.['message']]).filter((message) => message.trim() !== '')
  })
  return (
    <>
      {typeof count === 'number' && Number.isFinite(count) && count >= 0 && (
        <p>{`${count} paste ${count === 1 ? 'opening' : 'openings'} exported. Review the saved stencil preview before use.`}</p>
      )}
      {notes.length > 0 && (
        <div role="note" className="mt-2">
          <b>{`Export notes · ${notes.length}`}</b>
          <ul className="max-h-40 list-disc overflow-auto ps-5">
            {notes.map((note, index) => (
              <li key={index}>{note}</li>
            ))}
          </ul>
        </div>
      )}
    </>
  )
}

const texts = (values: unknown): string[] =>
  Array.isArray(values) ? values.filter((value): value is string => typeof value === 'string') : []
