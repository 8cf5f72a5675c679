import * as z from 'zod'
import type { Board } from '../projects/boards.ts'
import type { Inventory } from '../cloud/inventory.ts'
import type { ShoppingLists } from '../cloud/shopping-lists.ts'
import type { EventHub } from '../base/events.ts'
import type { JobContext } from '../base/jobs.ts'
import type { KicadChoice } from '../kicad/engine.ts'
import type { Project } from '../projects/project.ts'
import type { Projects } from '../projects/projects.ts'
import type { RouteRuns } from '../design/route-runs.ts'

/** What a call brings. A refusal has `isError` and says why in `text`. */
export interface ToolResult {
  text?: string
  json?: unknown
  isError?: boolean
}

/** What tools work with beside the project. */
export interface ToolServices {
  events: EventHub
  projects: Projects
  routeRuns: RouteRuns
  kicad: KicadChoice
  shoppingLists: ShoppingLists
  inventory: Inventory
}

/** Where and how a tool runs. */
export interface ToolContext extends JobContext, ToolServices {
  project: Project
  /** The board at the project's root, or the member that the caller has named. */
  board: Board
}

/** A picture that a tool has drawn, or the part of it that matters, in the drawing's own units. */
export const ShownPicture = z.object({
  path: z.string(),
  box: z.object({ minX: z.number(), minY: z.number(), maxX: z.number(), maxY: z.number() }).optional(),
})
export type ShownPicture = z.infer<typeof ShownPicture>

/**
 * One tool. Its place in the manifest, the check of its arguments, the choice of the board, its job, an agent's approval
 * and the form of its answers and refusals all follow from this record.
 */
export interface Tool<Args = unknown, Answer extends object = object> {
  name: string
  /** The group to which it belongs. */
  toolset: string
  title: string
  description: string
  args: z.ZodType<Args>
  /** What it answers, as its callers read it. It may hold more. */
  answer: z.ZodType<Answer>
  /** The answer as agents read it, short and complete. Without it they get its text, else the whole record. */
  forAgents?(answer: Answer, asked: { args: Args; project: Project }): string | Promise<string>
  /** What agents get to see beside it. */
  shows?(answer: Answer): ShownPicture[]
  /** What exactly an agent asks to be allowed, in lines: what is changed, and what is lost by it. */
  summary?(args: Args): string
  /**
   * Leaves the design as it is, at most drawing or checking what is saved: runs without approval and is folded among the
   * jobs.
   */
  readOnly?: true
  /** Saves what it makes of the design, such as a picture or a report: agents are told that it writes. */
  savesFiles?: true
  /** Runs in idea drafts, where all others are refused. Agents are offered it only there. */
  inIdeas?: true
  /**
   * May take long: stands in the list of jobs and can be cancelled. Other tools answer at once. What screens ask for after every
   * change only stands there "if long", or it would push out what the user has begun.
   */
  job?: true | 'if long'
  /** Whether a tool that may take long answers these arguments at once all the same. */
  isQuick?(args: Args): boolean
  /** Whether screens that ask for the same while it is made get the same job. */
  isShared?(args: Args): boolean
  /** Agents aren't offered it: its answer is megabytes of shapes, or only means something to a screen. */
  forScreens?: true
  /** Its callers read the result itself where they read that of other tools in `result`. */
  bare?: true
  /** The status of a refusal for callers that only tell failures by it. */
  refusedWith?: 422
  /** Gives its answer, if need be with a text beside it. To refuse, it throws an error with the sentence. */
  run(args: Args, at: ToolContext): Promise<NoInfer<Answer> | { text: string; json: NoInfer<Answer> }>
}

/** Those that change something say what. Screens, which show it themselves, ask nobody. */
type Told<Args> = { readOnly: true } | { forScreens: true } | { summary(args: Args): string }

/** Writes a tool down; the types of what `run` gets and gives follow from `args` and `answer`. */
export const defineTool = <Args, Answer extends object>(tool: Tool<Args, Answer> & Told<Args>): Tool => tool

/** Whether a tool leaves all files as they are. */
export const onlyLooks = ({ readOnly, savesFiles }: Tool): boolean => readOnly === true && !savesFiles

/** What the user is asked to allow. */
export function summaryOf(tool: Tool, args: unknown): string {
  const { success, data } = tool.args.safeParse(args)
  return (success && tool.summary?.(data)) || tool.title
}
