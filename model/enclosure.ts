import * as z from 'zod'
import { text } from './fields.ts'
import { EnclosurePath } from './paths.ts'

// Lengths are millimetres, angles degrees. x and y lie in the plan, z grows upwards from the enclosure's underside.

/** Users read these messages beside the field's name. */
function between(min: number, max: number) {
  const error = `Use a number from ${min} to ${max}`
  return z.number({ error }).min(min, { error }).max(max, { error })
}

function above0(max: number) {
  const error = `Use a number above 0, at most ${max}`
  return z.number({ error }).positive({ error }).max(max, { error })
}

export const coordinate = between(-10_000, 10_000)

export const size = above0(2000)

export const vec3 = z.tuple([coordinate, coordinate, coordinate])

export const EnclosurePoint = z.object({ x: coordinate, y: coordinate })
export type EnclosurePoint = z.infer<typeof EnclosurePoint>

/** A side of the case or of a board. */
export const edge = z.enum(['minX', 'maxX', 'minY', 'maxY'])
export type Edge = z.infer<typeof edge>

/** Where a dimension came from. */
export const dimensionEvidence = z.object({
  kind: z.enum(['estimate', 'datasheet', 'measured']),
  reference: text(0, 500).optional(),
})
export type DimensionEvidence = z.infer<typeof dimensionEvidence>

/** A named box; `x`, `y` and `z` are its lowest corner. */
export const MechanicalBoxSchema = z.object({
  name: text(1, 80),
  x: coordinate,
  y: coordinate,
  z: coordinate,
  width: size,
  depth: size,
  height: size,
})
export type MechanicalBox = z.infer<typeof MechanicalBoxSchema>

const reference = text(1, 500)
const shape = z.enum(['rectangle', 'rounded'])

/** An existing case file; `scale` turns its units into millimetres. */
const CaseSource = z.object({ path: EnclosurePath, scale: above0(10_000), position: vec3, rotation: vec3 })

/** The inside of the case, from its lowest corner, and how thick the shell is. */
const Space = z.object({
  x: coordinate,
  y: coordinate,
  width: size,
  depth: size,
  height: size,
  wall: between(0.5, 20),
  floor: between(0.5, 20),
  lid: between(0.5, 20),
  clearance: between(0, 20),
})

/** `z` is the height of the board's underside. */
export const BoardPlacement = z.object({
  path: EnclosurePath,
  x: coordinate,
  y: coordinate,
  z: coordinate,
  rotation: between(-360, 360),
  locked: z.boolean().optional(),
})
export type BoardPlacement = z.infer<typeof BoardPlacement>

/** How one connector is reached. */
const PortAccess = z.object({
  boardPath: EnclosurePath,
  ref: reference,
  access: z.enum(['external', 'internal']),
  /** The board's side to which the connector points. */
  face: edge.optional(),
  /** The case's side through which it is reached. */
  wall: edge.optional(),
  aperture: z
    .object({ width: size, height: size, shape: shape.optional(), evidence: dimensionEvidence.optional() })
    .optional(),
  /** The plug: its body outside the wall, how far its tip reaches in, and how much room inserting it takes. */
  plug: z
    .object({
      width: size,
      height: size,
      depth: size,
      reach: between(0, 200),
      travel: between(0, 200).optional(),
      evidence: dimensionEvidence.optional(),
    })
    .optional(),
})
export type PortAccess = z.infer<typeof PortAccess>

const CableEnd = z.object({ boardPath: EnclosurePath, ref: reference })

const Cable = z.object({
  id: text(1, 80),
  from: CableEnd,
  to: CableEnd,
  length: size,
  slack: between(0, 1000),
  routing: z.object({ diameter: between(0.1, 50), bendRadius: between(0.1, 100) }).optional(),
})
export type Cable = z.infer<typeof Cable>

