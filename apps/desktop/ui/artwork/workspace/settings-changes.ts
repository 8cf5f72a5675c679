/*
 * Turns one changed artwork setting into a single store update that also carries the settings
 * depending on it. The methods read the current state when called, work out the dependent fields
 * and pass them to one set call, so a new size isn't stored ahead of its placement. Size and
 * outline changes share resize, while crop and fit changes share fitted. The zoom methods all end
 * in the same clamp.
 */
import { ARTWORK_ZOOM } from '@orvenix/model/board-artwork'
import { BOARD_FINISH, type OutlineKind } from '@orvenix/model/artwork/options'
import { fitArtPlacement, placementAfterBoardResize } from '@orvenix/model/artwork/placement'
import type { ArtworkState } from './artwork-state.ts'
import type { ArtworkWorkspace } from './artwork-workspace.ts'
import type { ArtworkDesk } from './desk.ts'

const ZOOM_STEP = 0.25

type SettingsChanges = Pick<
  ArtworkWorkspace,
  | 'toggleLayer'
  | 'resizeBoard'
  | 'chooseOutline'
  | 'chooseCrop'
  | 'chooseColorMode'
  | 'chooseColor'
  | 'fitToBoard'
  | 'fitToPcb'
  | 'zoomOut'
  | 'zoomTo'
  | 'zoomIn'
  | 'zoomToFit'
>

/** The changes of an artwork's settings that bring others along. */
export function settingsChanges({ view, set }: Pick<ArtworkDesk, 'view' | 'set'>): SettingsChanges {
  const state = view.getState

  /** As large as the board allows; without an image, nothing. */
  const fitted = (change: Partial<ArtworkState>, rotationDeg: number): Partial<ArtworkState> => {
    // The change is laid over the current state because it isn't stored yet, and the fit must use
    // the new size or crop.
    const { gray, widthMm, heightMm, crop } = { ...state(), ...change }
    return gray ? { placement: fitArtPlacement(gray, widthMm, heightMm, rotationDeg, undefined, crop) } : {}
  }
  const rotation = () => state().resolvedPlacement?.rotationDeg ?? 0

  function resize(width: number, height: number, outline: OutlineKind): void {
    // The old size is read before set replaces it, since the placement is computed from both
    // sizes.
    const { placement, widthMm, heightMm, crop } = state()
    set({
      placement: placementAfterBoardResize(placement, widthMm, heightMm, width, height, outline, crop),
      widthMm: width,
      heightMm: height,
      outline,
    })
  }
  const zoomTo = (zoom: number) => set({ zoom: Math.min(ARTWORK_ZOOM.max, Math.max(ARTWORK_ZOOM.min, zoom)) })

  return {
    toggleLayer(layer) {
      const { layers } = state()
      const others = layers.filter((one) => one !== layer)
      // If filtering removed nothing, the layer was off and is appended. Switching off the last
      // one falls back to silk, so silk alone can't be switched off.
      const next = others.length < layers.length ? others : [...layers, layer]
      set({ layers: next.length > 0 ? next : ['silk'] })
    },
    resizeBoard: (width, height) => resize(width, height, state().outline),
    chooseOutline(outline) {
      const { widthMm, heightMm } = state()
      // A circle takes the shorter side: 80 by 50 becomes 50 by 50, and a later rectangle starts
      // from that square.
      const side = Math.min(widthMm, heightMm)
      if (outline === 'circle') resize(side, side, outline)
      else resize(widthMm, heightMm, outline)
    },
    chooseCrop: (crop) => set({ crop, lockProportions: true, ...fitted({ crop }, 0) }),
    chooseColorMode: (colorMode) =>
      set({ colorMode, ...(colorMode === 'multicolor' && { layers: ['silk'], style: 'realistic' }) }),
    // The ink follows the board colour only while it equals the old board's silk; an ink that
    // differs is kept.
    chooseColor(color) {
      const before = state()
      const isUsualInk = before.inkColor === BOARD_FINISH[before.color].silk
      set({ color, ...(isUsualInk && { inkColor: BOARD_FINISH[color].silk }) })
    },
    fitToBoard: () => set(fitted({}, rotation())),
    fitToPcb(widthMm, heightMm) {
      const board = { widthMm, heightMm }
      set({ ...board, outline: 'rectangle', ...fitted(board, rotation()) })
    },
    zoomTo,
    zoomOut: () => zoomTo(state().zoom - ZOOM_STEP),
    zoomIn: () => zoomTo(state().zoom + ZOOM_STEP),
    zoomToFit: () => zoomTo(1),
  }
}
