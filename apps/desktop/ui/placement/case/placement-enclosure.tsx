/*
 * Shows a dialog that makes an enclosure from an open placement session. The case session created
 * here holds the state in a store of its own: the component renders view, draft and error from it,
 * and hands edits, runs and downloads back to it. The board's text comes from a placement job that
 * exports the session. A run keeps the dialog from being closed, while a download only makes the
 * screen busy.
 */
import { useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { useCaseCore } from '../../../data/accessors/placement.ts'
import { Dialog } from '../../kit/popups/dialog.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import type { PlacementSession } from '../geometry/board/session.ts'
import { placementJob } from '../workspace/placement-jobs.ts'
import { createCaseSession } from './case-session.ts'
import { EnclosureScreen } from './enclosure-screen.tsx'

interface Props {
  projectId: string
  session: PlacementSession
  onClose: () => void
}

/** Makes a printable case for a draft. The saved board and its own case stay as they are. */
export function PlacementEnclosure({ projectId, session, onClose }: Props) {
  const core = useCaseCore()
  // Kept between renders, as the store read below lives in it: a new one on each render would lose
  // the user's case draft and open again every time.
  const madeCase = useMemo(() => {
    const exportBoard = async (signal: AbortSignal) => (await placementJob({ kind: 'export', session }, signal)).text
    return createCaseSession({ core, projectId, exportBoard })
  }, [core, projectId, session])
  useEffect(() => {
    madeCase.open()
    // React calls this on unmount and before the effect runs for another case session, so what was
    // opened is closed. It is passed unbound, so `close` can't depend on `this`.
    return madeCase.close
  }, [madeCase])

  const { view, draft, isRunning, downloading, error } = useStore(madeCase.store)
  const { w, h } = session.board
  return (
    <Dialog open onClose={onClose} closeDisabled={isRunning} title="Enclosure from this placement">
      <div className="flex flex-col gap-4">
        <p>
          The case uses this draft's{' '}
          <b>
            {w.toFixed(2)} × {h.toFixed(2)} mm
          </b>{' '}
          outline and component positions. Base STL, lid STL, STEP and a preview are saved under{' '}
          <b>placement/enclosure</b>. The source board, existing enclosure and FreeCAD model are unchanged.
        </p>
        <EnclosureScreen
          view={view}
          draft={draft}
          busy={isRunning || downloading !== null}
          error={error}
          downloading={downloading}
          onDraftChange={madeCase.edit}
          onGenerate={() => void madeCase.run('generate')}
          onCheck={() => void madeCase.run('check')}
          onDownload={(path) => void madeCase.download(path)}
          onOpenFiles={(path) => {
            onClose()
            // Reads the store once, when a file is opened, without subscribing the dialog to it.
            useUiStore.getState().openProjectFile(path)
          }}
        />
        <p className="zq-hint">
          Height and connector dimensions are estimated from board data. Inspect the generated case and clearances
          before printing.
        </p>
      </div>
    </Dialog>
  )
}
