import type { EnclosureDesign } from '@orvenix/model/enclosure'
import type { EnclosureFitIssue } from '@orvenix/model/enclosure-fit'
import type { ManifoldToplevel } from 'manifold-3d'
import type { Builder, CaseSolids } from '../case/case-solids.ts'
import type { Post } from '../case/supports.ts'
import { assemblyIssues } from './assembly-issues.ts'
import { type FitQuestion, issue } from './issues.ts'
import { modelIssues, type PartModels } from './model-issues.ts'

interface Known {
  posts: Post[]
  models: PartModels | undefined
  /** Whether boards can go into the base from above. */
  isOpen?: boolean
}

/** The slower checks, on the finished solids of a case, as far as its design asks for them. */
export function askedChecks(
  library: ManifoldToplevel,
  build: Builder,
  solids: Pick<CaseSolids, 'base'> & Partial<CaseSolids>,
  question: FitQuestion,
  { posts, models = new Map(), isOpen = true }: Known,
): EnclosureFitIssue[] {
  const { detailedFit, assemblyCheck } = question.design
  return [
    ...(detailedFit ? modelIssues(library, build, solids, question, models) : []),
    ...(assemblyCheck && isOpen ? assemblyIssues(build, solids, question, posts) : []),
    ...(assemblyCheck && !isOpen ? [noAssembly("your case isn't open above")] : []),
  ]
}

/** Of checks that somebody has asked for, and that can't be made. */
export const notChecked = ({ detailedFit, assemblyCheck }: EnclosureDesign, why: string): EnclosureFitIssue[] => [
  ...(detailedFit ? [issue('review', 'detailed-unavailable', `3D models were not compared: ${why}.`)] : []),
  ...(assemblyCheck ? [noAssembly(why)] : []),
]

const noAssembly = (why: string) =>
  issue('review', 'assembly-unavailable', `How boards and lid go in was not checked: ${why}.`)
