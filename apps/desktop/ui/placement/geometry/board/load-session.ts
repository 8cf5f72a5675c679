/*
 * Turns the text of a KiCad board or a saved session into a `PlacementSession`, or throws when it
 * can't become one. `readPlacement` picks the reader, then puts what either returns through the
 * same checks of places, count, name and parts. `loadSession` can also be called alone, so it
 * checks a stored session's shape and places itself before `readPart` reads geometry from the
 * nodes. Settings are validated last, once older distances have been turned into guidelines.
 */
import { geometry } from '@orvenix/common/kicad/footprint'
import { pose } from '@orvenix/common/kicad/pose'
import type { KicadList } from '@orvenix/common/kicad/tree'
import { record } from '@orvenix/common/record'
import { z } from 'zod'
import { EdgeAnchor } from './anchors.ts'
import { importBoard, withoutParts } from './import-board.ts'
import { MAX_PARTS, MAX_PLACEMENT_BYTES, type PlacementPart, type PlacementSession } from './session.ts'
import { validatePlacementSettings } from './settings.ts'

const SCHEMAS = ['placement-lab/v1', 'placement-lab/v2', 'placement-lab/v4', 'placement-lab/v5']
/** A list of more parts isn't even looked at. */
const FIRST_GATE = 10_000

const Rectangle = z.object({ x: z.number(), y: z.number(), w: z.number().positive(), h: z.number().positive() })
const Contours = z.array(z.array(z.tuple([z.number(), z.number()])).min(3)).min(1)
const ContourRoles = z.array(z.enum(['outer', 'hole']))
const Clearance = z.number().min(0).max(10)

/** What older sessions hold otherwise, or not at all. */
type StoredSession = Omit<PlacementSession, Settings> & Partial<Pick<PlacementSession, Settings>>
type Settings = 'clearance' | 'edgeClearance' | 'spacingGuidelines'

