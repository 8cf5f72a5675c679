/*
 * Turns the anchor of a comment into a point to draw, a label to read and prompts to send. All of
 * these rest on one decision, made in commentMillimetrePoint: whether the coordinates are known to
 * be the board's millimetres. Where they are not, the label speaks of drawing units, the prompts
 * leave out the "Near" line and a warning takes its place.
 */
import { type BoardComment, type CommentAnchor, fmt } from '@orvenix/model/comments'
import type { Point } from '../viewer/svg-geometry.ts'

/** Where a comment is pinned in the board's own millimetres, as far as its coordinates are known to be these. */
export function commentMillimetrePoint(anchor: CommentAnchor): Point | null {
  const { view, coordinateSystem, x, y, xMm, yMm } = anchor
  // Coordinates marked as svg are refused even when xMm and yMm are there.
  if (coordinateSystem === 'svg') return null
  const isNative = coordinateSystem === 'kicad-pcb-mm'
  if (view === 'pcb' && !isNative && (x !== undefined || y !== undefined)) return null // of an unknown origin
  // The explicit pair goes first, and x and y stand in for it only when the anchor is marked
  // native. { xMm: 1, yMm: -20.25 } without x and y gives (1, -20.25), while a bare { x: 12.345,
  // y: 7 } on a PCB has already given null.
  return pointOf(xMm, yMm) ?? (isNative ? pointOf(x, y) : null)
}

/** Where a stored comment is drawn. Millimetres never land on a drawing whose units aren't known to be the board's. */
export function commentPointForDrawing(anchor: CommentAnchor, hasNativeCoordinates: boolean): Point | null {
  const { view, coordinateSystem, x, y, xMm } = anchor
  // On a native drawing a PCB pin of unknown origin isn't drawn at all, rather than in a wrong
  // place.
  if (view === 'pcb' && hasNativeCoordinates) return commentMillimetrePoint(anchor)
  // An anchor with xMm but no x is in millimetres too, though nothing marks it so. Other views
  // skip this test and use x and y as they are.
  const isInMillimetres = coordinateSystem === 'kicad-pcb-mm' || (xMm !== undefined && x === undefined)
  return view === 'pcb' && isInMillimetres ? null : pointOf(x, y)
}

/**
 * Compares with undefined, so that 0 is a valid coordinate. Half a pair gives null.
 */
const pointOf = (x: number | undefined, y: number | undefined): Point | null =>
  x === undefined || y === undefined ? null : { x, y }

/** Names the place: "U1 · pad 3 · GND", "(10, 20.3) mm". */
export function commentAnchorLabel(anchor: CommentAnchor): string {
  const { view, x, y, ref, pin, pad, net, area } = anchor
  // The pad goes before the pin when both are set, and missing or empty names drop out. Any name
  // at all hides the coordinates.
  const parts = [ref, pad ? `pad ${pad}` : pin && `pin ${pin}`, net].filter(Boolean)
  if (parts.length > 0) return parts.join(' · ')
  if (area) return `area ${fmt(area.minX)},${fmt(area.minY)}–${fmt(area.maxX)},${fmt(area.maxY)} ${area.units}`
  // From here on the most certain place wins: millimetres, then x and y as drawn, and last the
  // bare name of the view, such as "3d".
  const native = commentMillimetrePoint(anchor)
  if (native) return `(${fmt(native.x)}, ${fmt(native.y)}) mm`
  const drawn = pointOf(x, y)
  return drawn ? `(${fmt(drawn.x)}, ${fmt(drawn.y)})${view === 'pcb' ? ' drawing units' : ''}` : view
}

/**
 * Typed by the views of an anchor, so a new view doesn't compile until it has its tool.
 */
const INSPECTION_TOOLS: Record<CommentAnchor['view'], string> = {
  schematic: 'schematic_inspect',
  pcb: 'pcb_inspect',
  '3d': 'design_inspect',
  product: 'design_inspect',
}

