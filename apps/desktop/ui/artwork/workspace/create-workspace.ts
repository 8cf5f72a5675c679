/*
 * Joins the parts of one artwork screen around a single store. Changes go through the desk's
 * `set`; while the workspace is open, `follow` compares each new state with the one before and
 * from that refreshes the preview, keeps the draft and remembers the session. `open` comes first,
 * since nothing is restored or kept before it. Once the function it returns has run, `set` ignores
 * what it gets, so going on takes a new workspace.
 */
import { createStore } from 'zustand/vanilla'
import { type ArtworkSession, artworkSessions } from './artwork-sessions.ts'
import {
  type ArtworkState,
  draftSettings,
  draftView,
  INITIAL_STATE,
  resolvedPlacement,
  SETTING_NAMES,
  showPcbPreview,
} from './artwork-state.ts'
import type { ArtworkWorkspace } from './artwork-workspace.ts'
import type { ArtworkDesk, ArtworkOptions } from './desk.ts'
import { createAutosave } from './draft-autosave.ts'
import { artDraftStore } from './draft-store.ts'
import { createIntake } from './image-loading.ts'
import { createOutputs } from './outputs.ts'
import { createPreview, releaseUrl } from './preview.ts'
import { restore } from './restore.ts'
import { settingsChanges } from './settings-changes.ts'

const NO_IMAGE = {
  gray: null,
  sourceImage: null,
  sourceName: null,
  sourceUrl: null,
  savedImage: null,
  savedSettings: null,
} satisfies Partial<ArtworkState>

/**
 * Compares by identity: a new object with equal content counts as a change.
 */
const differ = (now: ArtworkState, before: ArtworkState, names: readonly (keyof ArtworkState)[]) =>
  names.some((name) => now[name] !== before[name])

/**
 * Locking the proportions alters nothing in the picture, so it neither redraws the preview nor
 * clears a note. It is still saved, as `DRAFT` has all the names.
 */
const OPTIONS = SETTING_NAMES.filter((name) => name !== 'lockProportions')
const DRAFT = ['sourceImage', ...SETTING_NAMES, 'zoom', 'placing'] as const
/**
 * `loading` is among these so that the end of a load is itself a difference, and `follow` then
 * remembers what was loaded.
 */
const SESSION = [...DRAFT, 'loading', 'baseText', 'savedImage', 'savedSettings', 'savedBoardPreview'] as const

/** The artwork of a project, or of none, for as long as its screen is open. */
export function createArtworkWorkspace(options: ArtworkOptions): ArtworkWorkspace {
  const { core, projectId } = options
  const session = artworkSessions.get(core.baseUrl, projectId)
  const view = createStore<ArtworkState>(() => startOf(session, projectId))
  const state = view.getState
  let loadId = 0
  let isOpen = true

  // The number is taken when this is called. Asked for at 3, the answer turns false once
  // `beginLoad` has made it 4.
  const watchLoads = () => {
    const id = loadId
    return () => id === loadId
  }
  const desk: ArtworkDesk = {
    ...options,
    view,
    set: (change) => {
      // Work that ends after the screen was closed has its result dropped here.
      if (!isOpen) return
      const next = { ...state(), ...change }
      // The resolved placement depends on these five, so it is set in the same step and
      // subscribers don't see it lag behind.
      const isMoved = differ(next, state(), ['gray', 'placement', 'widthMm', 'heightMm', 'crop'])
      view.setState(isMoved ? { ...change, resolvedPlacement: resolvedPlacement(next) } : change)
    },
    drafts: artDraftStore(core, projectId),
    beginLoad: () => {
      loadId++
      return watchLoads()
    },
    watchLoads,
    clearImage() {
      // Has to come before the state forgets the URL, which is then no longer at hand to release.
      releaseUrl(state().sourceUrl)
      set(NO_IMAGE)
      preview?.clear()
    },
  }
  const { set } = desk
  const autosave = createAutosave(desk)

  let preview: ReturnType<typeof createPreview> | undefined

  function follow(now: ArtworkState, before: ArtworkState): void {
    const isChanged = differ(now, before, ['gray', ...OPTIONS])
    if (isChanged && now.note) set({ note: null })
    // Seen closely, or on the board's own drawing, it takes another picture.
    const isSeenAnew = now.zoom > before.zoom || (showPcbPreview(now) && !showPcbPreview(before))
    if (isChanged || isSeenAnew) preview?.update()
    // Before `hydrated`, the state may not hold the kept draft yet, and saving it could replace
    // that draft.
    if (now.hydrated && (!before.hydrated || differ(now, before, DRAFT))) autosave.keep()
    if (now.project !== before.project || now.hydrated !== before.hydrated) void followDraft(now)
    if (!now.loading && differ(now, before, SESSION)) rememberSession(now)
  }

  /** Another window has gone on with the artwork: as long as nothing is changed here, this one shows the same. */
  async function followDraft({ hydrated, busy, loading, project }: ArtworkState): Promise<void> {
    const isIdle = hydrated && !busy && !loading
    // While busy, `follow` of the drafts isn't asked, so it doesn't note the version, and the news
    // is still news at the next idle call.
    if (isIdle && (await desk.drafts.follow(project.draftVersion))) await restore(desk, null)
  }

  function rememberSession(now: ArtworkState): void {
    const { sourceImage: image, sourceName: name, draftDestination } = now
    if (!image || name === null) return
    const { baseText, savedImage, savedSettings, savedBoardPreview: boardPreview } = now
    artworkSessions.set(core.baseUrl, projectId, {
      image,
      name,
      settings: draftSettings(now),
      view: draftView(now),
      baseText,
      savedImage,
      savedSettings,
      boardPreview,
      ...(draftDestination !== null && { pendingProjectId: draftDestination }),
    })
  }

  return {
    projectId,
    view,
    open() {
      preview = createPreview(desk)
      // Subscribed before restoring, so that what is restored passes through `follow` too.
      const stop = view.subscribe(follow)
      void restore(desk, session)
      return () => {
        stop()
        // Makes each load still running stale.
        loadId++
        autosave.close()
        preview?.close()
        releaseUrl(state().sourceUrl)
        isOpen = false
      }
    },
    setProject: (project) => set({ project }),

    set: (change) => set(change),
    ...settingsChanges(desk),

    ...createIntake(desk),
    removeImage() {
      const { busy, hydrated } = state()
      if (busy || !hydrated) return
      // An image still being read would otherwise appear after the removal.
      desk.beginLoad()
      desk.clearImage()
      set({ placement: null, loading: false, zoom: 1, error: null, note: null })
      // `rememberSession` skips a state without an image, so the old session would stay.
      artworkSessions.remove(core.baseUrl, projectId)
    },
    retryRestore() {
      set({ error: null })
      void restore(desk, session)
    },
    retryDraftSave() {
      // False also when a foreign file is now to be replaced: then saving again is enough. True
      // means older changes were staged and must be loaded.
      if (desk.drafts.replaceForeign()) void restore(desk, null)
      else autosave.keep()
    },
    dismissNote: () => set({ note: null }),

    ...createOutputs(desk, autosave.draft),
  }
}

function startOf(session: ArtworkSession | null, projectId: string | null): ArtworkState {
  if (!session) return { ...INITIAL_STATE, loading: projectId !== null }
  const { settings, view, baseText, savedImage, savedSettings, boardPreview, pendingProjectId } = session
  return {
    ...INITIAL_STATE,
    ...settings,
    ...view,
    baseText,
    savedImage,
    savedSettings,
    savedBoardPreview: boardPreview,
    draftDestination: pendingProjectId ?? null,
  }
}
