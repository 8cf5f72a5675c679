import type { EnclosureDesign } from '@orvenix/model/enclosure'
import { PCB_PATH } from '@orvenix/model/project-files'
import { useStore } from 'zustand'
import { Disclosure } from '../../kit/disclosure.tsx'
import { Select } from '../../kit/fields/field.tsx'
import type { EnclosureDesigner } from '../design/designer.ts'
import { currentBoard } from '../design/designer-state.ts'
import { enclosureFileLabel } from '../geometry/board-files.ts'
import { PcbEditing } from './pcb-editing.tsx'
import { PlacedBoard } from './placed-board.tsx'

/** Boards placed by numbers, and changes of the project's PCB itself. */
export function BoardPositions({ designer }: { designer: EnclosureDesigner }) {
  const { board, design, manualPlacement } = useStore(designer.view)
  if (!design) return null
  return (
    <Disclosure
      label="Board positions & PCB editing"
      data-enclosure-control="placement"
      open={manualPlacement}
      onToggle={(isOpen) => designer.set({ manualPlacement: isOpen })}
    >
      <PositionBoards designer={designer} design={design} />
      {board && design.boards.some(({ path }) => path === PCB_PATH) && (
        <PcbEditing designer={designer} design={design} board={board} />
      )}
    </Disclosure>
  )
}

function PositionBoards({ designer, design }: { designer: EnclosureDesigner; design: EnclosureDesign }) {
  const state = useStore(designer.view)
  const board = currentBoard(state)
  return (
    <section aria-label="Position boards in the enclosure" className="grid gap-2">
      <h3 className="flex items-baseline gap-2 text-sm">
        Position boards
        <small className="font-normal text-muted">Case stays fixed</small>
      </h3>
      <Select
        size="sm"
        className="w-full"
        aria-label="Select board in 3D"
        value={board?.placement.path ?? ''}
        disabled={state.busy !== ''}
        onChange={({ currentTarget }) => designer.selectBoard(currentTarget.value || null)}
      >
        <option value="">Click a board or choose one…</option>
        {design.boards.map(({ path }) => (
          <option key={path} value={path}>
            {path === PCB_PATH ? 'Project PCB' : enclosureFileLabel(path)}
          </option>
        ))}
      </Select>
      {board && <PlacedBoard designer={designer} design={design} board={board} />}
    </section>
  )
}
