import type { Area, Place, Wire } from './figure.ts'

const WAYS: Place[] = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
]
/** In squares: a bend is worth this much more way, a crossing this much. */
const [BEND, CROSSING] = [3, 8]

interface Crossed {
  net: string
  /** Runs along x or y here, or ends or bends. */
  along: 0 | 1 | 'node'
}

/** A* on a sheet: draws wires around everything that stands there. */
export class WireMap {
  readonly #taken = new Set<string>()
  readonly #wires = new Map<string, Crossed>()
  readonly #pins = new Map<string, string>()
  readonly #room: [left: number, top: number, right: number, bottom: number]

  constructor(areas: Area[], wires: Wire[], pins: { net: string; at: Place }[]) {
    const boxes = areas.map(({ box }) => box)
    this.#room = [
      Math.floor(Math.min(...boxes.map(([left]) => left))) - 3,
      Math.floor(Math.min(...boxes.map(([, top]) => top))) - 3,
      Math.ceil(Math.max(...boxes.map(([, , right]) => right))) + 3,
      Math.ceil(Math.max(...boxes.map(([, , , bottom]) => bottom))) + 3,
    ]
    for (const {
      box: [left, top, right, bottom],
      net,
    } of areas) {
      if (net !== undefined) continue
      for (let x = Math.ceil(left - 0.3); x <= right + 0.3; x++) {
        for (let y = Math.ceil(top - 0.3); y <= bottom + 0.3; y++) this.#taken.add(`${x},${y}`)
      }
    }
    for (const wire of wires) this.#lay(wire)
    for (const { net, at } of pins) {
      this.#pins.set(at.join(), net)
      this.#taken.delete(at.join())
    }
  }

  #lay({ net, from, to }: Wire) {
    const [dx, dy] = [Math.sign(to[0] - from[0]), Math.sign(to[1] - from[1])]
    for (let [x, y] = from; ; x += dx, y += dy) {
      const isEnd = (x === from[0] && y === from[1]) || (x === to[0] && y === to[1])
      const known = this.#wires.get(`${x},${y}`)
      this.#wires.set(`${x},${y}`, { net, along: isEnd || known ? 'node' : dx !== 0 ? 0 : 1 })
      if (x === to[0] && y === to[1]) break
    }
  }

  /** The places that a net's wires pass. */
  placesOf(net: string): Place[] {
    return [...this.#wires].flatMap(([key, wire]) => (wire.net === net ? [key.split(',').map(Number) as Place] : []))
  }

  /** Joins a pin's end to one of some places; nothing when there is no way that is cheap enough. */
  join(net: string, from: Place, way: Place, to: Place[], most: number): { wires: Wire[]; cost: number } | undefined {
    const goals = new Set(to.map((place) => place.join()))
    const estimate = (x: number, y: number) =>
      Math.min(...to.map(([goalX, goalY]) => Math.abs(goalX - x) + Math.abs(goalY - y)))
    const first = WAYS.findIndex(([x, y]) => x === way[0] && y === way[1])
    interface Step {
      x: number
      y: number
      way: number
      cost: number
      guess: number
      before?: Step
    }
    const open: Step[] = [{ x: from[0], y: from[1], way: first, cost: 0, guess: 0 }]
    const best = new Map<string, number>()
    while (open.length > 0) {
      let next = 0
      for (let index = 1; index < open.length; index++)
        if ((open[index] as Step).guess < (open[next] as Step).guess) next = index
      const [step] = open.splice(next, 1) as [Step]
      if (step.guess > most) return undefined
      const here = `${step.x},${step.y}`
      if (goals.has(here)) {
        const wires = straight(net, step)
        for (const wire of wires) this.#lay(wire)
        return { wires, cost: step.cost }
      }
      const crossed = this.#wires.get(here)
      for (const [index, [dx, dy]] of WAYS.entries()) {
        if (index === (step.way + 2) % 4) continue
        // Over another wire only straight on.
        if (crossed && crossed.net !== net && index !== step.way) continue
        const [x, y] = [step.x + dx, step.y + dy]
        if (x < this.#room[0] || y < this.#room[1] || x > this.#room[2] || y > this.#room[3]) continue
        const key = `${x},${y}`
        const isGoal = goals.has(key)
        const pin = this.#pins.get(key)
        if ((pin !== undefined && pin !== net) || (this.#taken.has(key) && !isGoal)) continue
        const other = this.#wires.get(key)
        const isCrossing = other !== undefined && other.net !== net
        if (isCrossing && (other.along === 'node' || other.along === index % 2)) continue
        const cost = step.cost + 1 + (index === step.way ? 0 : BEND) + (isCrossing ? CROSSING : 0)
        const state = `${key},${index}`
        if (cost >= (best.get(state) ?? Infinity)) continue
        best.set(state, cost)
        open.push({ x, y, way: index, cost, guess: cost + estimate(x, y), before: step })
      }
    }
    return undefined
  }
}

function straight(net: string, last: { x: number; y: number; way: number; before?: unknown }): Wire[] {
  type Step = { x: number; y: number; before?: Step }
  const places: Place[] = []
  for (let step = last as Step | undefined; step; step = step.before) places.push([step.x, step.y])
  const corners = places.filter((place, index) => {
    const [before, after] = [places[index - 1], places[index + 1]]
    return (
      !before ||
      !after ||
      !((before[0] === place[0] && after[0] === place[0]) || (before[1] === place[1] && after[1] === place[1]))
    )
  })
  return corners.slice(1).map((to, index) => ({ net, from: corners[index] as Place, to }))
}
