import type { Vector } from '../../mechanical/assembly/assembly-items.ts'
import type { FitRegion } from '../../mechanical/scene/model-source.ts'
import type { EnclosureDesigner } from '../design/designer.ts'
import { type FitReviewItem, reviewItems, selectedItem } from '../fit/review-focus.ts'
import { flipPoint } from './case-frame.ts'
import { type CalloutPlacement, type Point, placeReviewCallouts, type Rect, type Size } from './place-callouts.ts'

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
  'review-toggle',
  'view-menu',
  'measurement',
  'notice',
]
  .map((name) => `.zq-enclosure-${name}`)
  .concat('.zq-canvas-foot')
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
  const designerElement = layer.parentElement!
  const canvas = designerElement.querySelector<HTMLElement>('.zq-case-canvas')!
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
    const inTheWay = [...designerElement.querySelectorAll(PANELS), ...document.querySelectorAll('.zq-launcher')]
    const panels = inTheWay.map((panel): Rect => {
      const bounds = panel.getBoundingClientRect()
      return { x: bounds.x - left, y: bounds.y - top, width: bounds.width, height: bounds.height }
    })
    const shown = items.flatMap(({ id, target: { point, regions } }) => {
      const target = inView(point)
      return target ? { id, target, marked: aroundAll(regions.flatMap(cornersOf).map(inView)), label: sizeOf(id) } : []
    })
    return placeReviewCallouts({ items: shown, viewport: { width, height }, obstacles: panels }).map((callout) => ({
      ...callout,
      item: items.find(({ id }) => id === callout.id)!,
    }))
  }

  function inView(place: Vector): Point | null {
    const point = camera.scene?.projectPoint(...flipPoint(place))
    return point ? { x: Math.round(point.x + canvas.offsetLeft), y: Math.round(point.y + canvas.offsetTop) } : null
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

const cornersOf = ({ x, y, z, width, depth, height }: FitRegion): Vector[] =>
  [x, x + width].flatMap((right) =>
    [y, y + depth].flatMap((far) => [z, z + height].map((up): Vector => [right, far, up])),
  )

/** Nothing when a point is out of sight: then there is hardly a place beside them. */
function aroundAll(points: readonly (Point | null)[]): Rect | undefined {
  const seen = points.filter((point) => point !== null)
  if (seen.length === 0 || seen.length < points.length) return undefined
  const [xs, ys] = [seen.map(({ x }) => x), seen.map(({ y }) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}
