import type { BoardLayers } from '@orvenix/model/board-layers'

type Layer = BoardLayers['layers'][number]

const LABELS: Record<string, string> = {
  'F.Cu': 'Top copper',
  'B.Cu': 'Bottom copper',
  'F.SilkS': 'Top silkscreen',
  'B.SilkS': 'Bottom silkscreen',
  'F.Mask': 'Top solder mask',
  'B.Mask': 'Bottom solder mask',
  'F.Paste': 'Top solder paste',
  'B.Paste': 'Bottom solder paste',
  'Edge.Cuts': 'Board outline',
}

export function boardLayerLabel(name: string): string {
  const inner = /^In(\d+)\.Cu$/.exec(name)
  return LABELS[name] ?? (inner ? `Inner ${inner[1]} copper` : name)
}

const COLOR = /(?:stroke|fill):\s*(#[\da-f]{6})/gi
const NO_COLORS = ['#000000', '#ffffff']

/** The colour in which most of a layer is drawn. */
export function boardLayerColor(svg: string): string {
  const counts = new Map<string, number>()
  for (const [, written = ''] of svg.matchAll(COLOR)) {
    const color = written.toLowerCase()
    if (!NO_COLORS.includes(color)) counts.set(color, (counts.get(color) ?? 0) + 1)
  }
  const [most] = [...counts].toSorted(([, a], [, b]) => b - a) // the first of those that are equal
  return most?.[0] ?? '#9baea5'
}

/** From the board's back to its front. What isn't part of the board, such as courtyards and notes, lies over all of it. */
const STACK = ['B.SilkS', 'B.Mask', 'B.Paste', 'B.Cu', 'inner', 'F.Cu', 'F.Paste', 'F.Mask', 'F.SilkS']

function depth(name: string): number {
  const inner = /^In(\d+)\.Cu$/.exec(name)
  const place = STACK.indexOf(inner ? 'inner' : name)
  return place < 0 ? STACK.length : place - Number(inner?.[1] ?? 0) / 100
}

/** What one begins with: a board shown with all of its layers can't be read. */
export const isLayerShownFirst = (name: string): boolean => /\.(Cu|SilkS)$/.test(name) || name === 'Edge.Cuts'

/** One drawing of all layers that aren't hidden, in the frame of the first. */
export function combineBoardLayers(layers: readonly Layer[], hidden: ReadonlySet<string>): string {
  const tag = /<svg[^>]*>/.exec(layers[0]?.svg ?? '')?.[0]
  if (!tag) return ''
  const shown = layers
    .filter(({ name }) => !hidden.has(name))
    .toSorted((a, b) => depth(a.name) - depth(b.name))
    .map(({ svg }) => `<g>${contentOf(svg)}</g>`)
  return `${tag}${shown.join('')}</svg>`
}

function contentOf(svg: string): string {
  const start = svg.indexOf('>', svg.indexOf('<svg')) + 1
  return svg.slice(start, svg.lastIndexOf('</svg>'))
}
