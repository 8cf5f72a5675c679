import { computerOf } from '@orvenix/common/loopback'
import { create } from 'zustand'
import { useCore } from '../../../data/connection/provider.tsx'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { askBeforeClosing } from '../../kit/closing.ts'

interface QuestionDraft {
  /** Where the next pin is being placed. */
  point: Point | null
  /** It stays for the next place. */
  question: string
}

const NOTHING: QuestionDraft = { point: null, question: '' }

const useDrafts = create<Record<string, QuestionDraft>>(() => ({}))
askBeforeClosing(() => Object.values(useDrafts.getState()).some(({ question }) => question.trim() !== ''))

/** What is being written on the drawing of one board of several. It waits while the user looks elsewhere. */
export function useQuestionDraft(projectId: string, sourceId: string) {
  const key = JSON.stringify([computerOf(useCore().baseUrl), projectId, sourceId])
  const draft = useDrafts((drafts) => drafts[key] ?? NOTHING)
  const change = (changes: Partial<QuestionDraft>) =>
    useDrafts.setState((drafts) => ({ [key]: { ...NOTHING, ...drafts[key], ...changes } }))
  return { ...draft, change, end: () => change(NOTHING) }
}