/** Reads a board or a saved session, whichever the text holds. */
export function readPlacement(text: string, fileName?: string): PlacementSession {
  if (text.length > MAX_PLACEMENT_BYTES) {
    throw new Error('This board is larger than 20 MB. Open a smaller board for placement editing.')
  }
  // A board's text starts with a parenthesis, a saved session with the brace of a JSON object,
  // with or without white space before it.
  const session = /^\s*\{/.test(text) ? loadSession(text) : importBoard(text, fileName)
  checkPlaces(session)
  // `loadSession` lets up to 10,000 parts through, so a session of 1,501 gets this message, while
  // one of 10,001 is refused there as no session at all.
  if (session.parts.length > MAX_PARTS) throw new Error('Placement currently supports up to 1,500 parts per board.')
  if (session.parts.length === 0) throw new Error('This board has no footprints to arrange.')
  if (typeof session.name !== 'string') throw new Error('The placement session has an invalid name.')
  checkParts(session.parts)
  return session
}

/** A stored session as it would be stored today. What follows from its footprints is read from them anew. */
export function loadSession(text: string): PlacementSession {
  // Nothing is certain yet: all that the type promises is looked at below, and names in `readPlacement`.
  const stored = record(JSON.parse(text)) as unknown as StoredSession | null
  if (!stored || !isSession(stored)) throw new Error('Not a Vurodizav Odi session.')
  checkPlaces(stored)
  if (new Set(stored.parts.map(({ id }) => id)).size < stored.parts.length) throw new Error('Duplicate part IDs.')
  const parts = stored.parts.map(readPart)
  const { contours, contourRoles, spacingGuidelines } = stored
  const { clearance = 0, edgeClearance = 0 } = stored as Partial<PlacementSession>
  if (contours !== undefined && !Contours.safeParse(contours).success) throw new Error('Invalid outline contours.')
  if (contourRoles !== undefined) {
    const roles = ContourRoles.safeParse(contourRoles).data
    // Roles pair with contours by position, so the counts must match. Without contours even an
    // empty list is refused, as 0 isn't `undefined`.
    if (!roles || roles.length !== contours?.length) throw new Error('Invalid contour roles.')
  }
  if (![clearance, edgeClearance].every((distance) => Clearance.safeParse(distance).success)) {
    throw new Error('Invalid clearance.')
  }
  // Older sessions enforced these distances.
  const isCurrent = stored.schema === 'placement-lab/v5'
  // A v4 session with clearance 0.5 and edge clearance 1 gets a courtyard of 0.5 and an edge of 1,
  // switched off. In v5 the two old fields no longer count.
  const guidelines = { enabled: false, courtyard: isCurrent ? 0 : clearance, edge: isCurrent ? 0 : edgeClearance }
  // The spread has to come first, so that the fields below replace the stored ones. It also
  // carries over reserved areas and net weights unchecked, which is why the settings are validated
  // afterwards.
  const session: PlacementSession = {
    ...stored,
    schema: 'placement-lab/v5',
    root: withoutParts(stored.root),
    parts,
    outlineInferred: Boolean(stored.outlineInferred),
    resized: Boolean(stored.resized),
    clearance: 0,
    edgeClearance: 0,
    spacingGuidelines: isCurrent && spacingGuidelines !== undefined ? spacingGuidelines : guidelines,
  }
  validatePlacementSettings(session)
  return session
}

function isSession({ schema, root, parts, outline }: StoredSession): boolean {
  if (!SCHEMAS.includes(schema) || !isTree(root) || root[0] !== 'kicad_pcb' || !isTree(outline)) return false
  return Array.isArray(parts) && parts.length <= FIRST_GATE
}

/**
 * Numbers in a tree are strings too, so a bare 1 makes it invalid. An empty list passes, and with
 * it an empty outline.
 */
const isTree = (value: unknown): value is KicadList =>
  Array.isArray(value) && value.every((element) => typeof element === 'string' || isTree(element))

/** A board may have texts where numbers belong, too. */
function checkPlaces({ parts, board }: StoredSession) {
  // `Number.isFinite` converts nothing: the text "5" fails, and so does `null`, which is what JSON
  // makes of NaN.
  const stands = (part: PlacementPart | null) =>
    part && isTree(part.node) && part.node[0] === 'footprint' && [part.x, part.y, part.angle].every(Number.isFinite)
  if (!parts.every(stands)) throw new Error('Invalid part in session.')
  if (!Rectangle.safeParse(board).success) throw new Error('Invalid board in session.')
}

function readPart(part: PlacementPart): PlacementPart {
  const { id, side, group, anchor, node } = part
  if ((side !== 'F' && side !== 'B') || typeof id !== 'string' || (group && typeof group !== 'string')) {
    throw new Error('Invalid part metadata.')
  }
  if (anchor !== undefined && !EdgeAnchor.safeParse(anchor).success) throw new Error('Invalid anchor.')
  // Position and angle stay as stored, since the part may have been moved away from where its node
  // puts it. Geometry is spread last and so replaces any stored pads or bounds.
  return { ...part, originalAngle: pose(node).angle, ...geometry(node) }
}

function checkParts(parts: PlacementPart[]) {
  const ids = new Set<string>()
  for (const { id, ref, value, footprint, locked, x, y, angle, bounds, pads } of parts) {
    // IDs are checked here again because those of an imported board haven't passed through
    // `loadSession`.
    if (typeof id !== 'string' || ids.has(id)) {
      throw new Error('The session contains duplicate or invalid part IDs.')
    }
    ids.add(id)
    if ([ref, value, footprint].some((text) => typeof text !== 'string') || typeof locked !== 'boolean') {
      throw new Error('The session contains invalid component metadata.')
    }
    const measures = [
      x,
      y,
      angle,
      ...Object.values(bounds),
      ...pads.flatMap((pad) => [pad.x, pad.y, pad.w, pad.h, pad.angle]),
    ]
    if (!measures.every(Number.isFinite)) throw new Error('The board contains invalid footprint geometry.')
  }
}
