import { type BoardPose, editEnclosureBoardPose } from '@orvenix/common/board-in-case'
import type { Box } from '@orvenix/common/polygons'
import type { BoardPlacement, EnclosureDesign } from '@orvenix/model/enclosure'
import { useStore } from 'zustand'
import { Button } from '../../kit/button.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { SceneMode } from '../../mechanical/scene/scene-types.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { currentBoard } from '../design/designer-state.ts'
import { centerEnclosureBoard } from '../geometry/board-files.ts'
import { selectEnclosureBoards } from '../geometry/design-boards.ts'
import { BOARD_MODEL } from '../scene/model-ids.ts'

const HELP: Partial<Record<SceneMode, string>> = {
  translate: 'Drag an arrow or a square handle to move.',
  rotate: 'Drag the ring to rotate the board flat.',
}

interface Props {
  designer: EnclosureDesigner
  design: EnclosureDesign
  board: NonNullable<ReturnType<typeof currentBoard>>
}

/** Where the selected board lies, and ways to bring it elsewhere. */
export function PlacedBoard({ designer, design, board: { placement, features, pose } }: Props) {
  const { busy, placementMode } = useStore(designer.view)
  const others = design.boards.flatMap(({ path }) => (path === placement.path ? [] : path))
  const center = () =>
    features && designer.changePlacement(centerEnclosureBoard(placement, features.outline, design.space))
  return (
    <>
      {features && pose ? (
        <>
          <ExactPosition
            number={design.boards.indexOf(placement) + 1}
            placement={placement}
            outline={features.outline}
            pose={pose}
            onChange={designer.changePlacement}
          />
          <Button
            variant="ghost"
            size="sm"
            className="-ms-2.5 justify-self-start text-danger"
            onClick={() => designer.edit(selectEnclosureBoards(design, others))}
          >
            Remove from enclosure
          </Button>
        </>
      ) : (
        <p role="status" className="zq-hint">
          Board geometry is not available yet. Open Preview if the fit check reports a file problem.
        </p>
      )}
      <p className="zq-hint">{HELP[placementMode] ?? 'Drag empty space to orbit. Scroll to zoom.'}</p>
      <div className="flex flex-wrap gap-2">
        <Button
          size="sm"
          disabled={busy !== ''}
          onClick={() => designer.camera.scene?.focusModel(BOARD_MODEL + placement.path)}
        >
          Focus board
        </Button>
        <Tooltip text="Uses your confirmed interior dimensions; does not certify fit against the imported shell.">
          <Button size="sm" disabled={!features || !design.confirmed || busy !== ''} onClick={center}>
            Center in usable space
          </Button>
        </Tooltip>
      </div>
      <small className="text-muted">Center coordinates · PCB file unchanged</small>
    </>
  )
}

interface ExactPositionProps {
  /** The board's place in the list, from 1. */
  number: number
  placement: BoardPlacement
  outline: Box
  pose: BoardPose
  onChange: (placement: BoardPlacement) => void
}

/** In numbers, by the middle of the board's outline. */
function ExactPosition({ number, placement, outline, pose, onChange }: ExactPositionProps) {
  const [x, y, z] = pose.position
  const fields = [
    { field: 'x', label: 'Board center X', value: x },
    { field: 'y', label: 'Board center Y', value: y },
    { field: 'z', label: 'Height (Z)', value: z },
    { field: 'rotation', label: 'Rotation', value: placement.rotation, unit: '°', min: -360, max: 360, step: 1 },
  ] as const
  return (
    <Disclosure variant="compact" label="Exact position" className="grid-cols-2 gap-2">
      {fields.map(({ field, ...rest }) => (
        <NumberField
          {...rest}
          key={field}
          inputLabel={`Board ${number} ${field}`}
          size="sm"
          onChange={(value) => onChange(editEnclosureBoardPose(placement, outline, field, value))}
        />
      ))}
    </Disclosure>
  )
}
