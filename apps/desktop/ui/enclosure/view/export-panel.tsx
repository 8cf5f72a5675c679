import { ENCLOSURE_ARCHIVE_PATH } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { actionsDisabled, type DesignerState, readinessOf } from '../design/designer-state.ts'
import { downloadFiles } from './preview-flow.ts'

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
      {!preview && state.files.includes(ENCLOSURE_ARCHIVE_PATH) && (
        <div className="mt-2 grid justify-items-start">
          <p className="zq-hint wrap-anywhere">
            {ENCLOSURE_ARCHIVE_PATH} holds the case that was built last, with its boards as they were then.
          </p>
          <Button
            variant="ghost"
            size="sm"
            onClick={() => useUiStore.getState().openProjectFile(ENCLOSURE_ARCHIVE_PATH)}
          >
            View generated files →
          </Button>
        </div>
      )}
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
          if (preview) downloadFiles(designer)
          else designer.set({ exportOpen: false, connectionsOpen: false })
        }}
      >
        {preview ? (archive ? 'Download files' : 'Apply & download') : 'Return to preview'}
      </Button>
    </FloatingPanel>
  )
}

function whatThereIs({ archive, preview }: DesignerState): string {
  if (archive) return 'Your matched enclosure and board files are ready.'
  return preview
    ? 'Apply this preview to prepare your matched design files.'
    : 'Create a preview to export your enclosure and boards together.'
}
