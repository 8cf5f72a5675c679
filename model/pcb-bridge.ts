/**
 * What the PCB bridge and the core service say to each other. The bridge is a program of its own that runs KiCad
 * sessions, compiles circuit sources into boards and routes them. Names end in their unit: Mm, Nm, Ms.
 */
import * as z from 'zod'
import { count, point } from './fields.ts'

const tally = z.number().default(0)
const log = z.array(z.string()).default([])
const positive = z.number().positive()
const notNegative = z.number().min(0)

// Health and sessions

/** One KiCad session of the bridge. */
export const QkPcbSession = z.object({
  id: z.string(),
  state: z.string(),
  /** The project or board file that the session has open. */
  path: z.string().nullable().default(null),
  /** The socket for direct requests to the session. */
  socketPath: z.string().optional(),
  /** Ties requests to exactly this KiCad process. */
  kicadToken: z.string().nullish(),
})
export type QkPcbSession = z.infer<typeof QkPcbSession>

const toolState = z.object({ ok: z.boolean(), reason: z.string().optional() })

export const QkPcbHealth = z.object({
  ok: z.boolean(),
  name: z.string().optional(),
  pid: z.int().optional(),
  /** The run identifier that the bridge was started with. */
  runtimeId: z.string().nullish(),
  /** The process that owns the bridge. */
  ownerPid: z.int().nullish(),
  kicadCli: z.string().optional(),
  kicadCliExists: z.boolean().optional(),
  /** The projects folder that the bridge works in. */
  workspaceRoot: z.string().optional(),
  capacityRouter: toolState.extend({ name: z.string().optional() }).optional(),
  /** The bridge's built-in router, called "js" in requests. */
  jsAutorouter: toolState.extend({ module: z.string().optional() }).optional(),
  sessions: z.array(QkPcbSession).default([]),
  compile: z.object({ frontends: z.array(z.string()).default([]) }).optional(),
  freerouting: toolState.extend({ jar: z.string().optional(), java: z.string().optional() }).optional(),
})
export type QkPcbHealth = z.infer<typeof QkPcbHealth>

// Compiling a circuit source into a board

export const QkPcbDiagnostic = z.object({
  severity: z.enum(['error', 'warning']),
  /** The compile stage that reports it. */
  stage: z.string(),
  message: z.string(),
  code: z.string().optional(),
  file: z.string().optional(),
  line: z.number().optional(),
  column: z.number().optional(),
})
export type QkPcbDiagnostic = z.infer<typeof QkPcbDiagnostic>

export const QkPcbCompileCounts = z.object({
  components: tally,
  nets: tally,
  footprintsAdded: tally,
  footprintsPlaced: tally,
  /** Free vias and cutouts of a board blank, drawn with the outline. */
  viasAdded: tally,
  holesAdded: tally,
})
export type QkPcbCompileCounts = z.infer<typeof QkPcbCompileCounts>

export const QkPcbCompileResult = z.object({
  ok: z.boolean(),
  diagnostics: z.array(QkPcbDiagnostic).default([]),
  counts: QkPcbCompileCounts.prefault({}),
  netlistPath: z.string().optional(),
  durationMs: tally,
})
export type QkPcbCompileResult = z.infer<typeof QkPcbCompileResult>

export const QkPcbCompileSource = z.object({
  /** The frontend that reads the source. */
  kind: z.string(),
  /** Texts by file name. */
  files: z.record(z.string(), z.string()),
  entrypoint: z.string(),
})
export type QkPcbCompileSource = z.infer<typeof QkPcbCompileSource>

export const QkPcbBoardRules = z.object({
  clearanceMm: z.number().optional(),
  trackWidthMm: z.number().optional(),
  viaDiameterMm: z.number().optional(),
  viaDrillMm: z.number().optional(),
})
export type QkPcbBoardRules = z.infer<typeof QkPcbBoardRules>

