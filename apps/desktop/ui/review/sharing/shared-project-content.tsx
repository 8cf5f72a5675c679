/*
 * Draws a project snapshot for reading: a list of its boards and, once one is picked, that board's
 * saved picture or 3D model. Pictures and models come as base64 inside the snapshot, so this code
 * fetches nothing itself, and it serves the preview before publishing as well as a page opened by
 * its link. The picked board and the tab are kept at the top, and `BoardView` reports a change of
 * tab upwards.
 */
import { base64ToBytes } from '@orvenix/common/base64'
import { counted } from '@orvenix/common/counted'
import {
  hasLargeModel,
  type ProjectShareSnapshot,
  type SharedBoard,
  sharedCheckLabel,
  sharedModelLabel,
  sharedSourceLabel,
} from '@orvenix/model/sharing'
import { useMemo, useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { cn } from '../../kit/cn.ts'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { Select } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tabs } from '../../kit/bars/tabs.tsx'
import { ModelCanvas } from '../../mechanical/embed/model-canvas.tsx'

type View = 'pcb' | 'model'

/**
 * `as const` keeps the ids as the literals 'pcb' and 'model' instead of plain strings, so that
 * they fit `View`.
 */
const VIEWS = [
  { id: 'pcb', label: 'PCB' },
  { id: 'model', label: '3D' },
] as const

/** What others see of a project: its boards, each with the picture and the model that were saved last. */
export function SharedProjectContent({ snapshot }: { snapshot: ProjectShareSnapshot }) {
  const { boards } = snapshot
  // Null stands for the list of all boards. The id is kept rather than the board, so that a newer
  // snapshot supplies the newer board.
  const [boardId, setBoardId] = useState<string | null>(null)
  // Kept here because `BoardView` is unmounted when the user returns to the list. Someone who
  // looks at a board in 3D, goes back and opens another one sees that in 3D as well.
  const [view, setView] = useState<View>('pcb')
  // Looked up in the present snapshot on each render. If 'Base' is open and the next snapshot
  // holds only 'Lamp', nothing is found and the list appears again, without any state to reset.
  const board = boards.find(({ id }) => id === boardId)
  return (
    <div className="flex flex-col gap-4">
      <header>
        <h3 className="text-lg font-semibold wrap-anywhere">{snapshot.name}</h3>
        <p className="text-sm text-muted">{counted(boards.length, 'board')} · Read-only</p>
      </header>
      {board ? (
        <>
          <div className="flex flex-wrap items-center gap-2">
            <Button size="sm" onClick={() => setBoardId(null)}>
              <Icon name="chevronLeft" width={16} height={16} aria-hidden />
              All boards
            </Button>
            <Select aria-label="Board" value={board.id} onChange={({ target }) => setBoardId(target.value)}>
              {boards.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </Select>
          </div>
          <BoardView board={board} view={view} onView={setView} />
        </>
      ) : (
        <ul aria-label="Boards" className="zq-card divide-y divide-line">
          {boards.map((item) => (
            <li key={item.id}>
              <button
                type="button"
                className="flex w-full items-center gap-3 px-3 py-2.5 text-left"
                onClick={() => setBoardId(item.id)}
              >
                <SharedBoardPreview board={item} className="h-16 w-24 flex-none" />
                <span className="min-w-0 flex-1 text-sm wrap-anywhere">
                  <b className="block font-medium">{item.name}</b>
                  <span className="block text-muted">{sharedSourceLabel(item)}</span>
                  <span className="block text-muted">Saved PCB checks · {sharedCheckLabel(item.checks)}</span>
                  <span className="block text-muted">Saved 3D · {sharedModelLabel(item)}</span>
                </span>
                <Icon name="chevronRight" width={16} height={16} aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

function BoardView({ board, view, onView }: { board: SharedBoard; view: View; onView: (view: View) => void }) {
  const encoded = board.model?.dataBase64
  // Decodes again only when the encoded text differs. Strings are compared by value, so a
  // refetched snapshot with the same model keeps its Blob; a new Blob on each render would hand
  // `ModelCanvas` a different object although nothing had changed. Without a model the result is
  // undefined, which leads to the empty state below.
  const model = useMemo(
    () => (encoded === undefined ? undefined : new Blob([base64ToBytes(encoded)], { type: 'model/gltf-binary' })),
    [encoded],
  )
  // The PCB tab is settled first, so a missing model matters only on the 3D tab. There the empty
  // state tells two cases apart: a model that was saved but is too large, and one that was never
  // exported.
  return (
    <section aria-label={board.name} className="flex flex-col gap-3">
      <h4 className="font-medium wrap-anywhere">{board.name}</h4>
      <Tabs label="Shared board views" tabs={VIEWS} value={view} onChange={onView} className="self-start" />
      <div className="flex h-96 flex-col">
        {view === 'pcb' ? (
          <SharedBoardPreview board={board} className="min-h-0 flex-1" />
        ) : model ? (
          <ModelCanvas projectId="" path="published-board.glb" blob={model} />
        ) : (
          <EmptyState icon="cube" title="No published 3D model">
            {hasLargeModel(board)
              ? 'The saved 3D model is too large to be shown here.'
              : 'Export a model in desktop and update the shared page.'}
          </EmptyState>
        )}
      </div>
      <p className="text-sm">
        {sharedCheckLabel(board.checks)} · {sharedModelLabel(board)}
      </p>
      <p className="zq-hint">
        {board.preview && 'Saved preview · image freshness is unverified. '}
        PCB checks do not establish manufacturing approval.
      </p>
    </section>
  )
}

/**
 * Serves as the small picture in the list and as the large one in `BoardView`; the caller sets the
 * size through `className`. The placeholder takes the same classes, so boards without a picture
 * fill the same space and the rows stay aligned.
 */
function SharedBoardPreview({ board, className }: { board: SharedBoard; className?: string }) {
  return board.preview ? (
    <img
      src={`data:image/png;base64,${board.preview.dataBase64}`}
      alt={`Saved PCB preview of ${board.name}`}
      className={cn('rounded object-contain', className)}
    />
  ) : (
    <span
      className={cn('flex flex-col items-center justify-center gap-1 rounded border border-line text-muted', className)}
    >
      <Icon name="pcb" width={20} height={20} aria-hidden />
      <span className="text-xs">No saved preview</span>
    </span>
  )
}
