/*
 * Holds the state behind the area of connections: the chosen boards, parts, link and active pin.
 * From these and the loaded boards and links it derives the shown link, the pins that meet and the
 * likely partners. Choices live in local state, while unsaved pin edits live in the UI store under
 * a key made of project and both ends. Changes of the project pass through one action runner,
 * whose busy flag also holds back new choices and edits until it is done. The views read all of it
 * from the object returned at the end.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { BoardPart, DeclaredPartLink, ListedPartLink, PartLinkSuggestion } from '@orvenix/model/board-workspace'
import type { PartEndpoint } from '@orvenix/model/part-links'
import {
  canEditLinkPins,
  checkPinMap,
  connectionCandidates,
  linkPinMap,
  partPins,
  type PinMap,
  pinPairsForLink,
  sameEndpoint,
  suggestPinMap,
  withPinTarget,
} from '@orvenix/model/pin-map'
import { useEffect, useMemo, useState } from 'react'
import {
  useBoardView,
  useBoardWorkspaceAction,
  usePartLinks,
  useProjectBoards,
} from '../../../data/accessors/board-workspace.ts'
import { isUnreadable } from '../../../data/connection/http-error.ts'
import type { Point } from '../../drawings/viewer/svg-geometry.ts'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { hitTestBoardPad } from '../pairs/board-drawing.ts'
import { NONE } from '../pairs/pair-parts.ts'
import { boardNameOf } from '../pairs/part-lines.ts'
import {
  type Choice,
  defaultBoards,
  endOn,
  linkBetween,
  NOTHING_CHOSEN,
  otherSide,
  type SideName,
  withBoard,
  withLink,
  withNothing,
  withPeer,
  withSource,
  withTarget,
  withTargetBoard,
} from './connection-choice.ts'

/**
 * Kept outside the hook so that an empty result is the same object on each render.
 */
const NO_CANDIDATES: ReadonlyMap<string, number> = new Map()
const NO_PINS: PinMap = {}

export type Connections = ReturnType<typeof useConnections>

