import type { StoreApi } from 'zustand'
import type { MechanicalScene } from '../../mechanical/scene/mechanical-scene.ts'
import type { SceneMode } from '../../mechanical/scene/scene-types.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import type { DesignerState } from '../design/designer-state.ts'
import { flipBox } from './case-frame.ts'
import { BOARD_MODEL, CASE_MODEL } from './model-ids.ts'
import {
  holeMarkers,
  isUnderBoard,
  lidLift,
  reviewedPlace,
  riskRegions,
  usableInterior,
  viewportInsets,
} from './overlays.ts'
import type { ShownModels } from './shown-models.ts'

// Each of these keeps a part of the 3D scene as the designer's state has it, until the function that it returns is called.

type Key = keyof DesignerState

/** Hands over what follows from some fields of the state, now and whenever it has become something else. */
function follow<Value>(
  { view }: EnclosureDesigner,
  keys: readonly Key[],
  of: (state: DesignerState) => Value,
  apply: (value: Value) => void,
): () => void {
  let told: string | undefined
  const tell = (state: DesignerState) => {
    const value = of(state)
    const text = JSON.stringify(value)
    if (text === told) return
    told = text
    apply(value)
  }
  tell(view.getState())
  return view.subscribe((state, before) => {
    if (keys.some((key) => state[key] !== before[key])) tell(state)
  })
}

const BOARDS = ['design', 'fitBoards', 'preview', 'board'] as const
const FOCUS = ['focusedIssue', 'focusedTarget', 'reviewOpen', 'advanced'] as const

/** What is selected and how it is looked at, with the marks over the models. */
export function followLook(designer: EnclosureDesigner, scene: MechanicalScene): () => void {
  const stops = [
    follow(
      designer,
      ['selectedBoard', 'selectedCase', 'placementMode', 'busy', 'pendingRecovery', 'design'],
      selectionOf,
      ({ id, isPlanar, mode }) => {
        scene.select(id)
        scene.setPlanarPlacement(isPlanar)
        scene.setMode(mode)
      },
    ),
    follow(
      designer,
      ['caseVisible'],
      ({ caseVisible }) => caseVisible,
      (isVisible) => scene.setCaseVisible(isVisible),
    ),
    follow(
      designer,
      ['transparent', ...FOCUS],
      // What is looked at may lie behind the walls.
      (state) => state.transparent || reviewedPlace(state) !== null,
      (isClear) => scene.setTranslucent(isClear),
    ),
    follow(designer, ['openLid', 'preview', 'design'], lidLift, (distance) => scene.setExplode(distance, false)),
    follow(
      designer,
      ['report', 'showRisks', 'showSpace', ...FOCUS, ...BOARDS],
      (state) => ({ risks: riskRegions(state), interior: usableInterior(state) }),
      ({ risks, interior }) => scene.setFitOverlay(risks, interior),
    ),
    follow(designer, ['step', 'caseDetails', ...BOARDS], holeMarkers, (holes) => scene.setMountingHoles(holes)),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Measuring goes on where moving and turning don't: with locked boards, and with pieces of a preview. */
function selectionOf(state: DesignerState): { id: string | null; isPlanar: boolean; mode: SceneMode } {
  const { busy, design, pendingRecovery, placementMode, selectedBoard, selectedCase } = state
  const isLocked = design?.boards.some(({ path, locked }) => path === selectedBoard && locked) ?? false
  const isFixed = isLocked || (selectedCase?.startsWith(CASE_MODEL) ?? false)
  const isOff = busy !== '' || pendingRecovery !== null || (placementMode !== 'measure' && isFixed)
  return {
    id: selectedBoard === null ? selectedCase : `${BOARD_MODEL}${selectedBoard}`,
    isPlanar: selectedCase === null,
    mode: isOff ? 'orbit' : placementMode,
  }
}

/** The models. The camera is brought before them once, when boards and case are there; later edits never move it. */
export function followModels(
  { camera }: EnclosureDesigner,
  scene: MechanicalScene,
  shown: StoreApi<ShownModels>,
): () => void {
  let isOpen = true
  const update = async (now: ShownModels) => {
    await scene.setModels(now.models, false)
    if (!isOpen || now !== shown.getState() || !now.isWhole || camera.framed) return
    scene.fit()
    if (camera.restored) scene.restoreView(camera.restored)
    camera.restored = null
    camera.framed = true
  }
  void update(shown.getState())
  const stop = shown.subscribe((now) => void update(now))
  return () => {
    isOpen = false
    stop()
  }
}

/** Keeps the models clear of the panels, and leads the camera to the issue that is looked at. */
export function followPanels(designer: EnclosureDesigner, scene: MechanicalScene, canvas: HTMLElement): () => void {
  const { view } = designer
  let isBelow = false
  const keepClear = () =>
    scene.setViewportInsets(viewportInsets(view.getState(), canvas.clientWidth || 1000, -canvas.offsetTop))
  const sizes = new ResizeObserver(keepClear)
  keepClear()
  sizes.observe(canvas)
  const stops = [
    view.subscribe((state, before) => {
      if (state.advanced === before.advanced && state.reviewOpen === before.reviewOpen) return
      keepClear()
      if (state.advanced !== before.advanced) scene.fit() // the options stand beside the view, which has another size then
    }),
    follow(
      designer,
      FOCUS,
      (state) => {
        const { advanced, reviewOpen } = state
        const place = reviewedPlace(state)
        return { place, isHidden: place !== null && isUnderBoard(state, place), advanced, reviewOpen }
      },
      ({ place, isHidden }) => {
        if (isHidden !== isBelow) scene.lookFrom(isHidden ? 'below' : 'above')
        isBelow = isHidden
        if (place?.modelId && place.kind !== 'regions') scene.focusModel(place.modelId)
        else if (place) scene.focusFitRegions(place.regions.map(flipBox))
      },
    ),
  ]
  return () => {
    sizes.disconnect()
    for (const stop of stops) stop()
  }
}
