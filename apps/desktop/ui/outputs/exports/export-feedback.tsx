/*
 * Turns the state of the latest export into one notice with its follow-up actions. ExportFeedback
 * decides whether there is anything to show and scrolls it into sight, then Outcome picks the
 * tone, the text and the buttons. Neither keeps state: the export and the download both come from
 * the parent, and the download's failure is shown here too.
 */
import { useEffect, useRef } from 'react'
import { boardPath } from '../../../data/connection/board-ref.ts'
import { Button } from '../../kit/button.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { Icon } from '../../kit/icon.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import type { useFileDownload } from '../../widgets/use-file-download.ts'
import { ExportCompletionDetails, ExportNotes } from './completion-details.tsx'
import { FILE_EXPORTS } from './export-kinds.ts'
import type { FileExports, LastExport } from './use-file-exports.ts'

interface Props {
  exports: FileExports
  download: ReturnType<typeof useFileDownload>
  onOpenLibrary: () => void
}

const ICONS = { error: 'warning', progress: 'refresh', success: 'checkCircle' } as const

/** How the last export of the shown board goes or went. */
export function ExportFeedback(props: Props) {
  const { last, run, busy } = props.exports
  // A phase or package error counts by itself, so a package's progress or failure shows even while
  // run.status is idle.
  const isShown = last !== null && (run.status !== 'idle' || Boolean(last.phase ?? last.packageError))
  const ref = useRef<HTMLDivElement>(null)
  // In a low window it would appear below the edge.
  useEffect(() => {
    // With 'nearest' the page doesn't move if the notice is already in sight. busy is a dependency
    // because the notice changes its content when the work ends, while isShown stays true.
    if (isShown) ref.current?.scrollIntoView({ block: 'nearest' })
  }, [isShown, busy])
  return (
    isShown && (
      <div ref={ref}>
        <Outcome {...props} last={last} />
      </div>
    )
  )
}

function Outcome({ exports, download, onOpenLibrary, last }: Props & { last: LastExport }) {
  const { run, busy, source } = exports
  const { packageError, package: made, kind } = last
  const error = packageError ?? exports.error
  // busy is tested first, so an error that is still set during a run doesn't turn the notice red.
  const tone = busy ? 'progress' : error ? 'error' : 'success'
  const { title } = FILE_EXPORTS[kind]
  // Errors of a single tool end here, without the library button. Package errors go on, since
  // earlier steps may have saved files worth opening.
  if (!busy && error && !packageError) return <ErrorNotice error={error} />
  // The first that applies wins: phase, package error, package, single export. A Gerber package of
  // 2 files thus reads "Gerber package saved · 2 files…", and a drill export "Drill files saved
  // under…".
  const line = busy
    ? (last.phase ?? `Exporting ${title.toLowerCase()}…`)
    : (packageError ??
      (made
        ? `Gerber package saved · ${made.files.length} files, including Gerber layers and drills. Review design checks before fabrication.`
        : `${title} saved under ${boardPath(source.board, 'exports/')}.`))
  return (
    <div className="zq-feedback" data-tone={tone}>
      <div role={tone === 'error' ? 'alert' : 'status'}>
        <Icon name={ICONS[tone]} width={20} height={20} aria-hidden />
        <div className="flex min-w-0 flex-1 flex-col gap-1 wrap-anywhere">
          <p>{line}</p>
          {run.note && <p>{run.note}</p>}
          {tone === 'success' && !made && <ExportCompletionDetails kind={kind} result={run.result} />}
          {tone === 'success' && made && <ExportNotes notes={made.notes} />}
        </div>
      </div>
      {!busy && run.status === 'done' && (
        <div className="zq-actions">
          {made && !packageError && (
            <Button disabled={download.path !== null} onClick={() => void download.download(made.path)}>
              <Icon name="download" width={17} height={17} aria-hidden />
              {`Download ${basename(made.path)}`}
            </Button>
          )}
          <Button variant="ghost" onClick={onOpenLibrary}>
            Open output library
          </Button>
        </div>
      )}
      {made && download.failure?.path === made.path && (
        <p role="alert" className="mt-2 text-danger">
          {download.failure.message}
        </p>
      )}
    </div>
  )
}