/** What is chosen in the area of connections, what follows from it, and what can be done about it. */
export function useConnections(projectId: string) {
  const boardList = useProjectBoards(projectId)
  const linkList = usePartLinks(projectId)
  const boards = boardList.data ?? NONE
  const links = linkList.data?.links ?? NONE
  const remembered = useUiStore((ui) => ui.boardWorkspacePaths[projectId])

  const [choice, setChoice] = useState(NOTHING_CHOSEN)
  // Sets state during render, so React renders again at once with the boards filled in. It waits
  // for the links too, as the defaults depend on them, and stops as soon as a left board is set.
  if (choice.boards.left === null && boards.length > 0 && linkList.data) {
    setChoice({ ...choice, boards: defaultBoards(boards, links, remembered) })
  }
  const { sourceSide, refs, linkId, activePin } = choice
  const targetSide = otherSide(sourceSide)
  // Both sides are read on each render, even if they name the same board or none, because hooks
  // must run in a fixed order.
  const views = {
    left: useReadableBoard(projectId, choice.boards.left),
    right: useReadableBoard(projectId, choice.boards.right),
  }
  const [sourceView, targetView] = [views[sourceSide].data, views[targetSide].data]
  const source = usePart(sourceView?.parts, refs[sourceSide])
  const target = usePart(targetView?.parts, refs[targetSide])
  const [sourceEnd, targetEnd] = [endOn(choice, sourceSide), endOn(choice, targetSide)]

  // A link chosen by its id wins. Without one, two ends that are already linked show their link,
  // so picking both parts by hand leads to the saved link as well.
  const shown = links.find(({ id }) => id === linkId) ?? linkBetween(links, sourceEnd, targetEnd)
  // The order of the ends counts: edits made from J1 to J2 are not found when J2 is the source.
  const editsKey = JSON.stringify([projectId, sourceEnd, targetEnd])
  const pinEdits = useUiStore((ui) => ui.pinEdits[editsKey])
  const { setPinEdits } = useUiStore.getState()
  const { pinMap, isSourceA, isEditable, check } = joinedPins({ shown, sourceEnd, source, target, pinEdits })

  const isOneBoard = choice.boards.left === choice.boards.right
  // Partners are sought only while a source waits for its target. On one board the source itself
  // is left out.
  const candidates = useMemo(() => {
    if (!source || target) return NO_CANDIDATES
    const others = targetView?.parts.filter(({ ref }) => !isOneBoard || ref !== source.ref)
    return connectionCandidates(source, others ?? [])
  }, [source, target, targetView, isOneBoard])

  const { busy, error, setError, run } = useAction(projectId)
  /** Changes what is chosen, unless it is just being saved. */
  const choose = (change: (choice: Choice) => Choice) => {
    // The updater form works on the latest choice, not on the one this render saw.
    if (!busy) setChoice(change)
  }
  // Tells whether there was anything to clear, so a caller can leave the event to others when it
  // gets false.
  const clear = (): boolean => {
    if (busy || (refs.left === null && refs.right === null && !shown)) return false
    setChoice(withNothing)
    focusBoard(sourceSide)
    return true
  }
  const setActivePin = (pin: string | null) => choose((last) => ({ ...last, activePin: pin }))
  /** One thing at a time: the pin that waits for its partner, then the parts. */
  const stepBack = (): boolean => {
    // With pin 3 active, a first call only lets go of the pin and a second one clears the parts.
    // While busy, clear() refuses and returns false.
    if (busy || activePin === null) return clear()
    setActivePin(null)
    return true
  }
  const editPin = (pin: string, to: string) => {
    // The map has no prototype, so a pin name can't hit an inherited property. An empty target is
    // stored as an edit and not left out, since it has to override a saved or suggested partner
    // when the edits are applied.
    if (!busy && isEditable)
      setPinEdits(editsKey, Object.assign(Object.create(null), pinEdits, { [pin]: to }) as PinMap)
  }
  const showLink = (link: ListedPartLink | DeclaredPartLink | PartLinkSuggestion) => {
    if (busy) return
    setError(null)
    setChoice((last) => withLink(last, links, link))
  }

  // Joins the waiting pin to the clicked pad of the target, then moves on so that a row of pins
  // can be joined click by click.
  const pickPad = (pin: string | null) => {
    if (pin === null || activePin === null || !isEditable) return
    const pins = partPins(source).map((entry) => entry.pin)
    // Looks only at later pins that have no partner. With pins 1 to 4, pin 2 active and pin 3
    // joined, pin 4 is next; after the last one none is active.
    const next = pins.slice(pins.indexOf(activePin) + 1).find((later) => !pinMap[later])
    editPin(activePin, pin)
    setActivePin(next ?? null)
  }
  // A click on a chosen part goes to its pads, a click on another part changes the choice. On the
  // far side that part becomes the target if there is a source; in all other cases it becomes the
  // source.
  const pick = (side: SideName, ref: string | null, point: Point, reach: number) => {
    if (busy) return
    setError(null)
    // A click beside all parts removes an old error message and leaves the choice as it is.
    if (ref === null) return
    const isSource = side === sourceSide
    if (isSource && source && ref === source.ref) {
      // Pads of the source count only once there is a target. A second click on the active pin
      // lets go of it.
      const pin = target ? hitTestBoardPad(source, point, reach) : null
      if (pin !== null) choose((last) => ({ ...last, activePin: pin === activePin ? null : pin }))
    } else if (!isSource && target && ref === target.ref) pickPad(hitTestBoardPad(target, point, reach))
    else if (!isSource && source) choose((last) => withTarget(last, links, ref))
    else choose((last) => withSource(last, links, side, ref))
  }

  const save = () => {
    if (!sourceEnd || !targetEnd || !isEditable) return
    // Runs only after a successful save, so a failed one keeps the edits. For a new link it also
    // takes over the id from the result, if there is one.
    const settle = (id?: string) => {
      setPinEdits(editsKey, null)
      setChoice((last) => ({ ...last, activePin: null, ...(id !== undefined && { linkId: id }) }))
    }
    // A pin that the part has lost since stands in no row, where it could be taken out.
    const own = new Set(source?.pads.map(({ pin }) => pin))
    // Pairs are in the order of the link's ends. If the source is the link's `b`, its pin must be
    // looked for in `b`: source pin 2 on target pin 5 is then { a: 5, b: 2 }.
    const pins = pinPairsForLink(pinMap, isSourceA).filter(({ a, b }) => own.has(isSourceA ? a : b))
    if (shown) void run('connection_set_pins', { id: shown.id, pins }, () => settle())
    else {
      // A new link has the source as `a`, which fits isSourceA being true while no link is shown.
      void run('connection_add', { a: sourceEnd, b: targetEnd, pins }, ({ link }) =>
        settle((link as { id?: string } | undefined)?.id),
      )
    }
  }
  const review = () => {
    // Sends the reasons that were on show, so the call names what the user has seen.
    if (shown) void run('connection_review', { id: shown.id, reasons: shown.reasons })
  }
  const remove = () => {
    if (!shown) return
    void run('connection_remove', { id: shown.id }, () => {
      setPinEdits(editsKey, null)
      // Only the target is given up, once the removal has succeeded.
      setChoice((last) => withTarget(last, [], null))
    })
  }

  // Another screen has asked for a connection.
  const asked = useUiStore((ui) => ui.partLinkFocus)
  // Remembers the request that was dealt with, by identity, so that it is followed once and not on
  // each render.
  const [followed, setFollowed] = useState<typeof asked>(null)
  if (asked && asked !== followed && asked.projectId === projectId && linkList.data) {
    setFollowed(asked)
    // An id that isn't among the links leaves the choice alone, yet the request counts as
    // followed.
    const link = links.find(({ id }) => id === asked.linkId)
    if (link) setChoice(withLink(choice, links, link))
  }
  // The store is changed in an effect, because other components may depend on it and must not be
  // updated during this render. A newer request that has arrived meanwhile stays.
  useEffect(() => {
    const { partLinkFocus, setPartLinkFocus } = useUiStore.getState()
    if (followed && partLinkFocus === followed) setPartLinkFocus(null)
  }, [followed])

  useAssistantSurface({
    projectId,
    label: 'Connections',
    priority: 10,
    details: JSON.stringify({
      from: sourceEnd,
      to: targetEnd,
      pins: pinMap,
      link: shown,
      linkCount: links.length,
      limits:
        'Links and pin maps record intent. Shared net names are hints. Nothing here verifies electrical compatibility.',
    }),
  })

  return {
    boardList,
    linkList,
    boards,
    links,
    declared: linkList.data?.declared ?? NONE,
    choice,
    views,
    source,
    target,
    sourceSide,
    targetSide,
    sourceEnd,
    shown,
    pinMap: target ? pinMap : NO_PINS,
    check,
    candidates,
    isEditable,
    /** Whether pins were joined or parted that aren't saved yet. They stay, whatever else is looked at. */
    isEdited: pinEdits !== undefined,
    isOneBoard,
    busy,
    error,
    nameOf: (path: string) => boardNameOf(path, boards),
    pick,
    clear,
    stepBack,
    save,
    discardEdits: () => setPinEdits(editsKey, null),
    review,
    remove,
    editPin,
    showLink,
    // These setters go through choose(), so they do nothing while a change is being saved.
    chooseSource: (side: SideName, ref: string) => choose((last) => withSource(last, links, side, ref)),
    chooseTarget: (ref: string | null) => choose((last) => withTarget(last, links, ref)),
    changeBoard: (side: SideName, path: string) => choose((last) => withBoard(last, side, path)),
    changeTargetBoard: (path: string) => choose((last) => withTargetBoard(last, path)),
    openLink: (link: ListedPartLink) => choose((last) => withPeer(last, link)),
    setActivePin,
  }
}

