import type { EnclosureBoardInput } from '@orvenix/model/enclosure-fit'
import { defaultEnclosureDesign } from '../../apps/desktop/ui/enclosure/geometry/default-design.ts'
import { selectEnclosureBoards } from '../../apps/desktop/ui/enclosure/geometry/design-boards.ts'
import { options } from '../../apps/desktop/ui/enclosure/geometry/layout/board-options.ts'
import { layoutChoices } from '../../apps/desktop/ui/enclosure/geometry/layout/layout-choices.ts'
import { BoardPlacer } from '../../apps/desktop/ui/enclosure/geometry/layout/place-boards.ts'
import { spacingFor } from '../../apps/desktop/ui/enclosure/geometry/layout/spacing.ts'
import { compare, type Peers } from '../compare.ts'

const GAP = 3

/** Boards are placed in a case once, and then in cases of all sizes, for every goal, with the cables between them. */
export default async function arrangeBoards(peers: Peers) {
  for (const count of [2, 6, 20]) {
    const boards = Array.from({ length: count }, (_, index) => ({
      width: 20 + ((index * 37) % 60),
      height: 15 + ((index * 53) % 45),
    }))
    const area = boards.reduce((sum, { width, height }) => sum + (width + GAP) * (height + GAP), 0)
    const side = Math.ceil(Math.sqrt(area) * 1.3) + 30
    const [design, inputs] = project(boards, 0)
    const spacing = spacingFor(design, 'compact')
    const turned = inputs.map((board) => options(design, board, spacing.margin, false))
    const placer = new BoardPlacer(design, turned, spacing)
    const order = boards
      .map(({ width, height }, index) => ({ index, size: width * height }))
      .toSorted((a, b) => b.size - a.size)
      .map(({ index }) => index)
    if (!placer.place(order, side, side)) throw new Error('The boards have no room.')
    await compare(`One attempt at arranging ${count} boards`, {
      floor: { 'shelves in a case of any size': () => shelves(boards, side) },
      ours: { 'ui/enclosure/geometry/layout': () => placer.place(order, side, side) },
      peers: peers['packers']?.(boards, side, GAP) ?? {},
    })
  }

  for (const count of [6, 20]) {
    const boards = Array.from({ length: count }, (_, index) => ({
      width: 40 + ((index * 37) % 60),
      height: 35 + ((index * 53) % 45),
    }))
    const [design, inputs] = project(boards, 200)
    const request = { design, boards: inputs }
    const found = layoutChoices(request).map(({ proposal }) => proposal?.search.feasible ?? 0)
    await compare(`Layouts of ${count} boards with 5 cables for all goals, of which ${found.join(', ')} fit`, {
      floor: { 'the boards copied to the worker': () => structuredClone(request) },
      ours: { 'ui/enclosure/geometry/layout': () => layoutChoices(request) },
      rounds: 3,
    })
  }
}

interface Size {
  width: number
  height: number
}

/** The quickest way to arrange boxes: in rows, each as high as its first. */
function shelves(boards: Size[], width: number) {
  let [x, y, next] = [0, 0, 0]
  return boards
    .toSorted((a, b) => b.height - a.height)
    .map((board) => {
      if (x + board.width > width) [x, y] = [0, next]
      if (x === 0) next = y + board.height + GAP
      const place = { x, y }
      x += board.width + GAP
      return place
    })
}

/** With parts, each board has a socket in the wall and two tall connectors, which a chain of cables joins. */
function project(boards: Size[], parts: number) {
  const paths = boards.map((_, index) => `${index}.kicad_pcb`)
  const chosen = selectEnclosureBoards(defaultEnclosureDesign(null), paths)
  const connections = paths.slice(0, parts > 0 ? 5 : 0).map((boardPath, index) => ({
    id: `${index}`,
    from: { boardPath, ref: 'J1' },
    to: { boardPath: paths[(index + 1) % paths.length]!, ref: 'J2' },
    length: 600,
    slack: 10,
    routing: { diameter: 2, bendRadius: 3 },
  }))
  const inputs = chosen.boards.map((placement, index): EnclosureBoardInput => {
    const { width, height } = boards[index]!
    const connectors = parts > 0 ? connectorsOn(width, height) : []
    const components = Array.from({ length: parts }, (_, part) =>
      partAt(`R${part}`, 3 + ((part * 97) % (width - 6)), 3 + ((part * 61) % (height - 6)), 1, 1 + (part % 3)),
    ).filter(({ x, y }) => connectors.every((one) => Math.hypot(one.x - x, one.y - y) > 9))
    const features = {
      pcbRevision: '',
      thicknessMm: 1.6,
      outline: { minX: 0, minY: 0, maxX: width, maxY: height, widthMm: width, heightMm: height },
      holes: [],
      components: [...components, ...connectors.map(({ ref, x, y, heightMm }) => partAt(ref, x, y, 3, heightMm))],
      connectors,
    }
    return { placement, features }
  })
  return [{ ...chosen, connections }, inputs] as const
}

const partAt = (ref: string, x: number, y: number, reach: number, heightMm: number) => ({
  ref,
  x,
  y,
  bounds: { minX: x - reach, minY: y - reach, maxX: x + reach, maxY: y + reach },
  heightMm,
  bottom: false,
})

function connectorsOn(width: number, height: number) {
  const connector = (ref: string, x: number, y: number, edge: 'minX' | 'minY' | 'maxY', heightMm: number) => {
    const { bounds } = partAt(ref, x, y, 3, heightMm)
    return { ref, footprint: ref === 'J0' ? 'USB_C' : 'PH', x, y, edge, widthMm: 6, heightMm, bounds }
  }
  return [
    connector('J0', 3, height / 2, 'minX', 3),
    connector('J1', width - 4, 4, 'minY', 14),
    connector('J2', width - 4, height - 4, 'maxY', 14),
  ]
}
