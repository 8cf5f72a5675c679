import { apart, type Box, grown, joinedBoxes, type Polygon, rect } from '@orvenix/common/polygons'
import type { PlacementPart, PlacementSession } from '../geometry/board/session.ts'
import { boardContours } from '../geometry/collisions/board-outline.ts'
import {
  type Brush,
  paintArea,
  paintedBox,
  paintGhosts,
  paintGround,
  paintHandle,
  paintOutline,
  paintPart,
  paintReference,
  type PartLook,
} from './paint-board.ts'
import { closedPath } from './part-paths.ts'
import { placeReferences, type References } from './references.ts'
import { isOnSide, type ShownSide, shownParts } from './shown.ts'
import type { CanvasTheme } from './theme.ts'
import { seenBox, type Size, toCanvas, type View } from './view.ts'

/** What stands on the canvas below airwires and whatever follows the pointer. */
export interface BoardScene {
  session: PlacementSession
  /** What a preview would replace. */
  baseline: PlacementSession | undefined
  selected: ReadonlySet<string>
  /** Parts that findings name. */
  named: ReadonlySet<string>
  side: ShownSide
  hasHandle: boolean
  hasGround: boolean
}

export interface Frame {
  view: View
  size: Size
  /** Pixels of the screen for each one of the page. */
  ratio: number
  theme: CanvasTheme
}

/** A part as it was painted. Once it looks another way, all that lies in its box is painted anew. */
interface PaintedPart {
  part: PlacementPart
  state: PartLook
  /** The foot of its reference, if there is room for that. */
  foot: number | undefined
  look: string
  contours: Polygon[]
  box: Box
}

/** Further away there are only references of selected parts. */
const SMALLEST_NAMED_SCALE = 2

/** With more boxes than that, painting everything once takes less time. */
const MOST_BOXES = 200

/**
 * A picture of the board, in which only what lies where something has changed is painted again: to drag a part takes as long
 * on a board of 1,500 as on one of ten.
 */
export class BoardLayer {
  #ctx = emptyPicture()
  /** The picture is taken along by drawing it here: a canvas that is drawn onto itself is copied twice. */
  #spare = emptyPicture()
  #outline: Polygon[] = []
  #outlineText = ''
  #outlinePath = new Path2D()
  /** All that is seen but for the parts and the place of the board. */
  #surroundings = ''
  #view: View = { x: 0, y: 0, scale: 1 }
  #parts = new Map<string, PaintedPart>()
  #named: { asked: readonly unknown[]; references: References } | undefined

