import { boards } from './tasks/boards.ts'
import { cases } from './tasks/cases.ts'
import { checks } from './tasks/checks.ts'
import { designs } from './tasks/designs.ts'
import { drawings } from './tasks/drawings.ts'
import { outputs } from './tasks/outputs.ts'

/** Everything that may keep a processor busy for more than a moment. */
export const TASKS = { ...checks, ...designs, ...boards, ...drawings, ...outputs, ...cases }

export type Tasks = typeof TASKS
