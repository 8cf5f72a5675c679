/*
 * Shows what a finished export reports beyond its success: how many files a ZIP holds, how many
 * openings a stencil has, and the warnings of the tool. The result comes in as unknown and is
 * narrowed step by step before use. ExportNotes also works without the rest, for notes gathered
 * over several steps.
 */
import { counted } from '@orvenix/common/counted'
import { record } from '@orvenix/common/record'
import type { FileExport } from './export-kinds.ts'
import { exportNotes, resultFiles, texts } from './gerber-package.ts'

/** What a finished export has told beyond that it is done. */
export function ExportCompletionDetails({ kind, result }: { kind: FileExport; result: unknown }) {
  const answer = record(record(result)?.['json'])
  if (!answer) return null
  return (
    <>
      {kind === 'export_zip' && <p>{packedText(result, texts(answer['missing']))}</p>}
      {(kind === 'export_stencil' || kind === 'export_laser_stencil') && (
        <p className="empty:hidden">{openingsText(answer['apertureCount'])}</p>
      )}
      <ExportNotes notes={exportNotes(result)} />
    </>
  )
}

/**
 * Two reported files and a missing list of ['BOM'] give "2 saved files packaged · Not included:
 * BOM".
 */
const packedText = (result: unknown, missing: string[]) =>
  `${resultFiles(result).length} saved files packaged${missing.length > 0 ? ` · Not included: ${missing.join(', ')}` : ''}`

/**
 * Zero is a valid count and is shown. A missing, negative or infinite one gives null, so the
 * paragraph stays empty and its empty:hidden class hides it.
 */
const openingsText = (count: unknown) =>
  typeof count === 'number' && Number.isFinite(count) && count >= 0
    ? `${counted(count, 'paste opening')} exported. Review the saved stencil preview before use.`
    : null

/** What may go wrong with the files. */
export const ExportNotes = ({ notes }: { notes: string[] }) =>
  notes.length > 0 && (
    <div role="note" className="mt-2">
      <b>{`Export notes · ${notes.length}`}</b>
      <ul className="max-h-40 list-disc overflow-auto ps-5">
        {notes.map((note, index) => (
          <li key={index}>{note}</li>
        ))}
      </ul>
    </div>
  )