/** The board to build. */
export const QkPcbBoardSpec = z.object({
  outline: z.array(point).optional(),
  widthMm: z.number().optional(),
  heightMm: z.number().optional(),
  copperLayers: z.number().optional(),
  rules: QkPcbBoardRules.optional(),
  vias: z.array(point.extend({ diameterMm: z.number().optional(), drillMm: z.number().optional() })).optional(),
  holes: z.array(point.extend({ diameterMm: z.number() })).optional(),
  placements: z.array(z.object({ ref: z.string(), position: point })).optional(),
})
export type QkPcbBoardSpec = z.infer<typeof QkPcbBoardSpec>

export const QkPcbCompileRequest = z.object({
  source: QkPcbCompileSource,
  /** Where to create the KiCad project when the session was made without a path; ignored otherwise. */
  project: z.object({ path: z.string() }).optional(),
  board: QkPcbBoardSpec.optional(),
  /** "preserve", also when absent, keeps compatible copper; "clean" removes routed copper first. */
  rebuild: z.enum(['preserve', 'clean']).optional(),
  /** How existing footprints are matched to components. */
  matchMode: z.enum(['reference', 'uuid']).optional(),
  deleteExtraFootprints: z.boolean().optional(),
  updateFootprints: z.boolean().optional(),
  autoplace: z.boolean().optional(),
  /** Absent means true: every later step reads the saved file. */
  save: z.boolean().optional(),
  netlistPath: z.string().optional(),
  message: z.string().optional(),
})
export type QkPcbCompileRequest = z.infer<typeof QkPcbCompileRequest>

/** The last three are final. */
export const QkPcbCompileJobState = z.enum([
  'queued',
  'frontend',
  'validating',
  'checking',
  'cleaning',
  'outlining',
  'importing',
  'placing',
  'schematic',
  'parity',
  'saving',
  'done',
  'failed',
  'cancelled',
])
export type QkPcbCompileJobState = z.infer<typeof QkPcbCompileJobState>

export const QkPcbCompileJob = z.object({
  id: z.string(),
  state: QkPcbCompileJobState,
  frontend: z.string().optional(),
  startedAt: z.string().optional(),
  finishedAt: z.string().optional(),
  log,
  /** Present when the compiler itself ended the job, well or badly. */
  result: QkPcbCompileResult.optional(),
  /** What failed around the compiler, such as a KiCad session that is gone. */
  error: z.string().optional(),
  /** The document's revision after the job. */
  revision: z.number().optional(),
  removedCopper: z.object({ tracks: z.number(), vias: z.number() }).optional(),
  /** Where the new schematic was kept when its rule check failed and the old one was restored. */
  rejectedSchematicPath: z.string().optional(),
})
export type QkPcbCompileJob = z.infer<typeof QkPcbCompileJob>

// Routing

export const QkPcbRouteProgress = z.looseObject({
  phase: z.string().optional(),
  /** 0 to 100 within the phase. */
  percent: z.number().optional(),
  message: z.string().optional(),
  pass: z.number().optional(),
  routed: z.number().optional(),
  total: z.number().optional(),
  violations: z.number().optional(),
})
export type QkPcbRouteProgress = z.infer<typeof QkPcbRouteProgress>

/** The last three are final. */
export const QkPcbRouteJobState = z.enum([
  'queued',
  'saving',
  'filling',
  'extracting',
  'routing',
  'applying',
  'done',
  'failed',
  'cancelled',
])
export type QkPcbRouteJobState = z.infer<typeof QkPcbRouteJobState>

/** One connection that stayed open. */
export const QkPcbRouteUnrouted = z.object({ net: z.string(), from: point, to: point })
export type QkPcbRouteUnrouted = z.infer<typeof QkPcbRouteUnrouted>