const Closure = z.object({
  kind: z.enum(['lift-off', 'screws']),
  screwDiameter: between(1, 6),
  screwLength: between(3, 40),
  /** The hole into which the screw cuts. */
  pilotDiameter: between(0.5, 6),
  /** The hole through which the screw passes. */
  clearanceDiameter: between(1, 8),
  bossDiameter: between(5, 20),
})

const Holder = z.object({ boardPath: EnclosurePath, kind: z.enum(['corner-clamps', 'edge-clamps']) })

/** A post on the floor that holds a board. */
const Mount = EnclosurePoint.extend({
  /** The hole in the post. */
  diameter: between(0.5, 20),
  outer: between(1, 40),
  height: between(0.5, 100),
  boardPath: EnclosurePath.optional(),
  holeId: reference.optional(),
  headDiameter: between(0.5, 40).optional(),
  headHeight: between(0.1, 20).optional(),
  screwDiameter: between(0.5, 20).optional(),
  screwLength: between(0.5, 100).optional(),
}).refine((mount) => mount.outer > mount.diameter, { error: 'Mount diameter must leave a wall around the hole' })

/** A cut-out in a wall: `offset` is its centre along the wall, `z` its lower edge. */
const Opening = z.object({
  name: text(1, 80),
  shape: shape.optional(),
  wall: edge,
  offset: coordinate,
  z: coordinate,
  width: size,
  height: size,
  boardPath: EnclosurePath.optional(),
  ref: reference.optional(),
  /** Moves with its board. */
  followBoard: z.boolean().optional(),
})

/** Only at the project's root. */
export const ENCLOSURE_DESIGN_PATH = 'enclosure-design.json'
/** The case that was built last, with its boards as they were then. */
export const ENCLOSURE_ARCHIVE_PATH = 'exports/enclosure.zip'

/** A printable case around the boards of a project, or the boards' places in an existing case. */
export const MechanicalDesignSchema = z
  .object({
    version: z.literal(1),
    mode: z.enum(['generated', 'imported']),
    confirmed: z.boolean(),
    source: CaseSource.nullable(),
    space: Space,
    boards: z.array(BoardPlacement).max(20),
    portAccess: z.array(PortAccess).max(500).optional(),
    connections: z.array(Cable).max(100).optional(),
    /** Around connector openings; absent: 0.4. */
    openingClearance: between(0, 5).optional(),
    /** The assumed largest error of each surface that meets another. */
    fitAllowance: between(0, 0.5).optional(),
    detailedFit: z.boolean().optional(),
    assemblyCheck: z.boolean().optional(),
    /** The largest outside size, such as a printer's bed. */
    layoutLimit: z.object({ width: size, depth: size }).optional(),
    closure: Closure.optional(),
    holders: z
      .array(Holder)
      .max(20)
      .refine((holders) => allDiffer(holders.map((holder) => holder.boardPath)), {
        error: 'Choose one holder per board',
      })
      .optional(),
    obstacles: z.array(MechanicalBoxSchema).max(100),
    mounts: z.array(Mount).max(100),
    openings: z.array(Opening).max(100),
  })
  .refine((design) => design.mode === 'generated' || design.source !== null, {
    error: 'Choose the enclosure file first',
  })
  .refine((design) => allDiffer(design.boards.map((board) => normalized(board.path))), {
    error: 'Include each PCB file only once in the enclosure',
  })
export type EnclosureDesign = z.infer<typeof MechanicalDesignSchema>

/** By how much two surfaces that meet may miss each other. */
export const matingAllowance = ({ fitAllowance = 0 }: Pick<EnclosureDesign, 'fitAllowance'>): number => 2 * fitAllowance

function allDiffer(texts: string[]): boolean {
  return new Set(texts).size === texts.length
}

/** "./a//b" and "a/b" name one file. */
function normalized(path: string): string {
  return path
    .split('/')
    .filter((segment) => segment !== '' && segment !== '.')
    .join('/')
}
