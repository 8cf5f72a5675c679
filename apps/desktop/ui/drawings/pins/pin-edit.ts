import { computerOf } from '@orvenix/common/loopback'
import type { BoardComment } from '@orvenix/model/comments'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { CommentCore } from '../../../data/accessors/comments.ts'
import { askBeforeClosing } from '../../kit/closing.ts'
import type { Point } from '../viewer/svg-geometry.ts'
import { BEGUN, CLOSED, commentPinAnchor, hasTexts, type PinState, type PinTexts } from './pin-state.ts'

export interface PinEditState extends PinState {
  /** What is being saved: the new pin, or what has become of an old one. */
  saving: 'pin' | 'status' | null
  pinFailure: unknown
  statusFailure: unknown
}

/** A drawing of the project's one board. Places that are pinned in other units are on another one. */
interface PinnedDrawing {
  projectId: string
  kind: 'pcb' | 'schematic'
  nativeCoordinates: boolean
}

const NOTHING: PinEditState = { ...CLOSED, saving: null, pinFailure: null, statusFailure: null }

const views = new Map<string, StoreApi<PinEditState>>()

const keyOf = (baseUrl: string, { projectId, kind, nativeCoordinates }: PinnedDrawing) =>
  JSON.stringify([computerOf(baseUrl), projectId, kind, nativeCoordinates])

const isUnfinished = ({ saving, texts }: PinEditState): boolean => saving !== null || hasTexts(texts)
askBeforeClosing(() => [...views.values()].some((view) => isUnfinished(view.getState())))

/** Whether a pin is being written on the project's PCB drawing. */
export const hasUnfinishedPin = (baseUrl: string, projectId: string): boolean =>
  [true, false].some((nativeCoordinates) => {
    const view = views.get(keyOf(baseUrl, { projectId, kind: 'pcb', nativeCoordinates }))
    return view !== undefined && view.getState().draftPoint !== null && isUnfinished(view.getState())
  })

/** The pins of one drawing. What is being written waits while the user looks at another view; anything else begins anew. */
export function createPinEdit({ core, ...drawing }: PinnedDrawing & { core: CommentCore }) {
  const key = keyOf(core.baseUrl, drawing)
  const kept = views.get(key)
  const view = kept && isUnfinished(kept.getState()) ? kept : createStore(() => NOTHING)
  views.set(key, view)
  const state = view.getState
  /** While something is saved the form stays as it is: should that fail, the question is still there. */
  const change = (changes: Partial<PinEditState>) => {
    if (!state().saving) view.setState(changes)
  }

  return {
    view,
    begin: () => change({ ...BEGUN, texts: state().texts, pinFailure: null }),
    /** What has been typed stays for the next pin. */
    close: () => change({ ...CLOSED, texts: state().texts, pinFailure: null }),
    /** Takes the new pin to a place of the drawing. */
    place: (point: Point) => change({ draftPoint: point, selectedId: null, commentMode: true }),
    write: (texts: Partial<PinTexts>) => change({ texts: { ...state().texts, ...texts } }),
    cancel: () => change({ draftPoint: null, texts: CLOSED.texts, pinFailure: null }),
    select: (id: string) => change({ selectedId: id, draftPoint: null }),
    selectInList: (id: string) => change({ selectedId: id, draftPoint: null, texts: CLOSED.texts }),
    reveal: (id: string) => change({ ...BEGUN, texts: state().texts, selectedId: id }),
    async save(): Promise<void> {
      const { draftPoint: point, texts, saving } = state()
      const question = texts.question.trim()
      if (!point || !question || saving) return
      const [ref, net, pad] = [texts.ref.trim(), texts.net.trim(), texts.pad.trim()]
      const { projectId, kind, nativeCoordinates } = drawing
      const anchor = commentPinAnchor({ view: kind, point, ref, net, pad, nativeCoordinates })
      view.setState({ saving: 'pin', pinFailure: null })
      try {
        const { comment } = await core.pin(projectId, { question, anchor })
        view.setState({ ...BEGUN, selectedId: comment.id })
      } catch (error) {
        view.setState({ pinFailure: error })
      } finally {
        view.setState({ saving: null })
      }
    },
    async setStatus({ id }: BoardComment, status: 'open' | 'resolved'): Promise<void> {
      if (state().saving) return
      view.setState({ saving: 'status', statusFailure: null })
      try {
        await core.patch(drawing.projectId, id, { status })
      } catch (error) {
        view.setState({ statusFailure: error })
      } finally {
        view.setState({ saving: null })
      }
    },
  }
}