/** One piece of copper that the router produced. */
export const QkPcbRouteGeometry = z.object({
  kind: z.enum(['trace', 'via']),
  id: z.string(),
  /** KiCad's number of the board layer, -1 for a through via. */
  layer: z.int(),
  net: z.int(),
  netName: z.string().optional(),
  /** Of a trace its centreline in nanometres, x0, y0, x1, y1 and so on; of a via its bounding box. */
  points: z.array(z.number()),
  width: z.number().optional(),
})
export type QkPcbRouteGeometry = z.infer<typeof QkPcbRouteGeometry>

/** How differential pairs were handled. */
export const PairRouting = z.object({
  capability: z.enum(['measurement-only', 'coupled']),
  pairs: z.array(
    z.looseObject({
      /** The positive and the negative net. */
      p: z.string(),
      n: z.string(),
      status: z.enum(['coupled', 'independent-fallback', 'unrouted', 'unsupported']),
      reason: z.string().nullable(),
    }),
  ),
})
export type PairRouting = z.infer<typeof PairRouting>

const copperCount = z.object({ tracks: z.number(), vias: z.number() })
const routeEndpoint = z.object({ uuid: z.string(), ref: z.string(), pin: z.string(), layer: z.string() })
const endpointCollision = z.object({
  endpoint: routeEndpoint,
  blocker: z.object({ uuid: z.string(), type: z.string(), net: z.string() }),
  requiredClearanceMm: z.number(),
  measuredClearanceMm: z.number(),
  test: z.string(),
})

/** Why routing ended where it did. */
export const RoutingDiagnostics = z.object({
  text: z.string(),
  passes: z.number(),
  stoppedBy: z.string(),
  /** Open connections before and after solving. */
  solverOpens: z.object({ before: z.number(), after: z.number() }),
  generated: copperCount,
  discarded: copperCount,
  remaining: z.object({
    nets: z.number(),
    opens: z.number(),
    detail: z.array(z.object({ net: z.string(), incomplete: z.number() })),
  }),
  leftoverEndpoints: z.array(point.extend({ net: z.string(), itemId: z.string() })),
  leftoverEndpointTotal: z.number(),
  /** Whether an obstacle was proven for what stayed unrouted. */
  physicalBlockerEstablished: z.boolean(),
  collisions: z.array(endpointCollision),
  search: z
    .object({
      searches: z.number(),
      popsUsed: z.number(),
      popLimit: z.number(),
      maxPopsUsed: z.number(),
      maxSearchLimit: z.number(),
      /** How often each reason ended a search. */
      stoppedBy: z.record(z.string(), z.number()),
    })
    .optional(),
})
export type RoutingDiagnostics = z.infer<typeof RoutingDiagnostics>

/** The ends of routes tested against the obstacles as they stood before routing. */
export const EndpointCollisions = z.object({
  text: z.string(),
  obstacleSet: z.literal('pre-route'),
  testedEndpoints: count,
  unsupported: count,
  total: count,
  /** Whether more collisions were found than are listed. */
  truncated: z.boolean(),
  physicalBlockerEstablished: z.boolean(),
  collisions: z
    .array(
      endpointCollision.extend({
        blocker: z.object({ uuid: z.string(), type: z.enum(['pad', 'via', 'track']), net: z.string() }),
        test: z.literal('endpoint-track-width'),
      }),
    )
    .max(24),
})
export type EndpointCollisions = z.infer<typeof EndpointCollisions>

/** The built-in router's presets. With "laser-prefab" it changes layers only through the board's free vias. */
export const RoutePreset = z.enum(['default', 'laser-prefab'])
export type RoutePreset = z.infer<typeof RoutePreset>

export const QkPcbRouteSummary = z.object({
  endpointCollisions: EndpointCollisions.optional(),
  diagnostics: RoutingDiagnostics.optional(),
  pairRouting: PairRouting.optional(),
  tracks: tally,
  /** Vias that the router added, without those of a board blank that it claimed. */
  vias: tally,
  claimedVias: tally,
  preset: z.string().optional(),
  routed: tally,
  routerRouted: tally,
  total: tally,
  trackLengthNm: tally,
  elapsedMs: tally,
  wallMs: tally,
  timedOut: z.boolean().default(false),
  message: z.string().default(''),
  unrouted: z.array(QkPcbRouteUnrouted).default([]),
  geometry: z.array(QkPcbRouteGeometry).default([]),
  log,
})
export type QkPcbRouteSummary = z.infer<typeof QkPcbRouteSummary>

