import { messageOf } from '@orvenix/common/message-of'
import { record } from '@orvenix/common/record'
import { PCB_PATH } from '@orvenix/model/project-files'
import { ReplacedBoard, WrittenFiles } from '@orvenix/model/tools'
import * as z from 'zod'
import { boardCalled, boardOf } from '../projects/boards.ts'
import type { Project } from '../projects/project.ts'
import { readManifest } from '../projects/projects.ts'
import { pictureForModels } from './picture-for-models.ts'
import { onlyLooks, type Tool, type ToolResult } from './tool.ts'

/** A tool in the words of the Model Context Protocol. */
interface OfferedTool {
  name: string
  title: string
  description: string
  inputSchema: Record<string, unknown>
  annotations: { readOnlyHint: boolean }
}

type Content = { type: 'text'; text: string } | { type: 'image'; data: string; mimeType: string }

/** These work on the whole project, or are told the files of boards. All others take the name of a board. */
const OF_THE_PROJECT = ['connections', 'revisions', 'shopping']

/**
 * The tools that an agent can use in this project, without what only screens fill in. Every run reads all of it before the
 * agent begins to think.
 */
export async function offeredTools(tools: Tool[], project: Project | undefined): Promise<OfferedTool[]> {
  const isIdea = project && (await readManifest(project.folder))?.ideaDraft !== undefined
  return tools
    .filter(({ forScreens, inIdeas }) => !forScreens && (inIdeas ?? false) === (isIdea ?? false))
    .map((tool) => {
      const { properties, ...schema } = schemaOf(tool)
      return {
        name: tool.name,
        title: tool.title,
        description: tool.description,
        // Also where there is one board: an agent reads this once, and may add another one right after.
        inputSchema: {
          ...schema,
          properties: { ...record(properties), ...(takesBoard(tool) && { board: { type: 'string' } }) },
        },
        annotations: { readOnlyHint: onlyLooks(tool) },
      }
    })
}

const takesBoard = ({ toolset, inIdeas }: Tool) => !inIdeas && !OF_THE_PROJECT.includes(toolset)

/** What tools call the file of a board. */
const BOARD_FILES = new Set(['pcbPath', 'boardPath', 'boardA', 'boardB'])

/** The arguments of a call, where boards may go by their names: tools that are told files get these. */
export async function withBoardFiles(
  args: Record<string, unknown>,
  project: Project,
  projectName: string,
): Promise<Record<string, unknown>> {
  const fields = Object.entries(args).map(async ([key, value]) => {
    const inner = record(value)
    if (inner) return [key, await withBoardFiles(inner, project, projectName)]
    if (!BOARD_FILES.has(key) || typeof value !== 'string' || /\.kicad_pcb$/i.test(value)) return [key, value]
    const board = await boardOf(project, await boardCalled(project, value, projectName))
    return [key, board.prefix + PCB_PATH]
  })
  return Object.fromEntries(await Promise.all(fields))
}

const schemas = new WeakMap<Tool, Record<string, unknown>>()

/** What an agent may send to a tool beside the board. */
export function schemaOf(tool: Tool): Record<string, unknown> {
  let schema = schemas.get(tool)
  if (!schema) {
    const { $schema: _, ...whole } = z.toJSONSchema(tool.args, { io: 'input' })
    schema = plain(whole) as Record<string, unknown>
    schemas.set(tool, schema)
  }
  return schema
}

/** Without the fields that are marked as "forScreens", and without limits that say nothing. */
function plain(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(plain)
  const fields = record(schema)
  if (!fields) return schema
  return Object.fromEntries(
    Object.entries(fields).flatMap(([key, value]) =>
      record(value)?.['forScreens'] || Math.abs(Number(value)) === Number.MAX_SAFE_INTEGER ? [] : [[key, plain(value)]],
    ),
  )
}

/** The answer of a tool, said once: what its record gives agents to read and to see. */
export async function contentFor(
  tool: Tool,
  { text, json, isError }: ToolResult,
  args: unknown,
  project: Project | undefined,
): Promise<Content[]> {
  const said = (words: string): Content => ({ type: 'text', text: words })
  if (isError || !project) return [said(text ?? JSON.stringify(json ?? null))]
  const answer = json as object
  const { data = args } = tool.args.safeParse(args)
  const words = (await tool.forAgents?.(answer, { args: data, project })) ?? text ?? plainWords(answer)
  const { data: replaced } = ReplacedBoard.safeParse(answer)
  const wayBack = replaced?.kept ? `\nTo take this back: board_adopt {"path":"${replaced.kept}"}` : ''
  const pictures = (tool.shows?.(answer) ?? []).map(async (shown): Promise<Content> => {
    try {
      const png = await pictureForModels(await project.read(shown.path), shown.box)
      return { type: 'image', data: png.toString('base64'), mimeType: 'image/png' }
    } catch (error) {
      return said(`${shown.path} can't be shown: ${messageOf(error)}`)
    }
  })
  return [said(words + wayBack), ...(await Promise.all(pictures))]
}

/** Many files of one folder are only counted. */
function filesInWords(files: string[]): string {
  const folders = new Map<string, string[]>()
  for (const file of files) {
    const folder = file.slice(0, file.lastIndexOf('/') + 1)
    folders.set(folder, [...(folders.get(folder) ?? []), file])
  }
  return [...folders]
    .map(([folder, own]) => (own.length > 4 ? `${own.length} files in ${folder}` : own.join(', ')))
    .join(', ')
}

/** Most tools that make files have nothing else to say, or add sentences. */
function plainWords(answer: object): string {
  const { _board, ...rest } = answer as Record<string, unknown>
  const { data } = WrittenFiles.safeParse(rest)
  const { note, warnings } = rest
  if (!data) return Object.keys(rest).length > 0 ? JSON.stringify(rest) : 'Done.'
  const more = [note, ...(Array.isArray(warnings) ? warnings : [])]
    .map((one) => record(one)?.['message'] ?? one)
    .filter((one) => typeof one === 'string')
  const isSaidOnce = (one: string) => !more.some((other) => other !== one && other.includes(one))
  return [`Wrote ${filesInWords(data.files)}.`, ...more.filter(isSaidOnce)].join('\n')
}
