import { distanceToBox } from '@orvenix/common/polygons'
import type { BoardPart, DrawingBounds } from '@orvenix/model/board-workspace'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'

// Finds parts and pads on a board's drawing by their places, and emphasises them by a style that is put into its text.

/** The pin whose pad lies under the point, else the nearest within reach. */
export function hitTestBoardPad({ pads }: Pick<BoardPart, 'pads'>, point: Point, reach = 0.4): string | null {
  let [found, nearest]: [string | null, number] = [null, reach]
  for (const { pin, bounds } of pads) {
    const distance = distanceToBox(bounds, point.x, point.y)
    if (distance === 0) return pin
    if (distance <= nearest) [found, nearest] = [pin, distance]
  }
  return found
}

/** The smallest part that holds the point, else the nearest within reach. */
export function hitTestBoardPart<Part extends Pick<BoardPart, 'bounds'>>(
  parts: readonly Part[],
  point: Point,
  reach = 1,
): Part | null {
  let [holding, smallest]: [Part | null, number] = [null, Infinity]
  let [near, nearest]: [Part | null, number] = [null, reach]
  for (const part of parts) {
    const { minX, minY, maxX, maxY } = part.bounds
    const distance = distanceToBox(part.bounds, point.x, point.y)
    const area = (maxX - minX) * (maxY - minY)
    if (distance === 0 && area < smallest) [holding, smallest] = [part, area]
    if (distance > 0 && distance <= nearest) [near, nearest] = [part, distance]
  }
  return holding ?? near
}

export interface HighlightOptions {
  /** Parts to emphasise. */
  refs?: readonly string[]
  /** What has happened to the parts that aren't dimmed. */
  roles?: readonly string[]
  /** What to show of the board, with some room around it. */
  focus?: DrawingBounds | undefined
  /** On the emphasised parts. */
  mappedPins?: readonly string[]
  activePin?: string
}

const SELECTED = '#2563eb'

/** The same drawing with its parts dimmed, emphasised or brought near. */
export function highlightBoardDrawing(svg: string, options: HighlightOptions): string {
  const { refs = [], roles = [], focus } = options
  if (refs.length === 0 && roles.length === 0 && !focus) return svg
  const style = `<style><![CDATA[${rules(options).join('')}]]></style>`
  // Through functions: a "$&" in a reference would bring the replaced text back.
  const styled = svg.replace(/<svg\b[^>]*>/, (tag) => tag + style)
  return focus
    ? styled.replace(/(<svg\b[^>]*?\sviewBox=")[^"]*/, (_all, start: string) => start + boxAround(focus))
    : styled
}

function rules({ refs = [], roles = [], mappedPins = [], activePin }: HighlightOptions): string[] {
  if (refs.length === 0 && roles.length === 0) return []
  return [
    '.bp-part{opacity:0.3}',
    ...roles.map((role) => `.bp-part[data-role="${cssString(role)}"]{opacity:1}`),
    ...refs.flatMap((ref) => {
      const part = `.bp-part[data-ref="${cssString(ref)}"]`
      const pad = (pin: string) => `${part} .bp-pad[data-pin="${cssString(pin)}"]`
      return [
        `${part}{opacity:1}`,
        `${part} .bp-body{stroke:${SELECTED};stroke-width:0.3;fill:${SELECTED};fill-opacity:0.18}`,
        `${part} .bp-pad{fill:${SELECTED}}`,
        `${part} .bp-label{fill:#1e3a8a}`,
        `${part} .bp-pin{display:inline}`,
        ...mappedPins.map((pin) => `${pad(pin)}{fill:#16a34a}`),
        ...(activePin === undefined ? [] : [`${pad(activePin)}{fill:#ea580c;stroke:#7c2d12;stroke-width:0.12}`]),
      ]
    }),
  ]
}

/** What any name becomes between the quotes of a selector, so that it ends neither them nor the style. */
const cssString = (value: string) =>
  value
    .replace(/["\\]/g, (character) => `\\${character}`)
    .replaceAll('<', '\\3c ')
    .replaceAll('>', '\\3e ')
    .replace(/\r\n|[\n\r\f]/g, ' ')

const ROOM = 8
const LEAST = { width: 16, height: 12 }

function boxAround({ minX, minY, maxX, maxY }: DrawingBounds): string {
  const width = Math.max(maxX - minX + ROOM, LEAST.width)
  const height = Math.max(maxY - minY + ROOM, LEAST.height)
  return [(minX + maxX - width) / 2, (minY + maxY - height) / 2, width, height].join(' ')
}