export const QkPcbRouteRequest = z.object({
  /** "js" is the bridge's built-in router. */
  router: z.enum(['js', 'freerouting']),
  options: z
    .object({
      nets: z.array(z.string()).optional(),
      trackWidthMm: positive.optional(),
      clearanceMm: notNegative.optional(),
      viaDiameterMm: positive.optional(),
      viaDrillMm: positive.optional(),
      viaDiameterNm: positive.optional(),
      viaDrillNm: positive.optional(),
      perNet: z
        .array(
          z.object({
            net: z.string(),
            widthMm: positive.optional(),
            viaDiameterMm: positive.optional(),
            viaDrillMm: positive.optional(),
          }),
        )
        .optional(),
      differentialPairs: z
        .array(
          z.object({
            p: z.string(),
            n: z.string(),
            widthMm: positive.optional(),
            gapMm: notNegative.optional(),
            skewToleranceMm: notNegative.optional(),
          }),
        )
        .optional(),
      maxTimeMs: z.number().optional(),
      viaCost: z.number().optional(),
      effort: z.number().optional(),
      layers: z.array(z.number()).optional(),
      preset: RoutePreset.optional(),
    })
    .optional(),
  freerouting: z.object({ passes: z.number(), mode: z.string() }).optional(),
  message: z.string().optional(),
  refillZones: z.boolean().optional(),
})
export type QkPcbRouteRequest = z.infer<typeof QkPcbRouteRequest>

export const QkPcbRouteJob = z.object({
  id: z.string(),
  router: z.string().optional(),
  state: QkPcbRouteJobState,
  startedAt: z.string().optional(),
  finishedAt: z.string().optional(),
  progress: QkPcbRouteProgress.optional(),
  log,
  summary: QkPcbRouteSummary.optional(),
  error: z.string().optional(),
})
export type QkPcbRouteJob = z.infer<typeof QkPcbRouteJob>

// The netlist that the bridge imports

export const NetlistComponent = z.object({
  ref: z.string(),
  value: z.string(),
  footprint: z.string(),
  /** The library symbol that the component came from. */
  libSource: z.object({ lib: z.string(), part: z.string(), description: z.string().optional() }).optional(),
  fields: z.record(z.string(), z.string()).optional(),
  uuid: z.string().optional(),
})
export type NetlistComponent = z.infer<typeof NetlistComponent>

/** One pin on a net. */
export const NetlistNode = z.object({
  ref: z.string(),
  pin: z.string(),
  pinFunction: z.string().optional(),
  pinType: z.string().optional(),
})
export type NetlistNode = z.infer<typeof NetlistNode>

export const NetlistNet = z.object({ name: z.string(), code: z.number().optional(), nodes: z.array(NetlistNode) })
export type NetlistNet = z.infer<typeof NetlistNet>

export const Netlist = z.object({
  components: z.array(NetlistComponent),
  nets: z.array(NetlistNet),
  design: z
    .object({ source: z.string().optional(), date: z.string().optional(), tool: z.string().optional() })
    .optional(),
})
export type Netlist = z.infer<typeof Netlist>

/** A library as KiCad's library tables name it. */
export const NetlistLibrary = z.object({
  kind: z.enum(['footprint', 'symbol']),
  nickname: z.string(),
  uri: z.string(),
  description: z.string().optional(),
})
export type NetlistLibrary = z.infer<typeof NetlistLibrary>

export const QkPcbNetlistRequest = z.object({
  netlist: Netlist,
  board: QkPcbBoardSpec.optional(),
  libraries: z.array(NetlistLibrary).optional(),
})
export type QkPcbNetlistRequest = z.infer<typeof QkPcbNetlistRequest>
