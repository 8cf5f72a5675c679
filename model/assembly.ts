import * as z from 'zod'
import { count, dateTime, Hash, Id, someText, text, url } from './fields.ts'
import { AssemblyRelativePath, Directory } from './paths.ts'

/** A project with this file at its root is an assembly: a product of several boards. */
export const ASSEMBLY_MANIFEST_PATH = 'tallvine.assembly.json'

/** One board source, at the revision of the assembly manifest that the user was looking at. */
export const BoardSourceSelection = z.strictObject({ sourceId: Id, manifestSha256: Hash })
export type BoardSourceSelection = z.infer<typeof BoardSourceSelection>

/** A selection that also names its project, as receipts and inspections do. */
export const ReceiptBoardSource = BoardSourceSelection.extend({ projectId: someText })
export type ReceiptBoardSource = z.infer<typeof ReceiptBoardSource>

/** Where a board source came from. */
export const BoardSourceProvenance = z.strictObject({
  repository: url.optional(),
  ref: text(1, 256).optional(),
  path: AssemblyRelativePath,
  sha256: Hash.optional(),
})
export type BoardSourceProvenance = z.infer<typeof BoardSourceProvenance>

/** A board in a folder of the project, or one that is known only by where it came from. */
export const AssemblyBoardSource = z.discriminatedUnion('location', [
  z.strictObject({
    id: Id,
    name: text(1, 120),
    location: z.literal('project'),
    directory: Directory,
    provenance: BoardSourceProvenance.optional(),
  }),
  z.strictObject({
    id: Id,
    name: text(1, 120),
    location: z.literal('unresolved'),
    provenance: BoardSourceProvenance,
  }),
])
export type AssemblyBoardSource = z.infer<typeof AssemblyBoardSource>

const canvasCoordinate = z.number().min(-1_000_000).max(1_000_000)

/** One physical copy of a board source in the product. */
export const AssemblyBoardInstance = z.strictObject({
  id: Id,
  sourceId: Id,
  name: text(1, 120),
  /** Its place on the assembly canvas; never a mechanical position. */
  presentation: z.strictObject({ units: z.literal('canvas-px'), x: canvasCoordinate, y: canvasCoordinate }).optional(),
})
export type AssemblyBoardInstance = z.infer<typeof AssemblyBoardInstance>

/** A connector of a board instance. */
export const Endpoint = z.strictObject({ instanceId: Id, connector: text(1, 120) })
export type Endpoint = z.infer<typeof Endpoint>

export const AssemblyConnection = z.strictObject({
  id: Id,
  name: text(1, 160),
  a: Endpoint,
  b: Endpoint,
  /** An entry in a project file. It proves neither that the ends fit nor that anything was checked. */
  contract: z.strictObject({ path: AssemblyRelativePath, id: text(1, 160), sha256: Hash.optional() }).optional(),
})
export type AssemblyConnection = z.infer<typeof AssemblyConnection>

export const MOST_CONNECTIONS = 512

/** The assembly manifest. */
export const ProjectAssembly = z
  .strictObject({
    contract: z.literal('tallvine.assembly.v1'),
    sources: z.array(AssemblyBoardSource).min(1).max(128),
    instances: z.array(AssemblyBoardInstance).min(1).max(256),
    connections: z.array(AssemblyConnection).max(MOST_CONNECTIONS).default([]),
  })
  .superRefine(checkProjectAssembly)
export type ProjectAssembly = z.infer<typeof ProjectAssembly>

interface AssemblyParts {
  sources: AssemblyBoardSource[]
  instances: AssemblyBoardInstance[]
  connections: AssemblyConnection[]
}

function checkProjectAssembly({ sources, instances, connections }: AssemblyParts, context: z.RefinementCtx): void {
  const report = (message: string, ...path: (string | number)[]) => context.addIssue({ code: 'custom', message, path })

  for (const [collection, rows] of Object.entries({ sources, instances, connections }))
    for (const index of repeated(rows.map((row) => row.id)))
      report('IDs must be unique in their collection', collection, index, 'id')

  const directories = sources.map((source) => (source.location === 'project' ? source.directory : null))
  for (const index of repeated(directories))
    report('Declare a source directory once; use instances to repeat a physical board', 'sources', index, 'directory')

  const sourceIds = new Set(sources.map((source) => source.id))
  for (const [index, instance] of instances.entries())
    if (!sourceIds.has(instance.sourceId)) report('Instance source is not declared', 'instances', index, 'sourceId')

  const instanceIds = new Set(instances.map((instance) => instance.id))
  for (const [index, { a, b }] of connections.entries()) {
    for (const [end, endpoint] of Object.entries({ a, b }))
      if (!instanceIds.has(endpoint.instanceId))
        report('Connection instance is not declared', 'connections', index, end, 'instanceId')
    if (a.instanceId === b.instanceId && a.connector === b.connector)
      report('A connection needs two distinct endpoints', 'connections', index)
  }
}

/** The places of the values that stood earlier in the list; null never counts. */
function repeated(values: (string | null)[]): number[] {
  const seen = new Set<string>()
  const places: number[] = []
  for (const [index, value] of values.entries()) {
    if (value === null) continue
    if (seen.has(value)) places.push(index)
    seen.add(value)
  }
  return places
}

/** What the core service found of one declared source. */
export const InspectedBoardSource = z.object({
  source: AssemblyBoardSource,
  status: z.enum(['available', 'missing', 'unresolved', 'blocked']),
  /** Why the source can't be used, for the user. */
  reason: z.string().optional(),
  pcbPath: AssemblyRelativePath.optional(),
  schematicPath: AssemblyRelativePath.optional(),
  previewPath: AssemblyRelativePath.optional(),
  pcbSha256: Hash.optional(),
  bytes: count.optional(),
})
export type InspectedBoardSource = z.infer<typeof InspectedBoardSource>

/** The boards of a project, as the core service found them. */
export const ProjectBoardSources = z.object({
  projectId: someText,
  mode: z.enum(['single', 'assembly']),
  assembly: ProjectAssembly.nullable(),
  /** A `BoardSourceSelection` with another hash is out of date. */
  manifestSha256: Hash.nullable(),
  sources: z.array(InspectedBoardSource),
  observedAt: dateTime,
  /** Member boards may be changed only with "explicit-source-tools", by tools that name their board. */
  editing: z.enum(['single-board-only', 'explicit-source-tools']),
})
export type ProjectBoardSources = z.infer<typeof ProjectBoardSources>

/** A summary of a board's saved schematic hierarchy: the answer of "schematic_inspect". */
export const SchematicInspection = z.object({
  contract: z.object({ name: z.literal('orvenix.schematic-inspection'), version: z.literal('4.0.0') }),
  ownership: z.literal('independent-source-snapshot'),
  scope: z.literal('complete-saved-hierarchy'),
  hierarchy: z.object({
    aggregateRevision: Hash,
    complete: z.boolean(),
    counts: z.object({ components: count, nets: count, sheets: count }),
    sheets: z.array(z.object({ nativePath: AssemblyRelativePath, hierarchyPath: z.string(), sha256: Hash })).max(50),
    issues: z.array(z.object({ kind: z.string(), path: z.string(), detail: z.string() })),
    pagination: z.object({ returned: count, total: count, truncated: z.boolean() }),
  }),
})
export type SchematicInspection = z.infer<typeof SchematicInspection>

/** The same of a member board. */
export const AssemblySchematicInspection = SchematicInspection.extend({ _board: ReceiptBoardSource })
export type AssemblySchematicInspection = z.infer<typeof AssemblySchematicInspection>