/** A board that can't be read any more is no longer shown as it was: its connections are told from what it is now. */
function useReadableBoard(projectId: string, path: string | null) {
  const view = useBoardView(projectId, path)
  const { isPending, error } = view
  // Pending and error are passed on unchanged, so a view can tell a board that is still loading
  // from one that failed.
  return { data: isUnreadable(view) ? undefined : view.data, isPending, error }
}

interface Joined {
  shown: ListedPartLink | null
  sourceEnd: PartEndpoint | null
  source: BoardPart | undefined
  target: BoardPart | undefined
  pinEdits: PinMap | undefined
}

/** The pins that meet: as saved, else as their nets suggest, with what was changed since. Saved ones are never added to. */
function joinedPins({ shown, sourceEnd, source, target, pinEdits = NO_PINS }: Joined) {
  // Without a saved link the source counts as `a`, the order in which save() would add it.
  const isSourceA = !shown || sameEndpoint(shown.a, sourceEnd)
  const isEditable = !shown || !sourceEnd || canEditLinkPins(shown, sourceEnd)
  // A saved link without pins stays without pins; suggestions are made only where no link is
  // saved.
  const before = shown && sourceEnd ? linkPinMap(shown, sourceEnd) : suggestPinMap(source, target)
  // Edits for a link whose pins can't be edited are ignored here, not deleted.
  const edits = isEditable ? Object.entries(pinEdits) : []
  const pinMap = edits.reduce((map, [pin, to]) => withPinTarget(map, pin, to), before)
  // Turned so that `a` is the source's pin: a saved { a: 5, b: 2 } becomes { a: 2, b: 5 } when the
  // source is the link's other end.
  const saved = (shown?.pins ?? []).map(({ a, b }) => (isSourceA ? { a, b } : { a: b, b: a }))
  // Where pins can't be edited the saved pairs are checked as they stand, not rebuilt from the
  // map.
  const pairs = isEditable ? pinPairsForLink(pinMap, true) : saved
  return { pinMap, isSourceA, isEditable, check: checkPinMap(source?.pads ?? [], target?.pads ?? [], pairs) }
}

/**
 * Undefined both when nothing is chosen and when the board has no part of that reference, as after
 * the board has changed.
 */
const usePart = (parts: readonly BoardPart[] | undefined, ref: string | null) =>
  useMemo(() => (ref === null ? undefined : parts?.find((part) => part.ref === ref)), [parts, ref])

/** One change of the project at a time. */
function useAction(projectId: string) {
  const act = useBoardWorkspaceAction(projectId)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  async function run(tool: string, args: object, after?: (result: Record<string, unknown>) => void) {
    if (busy) return
    setBusy(true)
    setError(null)
    try {
      const result = await act(tool, args)
      // Inside the try, so a failure in the follow-up is reported like a failed action.
      after?.(result)
    } catch (failure) {
      setError(messageOf(failure) || 'This change could not be saved.')
    } finally {
      // Released after a failure too; otherwise choosing and editing would stay blocked.
      setBusy(false)
    }
  }
  return { busy, error, setError, run }
}

function focusBoard(side: SideName): void {
  // Waits for the next frame, so that the focus moves after the pending update has had a chance to
  // reach the page. If the viewport isn't there, nothing happens.
  requestAnimationFrame(() =>
    document
      .querySelector<HTMLElement>(`[data-testid="pair-${side}-board"] .zq-svg-viewport`)
      ?.focus({ preventScroll: true }),
  )
}
