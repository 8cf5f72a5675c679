/*
 * Offers the matched case and board files for download, or leads back to making a preview when
 * there is none. What the panel says and what its button does follow mainly from whether the
 * designer state has an archive, whether it has a preview, and whether readinessOf lets that be
 * exported. Without a preview it also points to files of an earlier build, if the project's file
 * list holds them, and tells how a printed case relates to the present board.
 */
import { ENCLOSURE_ARCHIVE_PATH } from '@orvenix/model/enclosure'
import { CASE_BASE_PATH } from '@orvenix/model/project-files'
import { useStore } from 'zustand'
import { certain } from '../../../data/accessors/certain.ts'
import { useEnclosureSourceRevision } from '../../../data/inspections/inspections.ts'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { caseNeedsReview, type PrintedCaseState } from '../../../data/inspections/printed-case.ts'
import { useUiStore } from '../../state/ui-store.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, readinessOf } from '../design/designer-state.ts'
import { downloadFiles } from './preview-flow.ts'

/**
 * A fixed display of what the formats are for; nothing in it can be picked.
 */
const FORMATS = [
  ['STL', '3D printing'],
  ['STEP', 'CAD editing'],
  ['PCB', 'Board files'],
] as const

/** The files of the case and its boards. */
export function ExportPanel({ designer }: { designer: EnclosureDesigner }) {
  const state = useStore(designer.view)
  const { archive, busy, preview } = state
  const { canExport } = readinessOf(state)
  // Without a preview the button leads back to making one, so the export checks must not hold it.
  // With one, a pending verification blocks the download even when canExport is true.
  const isHeld = preview !== null && (!canExport || preview.verificationPending === true)
  return (
    <FloatingPanel
      as="aside"
      title="Export design"
      closeLabel="Close export"
      onClose={() => designer.set({ exportOpen: false })}
      className="zq-enclosure-review"
    >
      <p>{whatThereIs(state)}</p>
      {!preview && <EarlierCase designer={designer} files={state.files} />}
      <ul className="my-3 grid grid-cols-3 gap-2">
        {FORMATS.map(([format, purpose]) => (
          <li key={format} className="rounded-md border border-line px-2 py-2 text-center">
            <b className="block">{format}</b>
            <small className="text-muted">{purpose}</small>
          </li>
        ))}
      </ul>
      {preview && !canExport && (
        <p role="status" className="zq-hint mb-3">
          {busy || 'Review the fit checks before exporting.'}
        </p>
      )}
      <Button
        variant="primary"
        size="sm"
        className="w-full"
        disabled={actionsDisabled(state) || isHeld}
        onClick={() => {
          // Clearing connectionsOpen matters because the compact view leaves out the generator
          // card while the connections are open.
          if (preview) downloadFiles(designer)
          else designer.set({ exportOpen: false, connectionsOpen: false })
        }}
      >
        {preview ? (archive ? 'Download files' : 'Apply & download') : 'Return to preview'}
      </Button>
    </FloatingPanel>
  )
}

/** What is said of the file that holds the printed case. */
const PRINTED: Partial<Record<PrintedCaseState, string>> = {
  unchanged: 'was made for the board as it is.',
  fits: 'still fits the board, which has changed since.',
  changed: 'no longer fits the board.',
  'artifact-changed': "isn't the case that was made for the board: nobody can tell whether it fits.",
  untracked: 'may belong to another board: nobody can tell whether it fits.',
}

/** What was made before can still be had, told as what it is. */
function EarlierCase({ designer, files }: { designer: EnclosureDesigner; files: string[] }) {
  // A path stays itself when the project holds that file and becomes false otherwise. With just
  // the base file present, archive is false and base is CASE_BASE_PATH.
  const [archive, base] = [ENCLOSURE_ARCHIVE_PATH, CASE_BASE_PATH].map((path) => files.includes(path) && path)
  // The hook has to come before the early return, since React needs the same hooks in the same
  // order on each render; without a base file it is passed enabled as false. A state that has no
  // entry in PRINTED gets no line of text.
  const printed = certain(useEnclosureSourceRevision(designer.projectId, { enabled: Boolean(base) }))
  // The archive wins when both files exist, so the button opens that one.
  const shown = archive || base
  if (!shown) return null
  return (
    <div className="zq-hint mt-2 grid justify-items-start wrap-anywhere">
      {archive && <p>{archive} holds the case that was built last, with its boards as they were then.</p>}
      {base && printed && PRINTED[printed] && (
        <p className={caseNeedsReview(printed) ? 'text-warning' : ''}>
          {base} {PRINTED[printed]}
        </p>
      )}
      <Button variant="ghost" size="sm" onClick={() => useUiStore.getState().openProjectFile(shown)}>
        View generated files →
      </Button>
    </div>
  )
}

/**
 * The archive is checked first: with both an archive and a preview the files are said to be ready,
 * in line with the button's "Download files".
 */
function whatThereIs({ archive, preview }: DesignerState): string {
  if (archive) return 'Your matched enclosure and board files are ready.'
  return preview
    ? 'Apply this preview to prepare your matched design files.'
    : 'Create a preview to export your enclosure and boards together.'
}
