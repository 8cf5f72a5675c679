import { ownerOfPath } from '@orvenix/common/project-paths'
import { record } from '@orvenix/common/record'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { SchematicFocus, SchematicFocusChoices } from '@orvenix/model/schematic-focus'
import { doubtsAbout } from '@orvenix/model/standing'
import type * as z from 'zod'
import { type AssemblySelection, captureAssemblySourceSelection } from '../../data/inspections/assembly.ts'
import { sha256Text } from '../../data/inspections/digests.ts'

/** The board that a focus belongs to; null in a project of one board. */
export interface SchematicFocusScope {
  board: AssemblySelection | null
}

/** Where the focus belongs in the project as it is now; null when it doesn't fit. */
export function schematicFocusScope(
  focus: SchematicFocus,
  sources: ProjectBoardSources,
  previous?: AssemblySelection,
): SchematicFocusScope | null {
  if (focus.projectId !== sources.projectId) return null
  if (!focus.board) return sources.mode === 'single' ? { board: null } : null
  if (sources.mode !== 'assembly' || sources.manifestSha256 !== focus.board.manifestSha256) return null

  const { sourceId } = focus.board
  const row = sources.sources.find(({ source }) => source.id === sourceId)
  if (row?.status !== 'available' || !row.schematicPath) return null
  const directories = sources.sources.flatMap(({ source }) => (source.location === 'project' ? source : []))
  const paths = [focus.sourcePath, focus.svgPath, ...(focus.sourceFiles ?? []).map((file) => file.path)]
  if (!paths.every((path) => ownerOfPath(path, directories)?.id === sourceId)) return null

  const board = captureAssemblySourceSelection(sources, sourceId, previous)
  return board && { board }
}

/** Whether the saved schematic and its drawing are the ones that the focus was found in. */
export async function schematicFocusFilesMatch(
  focus: SchematicFocus,
  sourceText: string,
  svgText: string,
): Promise<boolean> {
  const digest = (path: string) => sha256Text(path === focus.svgPath ? svgText : sourceText)
  const outputs = [{ path: focus.svgPath, sha256: focus.svgSha256 }]
  const sources = [{ path: focus.sourcePath, sha256: focus.sourceSha256 }]
  return (await doubtsAbout({ digest, text: () => null }, { outputs, sources })).length === 0
}

/** The same for all sheets of the schematic. */
export async function schematicFocusHierarchyMatches(
  focus: SchematicFocus,
  read: (path: string) => Promise<string>,
): Promise<boolean> {
  const digest = async (path: string) => sha256Text(await read(path))
  return (await doubtsAbout({ digest, text: () => null }, { sources: focus.sourceFiles ?? [] })).length === 0
}

/** The focus inside a tool's result, wherever the road that it took has put it. */
export function schematicFocusFromResult(output: unknown): SchematicFocus | null {
  const result = successful(output)
  if (!result) return null
  const { structuredContent, structured_content, json } = result
  return firstValid(SchematicFocus, 'focus', [
    result,
    successful(structuredContent),
    successful(structured_content),
    successful(json),
    ...withContent(result['result']),
  ])
}

/** The sheets to choose from inside a tool's result. */
export function schematicFocusChoicesFromResult(output: unknown): SchematicFocusChoices | null {
  const result = successful(output)
  if (!result) return null
  const { json, structuredContent, structured_content, result: inner } = result
  const places = [result, json, structuredContent, structured_content, inner].flatMap(withContent)
  return firstValid(SchematicFocusChoices, 'focusChoices', places)
}

type Answer = Record<string, unknown>

/** The answer as an object, unless it reports a failure. */
function successful(answer: unknown): Answer | null {
  const object = record(answer)
  return object?.['isError'] === true ? null : object
}

/** An answer and its structured content. When either reports a failure, neither counts. */
function withContent(answer: unknown): (Answer | null)[] {
  const object = successful(answer)
  const content = record(object?.['structuredContent'])
  return content?.['isError'] === true ? [] : [object, content]
}

function firstValid<T>(schema: z.ZodType<T>, member: string, places: (Answer | null)[]): T | null {
  for (const place of places) {
    const found = schema.safeParse(place?.[member])
    if (found.success) return found.data
  }
  return null
}
