import * as z from 'zod'
import { count, dateTime, someText } from './fields.ts'
import { PartEndpoint, PartLink } from './part-links.ts'
import { PinMapCheck } from './pin-map.ts'

// What the core service's board tools answer about the boards of a project, their revisions and how their parts connect.
// Boards go by the paths of their files, parts by their references. All lengths are millimetres, y downwards.

/** Around a part or a pad, in the units of its board's drawing. */
export const DrawingBounds = z.object({ minX: z.number(), minY: z.number(), maxX: z.number(), maxY: z.number() })
export type DrawingBounds = z.infer<typeof DrawingBounds>

/** Several pads may belong to one pin. */
export const BoardPad = z.object({ pin: z.string(), net: z.string().optional(), bounds: DrawingBounds })
export type BoardPad = z.infer<typeof BoardPad>

export const BoardPart = z.object({
  ref: someText,
  value: z.string().optional(),
  /** Library and name, with a colon between them. */
  footprint: z.string().optional(),
  layer: z.string().optional(),
  bounds: DrawingBounds,
  pads: z.array(BoardPad),
  nets: z.array(z.string()),
  /** Other boards or cables may be plugged in here. */
  connector: z.boolean().optional(),
})
export type BoardPart = z.infer<typeof BoardPart>

export const ProjectBoard = z.object({ path: someText, name: z.string() })
export type ProjectBoard = z.infer<typeof ProjectBoard>

/** The answer of "board_list". */
export const ProjectBoardList = z.object({ boards: z.array(ProjectBoard) })
export type ProjectBoardList = z.infer<typeof ProjectBoardList>

/** The answer of "board_view". */
export const BoardView = z.object({
  /** An SVG in which each part is marked, so that viewers can emphasise it. */
  drawing: z.string().optional(),
  parts: z.array(BoardPart),
  /** The revision beside which the drawing marks what is new or changed. */
  baseline: z.object({ ref: z.string(), label: z.string() }).optional(),
})
export type BoardView = z.infer<typeof BoardView>

/** Numbers of parts. */
export const ChangeCounts = z.object({ added: count, removed: count, moved: count, changed: count, renamed: count })
export type ChangeCounts = z.infer<typeof ChangeCounts>

export const TimelineEntry = z.object({
  /** Names the revision in other calls. */
  ref: someText,
  /** "worktree" for the board as it is now, "export" for one that was exported, "git" for a commit; there may be others. */
  kind: z.string(),
  title: z.string(),
  date: dateTime.optional(),
  /** Against the entry before; the first has none. */
  changes: ChangeCounts.optional(),
})
export type TimelineEntry = z.infer<typeof TimelineEntry>

/** The answer of "board_revision_timeline", the oldest first. */
export const BoardTimeline = z.object({
  entries: z.array(TimelineEntry),
  /** Whether there are older ones. */
  truncated: z.boolean().optional(),
  /** Why others can't be shown, a sentence each. */
  problems: z.array(z.string()).optional(),
})
export type BoardTimeline = z.infer<typeof BoardTimeline>

export const PartChange = z.object({
  kind: z.enum(['added', 'removed', 'moved', 'changed', 'renamed']),
  /** The part on the older board; an added one has none. */
  fromRef: z.string().optional(),
  /** The part on the newer board; a removed one has none. */
  toRef: z.string().optional(),
  /** How far it has moved. */
  distance: z.number().optional(),
  /** Where a moved part was and where it is, in board millimetres. */
  places: z.object({ from: z.tuple([z.number(), z.number()]), to: z.tuple([z.number(), z.number()]) }).optional(),
  /** Pins with another net, such as "3: VCC → GND". */
  pins: z.array(z.string()).optional(),
  /** What a removed part was: its value, footprint, place and nets, as somebody needs them who wants it back. */
  was: z.string().optional(),
  /** What has changed, in a few words each. */
  reasons: z.array(z.string()),
})
export type PartChange = z.infer<typeof PartChange>

/** A connection to a part that has changed. */
export const LinkImpact = z.object({ linkId: someText, changedRef: someText, peer: PartEndpoint })
export type LinkImpact = z.infer<typeof LinkImpact>

export const ComparedRevision = z.object({
  label: z.string(),
  /** Of the board's outline, if it has one. */
  size: z.object({ width: z.number(), height: z.number() }).optional(),
  /** As that of `BoardView`; each part's role is what has happened to it. */
  drawing: z.string().optional(),
  parts: z.array(BoardPart),
})
export type ComparedRevision = z.infer<typeof ComparedRevision>

/** The answer of "board_revision_compare". */
export const RevisionComparison = z.object({
  summary: ChangeCounts,
  changes: z.array(PartChange),
  copper: z.object({ tracksAdded: count, tracksRemoved: count }),
  impacts: z.array(LinkImpact).optional(),
  from: ComparedRevision,
  to: ComparedRevision,
})
export type RevisionComparison = z.infer<typeof RevisionComparison>

/** The answer of "board_revision_save". */
export const RevisionSaved = z.object({
  /** False when the board had been saved like this before. */
  created: z.boolean(),
})
export type RevisionSaved = z.infer<typeof RevisionSaved>

/** A saved connection, and how it stands beside the boards as they are now. */
export const ListedPartLink = z.object({
  ...PartLink.shape,
  state: z.enum(['current', 'needs-review', 'missing']),
  /** Why it isn't current. */
  reasons: z.array(z.string()),
  check: PinMapCheck,
})
export type ListedPartLink = z.infer<typeof ListedPartLink>

/** A connection that is declared elsewhere: "mechanical" with the enclosure, "assembly" with the boards. */
export const DeclaredPartLink = z.object({ id: someText, a: PartEndpoint, b: PartEndpoint, source: z.string() })
export type DeclaredPartLink = z.infer<typeof DeclaredPartLink>

/** The answer of "connection_list". */
export const PartLinkList = z.object({
  links: z.array(ListedPartLink),
  /** Without those that are saved as well. */
  declared: z.array(DeclaredPartLink),
  /** Why others can't be told, a sentence each. */
  problems: z.array(z.string()).optional(),
})
export type PartLinkList = z.infer<typeof PartLinkList>

/** Two parts that may belong together, as they share names of signals. */
export const PartLinkSuggestion = z.object({
  id: z.string().optional(),
  a: PartEndpoint,
  b: PartEndpoint,
  sharedNets: z.array(z.object({ net: z.string() })),
})
export type PartLinkSuggestion = z.infer<typeof PartLinkSuggestion>

/** The answer of "connection_suggest", the likeliest first. */
export const PartLinkSuggestions = z.object({ suggestions: z.array(PartLinkSuggestion) })
export type PartLinkSuggestions = z.infer<typeof PartLinkSuggestions>