/** What the agent is told to do with one comment. */
export function buildCommentAskPrompt({ id, question, anchor }: BoardComment): string {
  const { view, ref, net } = anchor
  const tool = INSPECTION_TOOLS[view]
  // Left out where design_inspect is already the first tool, or the sentence would name it twice.
  const wider = tool === 'design_inspect' ? '' : ', and design_inspect when you have to look further'
  return [
    'Answer the pinned board comment below from what the design says is there.',
    `Look at the place with ${tool}${wider}: give it the reference, the net or the coordinates nearby.`,
    'Then call comment_answer with the id of this comment. If the design does not tell, say so in the answer.',
    '',
    `Comment id: ${id}`,
    `View: ${view}`,
    `Anchor: ${commentAnchorLabel(anchor)}`,
    `Question: ${question}`,
    ...(ref ? [`Reference: ${ref}`] : []),
    ...(net ? [`Net: ${net}`] : []),
    ...nearby(anchor),
    ...(hasUnknownOrigin(anchor) ? [UNKNOWN_ORIGIN] : []),
  ].join('\n')
}

/**
 * Gives the exact numbers, where the label rounds them, and no line at all when there is no point
 * in millimetres.
 */
function nearby(anchor: CommentAnchor): string[] {
  const native = commentMillimetrePoint(anchor)
  return native ? [`Near (mm): ${native.x}, ${native.y}`] : []
}

/**
 * True only if there are coordinates that can't be vouched for. A PCB anchor with just a reference
 * has nothing to mislead, so it gets no warning.
 */
const hasUnknownOrigin = (anchor: CommentAnchor): boolean =>
  anchor.view === 'pcb' && !commentMillimetrePoint(anchor) && (anchor.x !== undefined || anchor.y !== undefined)

const UNKNOWN_ORIGIN =
  'The origin of this drawing is not verified: do not use its coordinates as native PCB millimetres. Find the reference or the net instead, or ask the user to pin the comment again on an updated preview.'

/** The same for several comments on one view. What holds for all is said once: there is room for a few thousand letters. */
export function buildCommentsAskPrompt(comments: readonly BoardComment[]): string {
  // The view of the first comment picks the tool for all, so the comments must share a view.
  const [first] = comments
  // None gives an empty string, and one gives the prompt for a single comment unchanged.
  if (!first || comments.length < 2) return comments.map(buildCommentAskPrompt).join('')
  return [
    `Review all ${comments.length} pinned board comments below in one request.`,
    `Look at each place with ${INSPECTION_TOOLS[first.anchor.view]}: give it the reference, the net or the coordinates nearby.`,
    'Call comment_answer separately for every comment id, so that each answer stays with its own pin. If the design does not tell, say so in the answer.',
    ...(comments.some(({ anchor }) => hasUnknownOrigin(anchor)) ? [UNKNOWN_ORIGIN] : []),
    ...comments.flatMap(({ id, question, anchor }, index) => [
      '',
      `--- Pin ${index + 1} ---`,
      `Comment id: ${id}`,
      `Anchor: ${commentAnchorLabel(anchor)}`,
      ...nearby(anchor),
      `Question: ${question}`,
    ]),
  ].join('\n')
}

/** What stands in the message field for the user to send. */
export function buildCommentsUserPrompt(comments: readonly BoardComment[]): string {
  const [first] = comments
  if (!first) return ''
  // The numbers follow the order of the list, as in buildCommentsAskPrompt, so both texts mean the
  // same pin by "2" when given the same comments.
  const paragraphs =
    comments.length === 1
      ? [
          `Please review this pinned comment: ${first.question}`,
          'Inspect the saved location, save the answer to this pin and explain anything that still needs checking.',
        ]
      : [
          `Please review these ${comments.length} pinned comments, save each answer to its own pin and explain anything that still needs checking.`,
          ...comments.map(({ question }, index) => `${index + 1}. ${question}`),
        ]
  return paragraphs.join('\n\n')
}
