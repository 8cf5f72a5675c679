import type { EnclosureDesigner } from '../design/designer.ts'
import { type FitReviewItem, reviewItems, selectedItem } from '../fit/review-focus.ts'
import { flipPoint } from './case-frame.ts'
import { type CalloutPlacement, placeReviewCallouts, type Rect, type Size } from './place-callouts.ts'

/** A callout, and where it stands. */
export interface Callout extends CalloutPlacement {
  item: FitReviewItem
}

/** What floats over the 3D view. */
const PANELS = [
  'card',
  'board-choice',
  'review',
  'selection',
  'apply',
  'viewbar',
  'review-toggle',
  'view-menu',
  'measurement',
  'notice',
]
  .map((name) => `.zq-enclosure-${name}`)
  .join()

/** Until a label has been drawn. */
const FIRST_SIZE: Size = { width: 220, height: 44 }

/**
 * Keeps the label of the issue that is looked at beside its place in the view, until the function that it returns is called.
 * `show` gets it whenever it has to stand somewhere else.
 */
export function followCallouts(
  { camera, view }: EnclosureDesigner,
  layer: HTMLElement,
  show: (callouts: Callout[]) => void,
): () => void {
  const sizes = new Map<string, Size>()
  let items: FitReviewItem[] = []
  let told = '[]'

  function place(): void {
    const callouts = items.length > 0 ? placed() : []
    const text = JSON.stringify(callouts)
    if (text === told) return
    told = text
    show(callouts)
    requestAnimationFrame(place) // by then it is known how large they are
  }

  function placed(): Callout[] {
    const { x: left, y: top, width, height } = layer.getBoundingClientRect()
    const panels = [...(layer.parentElement?.querySelectorAll(PANELS) ?? [])].map((panel): Rect => {
      const bounds = panel.getBoundingClientRect()
      return { x: bounds.x - left, y: bounds.y - top, width: bounds.width, height: bounds.height }
    })
    const shown = items.flatMap(({ id, target }) => {
      const point = camera.scene?.projectPoint(...flipPoint(target.point))
      return point ? { id, target: { x: Math.round(point.x), y: Math.round(point.y) }, label: sizeOf(id) } : []
    })
    return placeReviewCallouts({ items: shown, viewport: { width, height }, obstacles: panels }).map((callout) => ({
      ...callout,
      item: items.find(({ id }) => id === callout.id)!,
    }))
  }

  function sizeOf(id: string): Size {
    const label = layer.querySelector<HTMLElement>(`[data-review-id="${id}"]`)
    if (label) sizes.set(id, { width: label.offsetWidth, height: label.offsetHeight })
    return sizes.get(id) ?? FIRST_SIZE
  }

  function update(): void {
    const state = view.getState()
    const isSeen = state.reviewOpen && !state.exportOpen && !state.connectionsOpen
    const all = isSeen ? reviewItems(state) : []
    items = all.slice(selectedItem(all, state)).slice(0, 1)
    requestAnimationFrame(place) // by then the panels stand where they belong
  }

  update()
  camera.drawn.add(place)
  const stop = view.subscribe(update)
  return () => {
    stop()
    camera.drawn.delete(place)
    items = []
  }
}