  /** Gives the picture as it is then. */
  paint(scene: BoardScene, frame: Frame): HTMLCanvasElement {
    this.#readOutline(scene.session)
    const ghosts = ghostsOf(scene)
    const surroundings = surroundingsText(scene, frame, ghosts) + this.#outlineText
    const isSame = surroundings === this.#surroundings
    const uncovered = isSame ? this.#shift(frame) : null
    const shown = shownParts(scene.session, scene.side)
    const references = this.#placeReferences(shown, scene, frame.view)
    const px = 1 / frame.view.scale
    const parts = new Map(shown.map((part) => [part.id, paintedPart(part, scene, px, references.get(part.id))]))
    const dirty = uncovered && [...uncovered, ...joinedBoxes(changedBoxes(this.#parts, parts))]
    this.#surroundings = surroundings
    this.#view = frame.view
    this.#parts = parts
    const places = dirty && dirty.length <= MOST_BOXES ? dirty : [null]
    for (const place of places) this.#paintPlace(scene, frame, ghosts, place)
    return this.#ctx.canvas
  }

  /** Takes the picture along with the board. The result is what wasn't on it yet; null when it can't be used. */
  #shift({ view, size, ratio }: Frame): Box[] | null {
    const [dx, dy] = [(view.x - this.#view.x) * ratio, (view.y - this.#view.y) * ratio]
    if (dx === 0 && dy === 0) return []
    const [columns, rows] = [Math.round(dx), Math.round(dy)]
    const isWhole = Math.abs(dx - columns) < 0.01 && Math.abs(dy - rows) < 0.01
    const { canvas } = this.#ctx
    if (!isWhole || Math.abs(columns) >= canvas.width || Math.abs(rows) >= canvas.height) return null
    fitCanvas(this.#spare, size, ratio)
    this.#spare.drawImage(canvas, columns, rows)
    ;[this.#ctx, this.#spare] = [this.#spare, this.#ctx]
    const { minX, minY, maxX, maxY } = seenBox(view, size)
    const [x, y] = [dx / ratio / view.scale, dy / ratio / view.scale]
    return [
      ...(x === 0 ? [] : [{ minY, maxY, minX: x > 0 ? minX : maxX + x, maxX: x > 0 ? minX + x : maxX }]),
      ...(y === 0 ? [] : [{ minX, maxX, minY: y > 0 ? minY : maxY + y, maxY: y > 0 ? minY + y : maxY }]),
    ]
  }

  /** Once for each layout: in the copy that is dragged, parts take their references along. */
  #placeReferences(shown: PlacementPart[], { session, side, selected }: BoardScene, { scale }: View): References {
    const asked = [session, side, scale, [...selected].join()] as const
    if (this.#named?.asked.every((value, index) => value === asked[index])) return this.#named.references
    const named = scale > SMALLEST_NAMED_SCALE ? shown : shown.filter(({ id }) => selected.has(id))
    const references = placeReferences(named, selected, 1 / scale)
    this.#named = { asked, references }
    return references
  }

  #readOutline(session: PlacementSession): void {
    const outline = boardContours(session)
    if (outline === this.#outline) return
    this.#outline = outline
    const { x, y, w, h } = session.board
    // While the edge is open its parts still lie on something; the findings name it.
    const shown = outline.length > 0 ? outline : [rect([x, y], [x + w, y + h])]
    const text = JSON.stringify(shown)
    if (text !== this.#outlineText) this.#outlinePath = closedPath(shown)
    this.#outlineText = text
  }

  /** Paints all that lies in a box, or everything. */
  #paintPlace(scene: BoardScene, frame: Frame, ghosts: PlacementPart[], place: Box | null): void {
    const ctx = this.#ctx
    const { view, size, ratio, theme } = frame
    const { session, side } = scene
    const brush: Brush = { ctx, theme, view, px: 1 / view.scale }
    const seen = grown(place ?? seenBox(view, size), EDGE * brush.px)
    if (!place) fitCanvas(ctx, size, ratio)
    ctx.save()
    if (place) clearPlace(ctx, frame, place)
    ctx.scale(ratio, ratio)
    if (scene.hasGround) paintGround(brush, seen)
    ctx.translate(view.x, view.y)
    ctx.scale(view.scale, view.scale)
    paintOutline(brush, this.#outlinePath)
    if (scene.hasHandle) paintHandle(brush, session)
    paintGhosts(brush, ghosts)
    for (const area of session.reservedAreas ?? []) if (isOnSide(side, area)) paintArea(brush, area)
    const parts = [...this.#parts.values()].filter(({ box }) => !apart(box, seen))
    for (const { part, state } of parts) paintPart(brush, part, state)
    for (const { part, state, foot } of parts) if (foot !== undefined) paintReference(brush, part, foot, state)
    ctx.restore()
  }
}

const emptyPicture = () => document.createElement('canvas').getContext('2d')!

/** Boxes are painted as whole pixels, and so a little beyond their edges. */
const EDGE = 3

/** Empties a part of the canvas. From then on nothing can be painted beside it. */
function clearPlace(ctx: CanvasRenderingContext2D, { view, ratio }: Frame, place: Box): void {
  const [left, top] = toCanvas(view, [place.minX, place.minY]).map((value) => Math.floor(value * ratio) - 1)
  const [right, bottom] = toCanvas(view, [place.maxX, place.maxY]).map((value) => Math.ceil(value * ratio) + 1)
  const box = [left!, top!, right! - left!, bottom! - top!] as const // whole pixels, or the edges would be seen
  ctx.beginPath()
  ctx.rect(...box)
  ctx.clip()
  ctx.clearRect(...box)
}

/** Gives a canvas as many pixels as the screen has there, all of them empty. What was saved of its state may be gone then. */
export function fitCanvas(ctx: CanvasRenderingContext2D, { width, height }: Size, ratio: number): void {
  const { canvas } = ctx
  const [columns, rows] = [Math.round(width * ratio), Math.round(height * ratio)]
  if (canvas.width !== columns) canvas.width = columns
  if (canvas.height !== rows) canvas.height = rows
  ctx.clearRect(0, 0, columns, rows)
}

/** The parts that a preview moves, changes or takes away, as they stand now, whichever side is shown. */
function ghostsOf({ session, baseline }: BoardScene): PlacementPart[] {
  if (!baseline) return []
  const next = new Map(session.parts.map((part) => [part.id, part]))
  return baseline.parts.filter((part) => {
    const { x, y, angle, footprint } = next.get(part.id) ?? {}
    return part.x !== x || part.y !== y || part.angle !== angle || part.footprint !== footprint
  })
}

const surroundingsText = ({ session, side, hasHandle, hasGround }: BoardScene, frame: Frame, ghosts: PlacementPart[]) =>
  JSON.stringify([
    { ...frame, view: frame.view.scale },
    side,
    hasHandle && session.board,
    hasGround,
    session.reservedAreas,
    ghosts.map(({ id, x, y, angle }) => [id, x, y, angle]),
  ])

function paintedPart(part: PlacementPart, scene: BoardScene, px: number, below: number | undefined): PaintedPart {
  const { id, ref, x, y, angle, locked, contours } = part
  const foot = below === undefined ? undefined : y + below
  const [isSelected, isNamed] = [scene.selected.has(id), scene.named.has(id)]
  const state = { isSelected, isNamed, isBehind: scene.side === 'both' && part.side === 'B' && !isSelected }
  const look = `${x} ${y} ${angle} ${locked} ${isSelected} ${isNamed} ${foot} ${ref}`
  return { part, state, foot, look, contours, box: paintedBox(part, foot, px) }
}

/** Where parts have gone, come or changed. */
function* changedBoxes(before: Map<string, PaintedPart>, after: Map<string, PaintedPart>): Generator<Box> {
  for (const [id, part] of after) {
    const last = before.get(id)
    if (last?.look === part.look && last.contours === part.contours) continue
    yield part.box
    if (last) yield last.box
  }
  for (const [id, part] of before) if (!after.has(id)) yield part.box
}
