import { line, type PathPoint, type Shape } from './shapes.ts'
import font from './stroke-font.json' with { type: 'json' }

/** A text as KiCad places it. */
export interface Text {
  text: string
  x: number
  y: number
  /** Degrees, counter-clockwise on the screen. */
  angle: number
  width: number
  height: number
  thickness: number
  mirrored: boolean
  italic: boolean
  /** Which side of the text stands at its place. */
  horizontal: 'left' | 'center' | 'right'
  vertical: 'top' | 'center' | 'bottom'
}

/** Heights in the font's own units. */
const CAPITAL = 21
const LINE_PITCH = 1.61
const OVERBAR = 26.8
const BAR_TRIM = 2.1
const ITALIC_SLANT = 1 / 8
/** Letters that stand higher or lower than others, of their size. */
const SMALL = 0.8
/** As KiCad has it: the height of a line, how far thick texts stand above their place and from the side that they begin at. */
const LINE_HEIGHT = 1.17
const RAISE = 0.052
const INDENT = 0.65

interface Glyph {
  advance: number
  strokes: [x: number, y: number][][]
}

const glyphs = new Map<string, Glyph>()

/** What the font doesn't know shows as a box, so that nobody takes the text for complete. */
const UNKNOWN = '24|5,0 5,21 19,21 19,0 5,0'
/** The same for the letters of East Asia, which are wider. */
const UNKNOWN_WIDE = '31|2,0 2,24 28,24 28,0 2,0'
const WIDE = /[\u3000-\u30ff\u3400-\u9fff\uac00-\ud7af\uff00-\uff60]/

function glyph(character: string): Glyph {
  let known = glyphs.get(character)
  if (!known) {
    const shapes = font.glyphs as Record<string, string>
    const base = character.normalize('NFKD').charAt(0)
    const [advance, ...strokes] = (
      shapes[character] ??
      shapes[base] ??
      (WIDE.test(character) ? UNKNOWN_WIDE : UNKNOWN)
    ).split('|')
    const point = (pair: string) => pair.split(',').map(Number) as [number, number]
    known = { advance: Number(advance), strokes: strokes.map((stroke) => stroke.split(' ').map(point)) }
    glyphs.set(character, known)
  }
  return known
}

interface Run {
  text: string
  /** Relative to the text's own size. */
  scale: number
  /** Above the baseline, in font units. */
  rise: number
  overbar: boolean
}

/** `~{RESET}` has a bar above, `^{2}` stands higher, `_{in}` lower. */
function runs(line: string): Run[] {
  const found: Run[] = []
  const open: Omit<Run, 'text'>[] = [{ scale: 1, rise: 0, overbar: false }]
  let text = ''
  const close = () => {
    if (text) found.push({ ...(open.at(-1) as Run), text })
    text = ''
  }
  for (let at = 0; at < line.length; at++) {
    const [mark, current] = [line.charAt(at), open.at(-1) as Run]
    if ('~^_'.includes(mark) && line.charAt(at + 1) === '{') {
      close()
      if (mark === '~') open.push({ ...current, overbar: true })
      else open.push({ ...current, scale: SMALL, rise: mark === '^' ? 6.08 : -2.32 })
      at++
    } else if (mark === '}' && open.length > 1) {
      close()
      open.pop()
    } else text += mark
  }
  close()
  return found
}

interface Line {
  advance: number
  strokes: [x: number, y: number][][]
}

function layOut(text: string): Line {
  const strokes: Line['strokes'] = []
  let advance = 0
  for (const run of runs(text)) {
    const from = advance
    for (const character of run.text) {
      const shape = glyph(character)
      for (const stroke of shape.strokes) {
        strokes.push(stroke.map(([x, y]) => [advance + x * run.scale, run.rise + y * run.scale]))
      }
      advance += shape.advance * run.scale
    }
    if (run.overbar)
      strokes.push([
        [from + BAR_TRIM, OVERBAR],
        [advance - BAR_TRIM, OVERBAR],
      ])
  }
  return { advance, strokes }
}

/** How much room a line of text takes, in millimetres. */
export function textWidth(text: string, width: number): number {
  return (layOut(text).advance * width) / CAPITAL
}

/** Of a text's width and of its height, as KiCad has them when it measures a text. */
const BETWEEN_LETTERS = 0.2
const SLACK = 0.17
const ABOVE_BAR = 1 / 6

/**
 * The room that KiCad gives a text, and where its middle lies: so far along the line and above the place of the text. Lines are
 * taken to be as thick as letters of this size usually have them.
 */
export function textRoom({ text, width, height, thickness, horizontal, vertical }: Omit<Text, 'x' | 'y' | 'angle'>) {
  const lines = text.split('\n')
  const length = Math.max(...lines.map((row) => textWidth(row, width))) - BETWEEN_LETTERS * width + 3 * thickness
  const letters = height + 3 * thickness
  const more = (lines.length - 1) * LINE_PITCH * height + (text.includes('~{') ? letters * ABOVE_BAR : 0)
  const up = (letters * (1 - SLACK) + more) / 2
  return {
    length,
    height: letters * (1 + SLACK) + more,
    along: { left: length / 2, center: 0, right: -length / 2 }[horizontal],
    above: { bottom: up, center: 0, top: -up }[vertical],
  }
}

/** The text with line ends where its words would leave the room that they have. */
export function wrapped(text: string, width: number, room: number): string {
  const fit = (row: string) => {
    const rows: string[] = []
    for (const word of row.split(' ')) {
      const longer = rows.length > 0 ? `${rows.at(-1)} ${word}` : word
      if (rows.length === 0 || textWidth(longer, width) > room) rows.push(word)
      else rows[rows.length - 1] = longer
    }
    return rows.join('\n')
  }
  return text.split('\n').map(fit).join('\n')
}

/** The lines of which a text consists. */
export function textShapes(text: Text): Shape[] {
  const lines = text.text
    .replace(/\n$/, '') // a last line end begins no further line
    .split('\n')
    .map(layOut)
  const angle = (-text.angle * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [scaleX, scaleY] = [text.width / CAPITAL, text.height / CAPITAL]
  const pitch = text.height * LINE_PITCH
  const below = { top: 1, center: 0.5, bottom: 0 }[text.vertical]
  const above = (1 - below) * (lines.length - 1) * pitch
  const first = text.height * (1 + 1 / CAPITAL - LINE_HEIGHT * (1 - below)) - text.thickness * RAISE - above
  const indent = text.thickness * { left: INDENT, center: 0, right: -INDENT }[text.horizontal]
  return lines.flatMap(({ advance, strokes }, index) => {
    const left = indent - advance * scaleX * { left: 0, center: 0.5, right: 1 }[text.horizontal]
    const baseline = first + index * pitch
    const place = ([glyphX, glyphY]: [number, number]): PathPoint => {
      const slant = text.italic ? glyphY * ITALIC_SLANT : 0
      const x = (left + (glyphX + slant) * scaleX) * (text.mirrored ? -1 : 1)
      const y = baseline - glyphY * scaleY
      return [text.x + x * cos - y * sin, text.y + x * sin + y * cos]
    }
    return strokes.map((stroke) => line(stroke.map(place), text.thickness))
  })
}
