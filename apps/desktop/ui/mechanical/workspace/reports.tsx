import { Button } from '../../kit/button.tsx'
import { FloatingPanel } from '../../kit/floating-panel.tsx'
import { Icon } from '../../kit/icon.tsx'
import { checkAlignment, downloadCaseFile } from './case-actions.ts'
import type { Workspace } from './use-workspace.ts'

/** What should be looked at before anything is printed. */
export function ReviewPanel({ workspace }: { workspace: Workspace }) {
  const { assembly, go, warnings } = workspace
  return (
    <FloatingPanel
      title="Assembly review"
      closeLabel="Close review"
      onClose={() => go({ report: null })}
      className="zq-mechanical-right max-h-(--side-height)"
    >
      <p className="text-muted">Positioning models does not run a collision or print-fit check.</p>
      <ul className="my-3 grid gap-2">
        {warnings.map((warning, index) => (
          <li key={index} className="flex gap-2">
            <Icon name="warning" width={16} height={16} className="mt-px flex-none text-warning" aria-hidden />
            {warning}
          </li>
        ))}
        {warnings.length === 0 && <li>Inspect connector openings, wall clearance and fasteners before printing.</li>}
      </ul>
      <Button
        size="sm"
        disabled={assembly.busy !== '' || !assembly.status.exists}
        onClick={() => void checkAlignment(assembly.session)}
      >
        Check board alignment
      </Button>
    </FloatingPanel>
  )
}

/** The files of the generated case. */
export function ExportPanel({ workspace }: { workspace: Workspace }) {
  const { assembly, designer, go } = workspace
  const { exists, stl, lidStl, step, params } = assembly.status
  const files = [
    { label: 'Download Base STL', path: stl },
    { label: 'Download Lid STL', path: lidStl },
    { label: 'Download STEP', path: step },
  ]
  return (
    <FloatingPanel
      title="Export enclosure"
      closeLabel="Close export"
      onClose={() => go({ report: null })}
      className="zq-mechanical-right max-h-(--side-height)"
    >
      <p>STL for 3D printing. STEP for editing in CAD.</p>
      <p className="mt-2 text-muted">
        Files use generated dimensions. Assembly moves, rotation and scale do not change these exports.
      </p>
      {lidStl && (
        <p className="mt-2 text-muted">
          Print the lid turned over, with its rim upwards.
          {params?.snapFit === false && ' It lies loose on the base: ask for a snap-fit lid if it is to hold.'}
        </p>
      )}
      {!exists && (
        <p className="mt-2">
          {designer
            ? 'Generate and apply an enclosure to make export files available.'
            : 'There is no enclosure yet. Ask Tallvine to make one for your board.'}
        </p>
      )}
      <div className="mt-3 grid gap-2 empty:hidden">
        {files.map(
          ({ label, path }) =>
            path && (
              <Button
                key={path}
                size="sm"
                disabled={assembly.busy !== ''}
                onClick={() => void downloadCaseFile(assembly.session, path)}
              >
                <Icon name="export" width={16} height={16} aria-hidden />
                {label}
              </Button>
            ),
        )}
      </div>
    </FloatingPanel>
  )
}
