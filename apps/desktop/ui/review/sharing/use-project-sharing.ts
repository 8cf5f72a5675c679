/*
 * Keeps the state behind sharing a project: what is saved, what the user has picked, and the
 * messages about the last action. The saved settings come from a query, the pick lies over them as
 * `choice`, and `selected`, `isChanged` and `link` are derived from the two on each render. Saving
 * hands its answer to `settings.accept` and drops the pick, so the saved state leads again. Saving
 * and previewing share `isBusy`, by which the dialog turns its buttons off.
 */
import { isLoopback } from '@orvenix/common/loopback'
import type { ProjectShareSnapshot, ProjectShareState } from '@orvenix/model/sharing'
import { useEffect, useState } from 'react'
import { useAccountScope } from '../../../data/accessors/account-scope.ts'
import { useProjectPublishing, useProjectShareSettings } from '../../../data/accessors/project-share.ts'
import { useAuthStore } from '../../../data/connection/auth-store.ts'
import { rootBoard } from '../../../data/connection/board-ref.ts'
import { errorPayload } from '../../../data/connection/error-help.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import { useKeptPictures } from '../../state/kept-output.ts'
import { copyText } from '../../widgets/clipboard.ts'
import { peoplePageUrl, publicationKey, sharedPageUrl, webAppOrigin } from './share-links.ts'

export type Visibility = ProjectShareState['visibility']

const COPIED_MS = 3000

const savedText = (visibility: Visibility, isLocal: boolean): string => {
  if (visibility === 'private') return 'Project sharing is off.'
  if (isLocal) return 'Shared page updated. It opens on this computer only.'
  return visibility === 'restricted'
    ? 'Shared page updated. Only invited people can open it.'
    : 'Shared page updated. Anyone with the link can view it.'
}

/** The link couldn't be copied: the same again may help, asking for the settings wouldn't. */
export class ClipboardCopyError extends Error {}

/** Who may see the project, and everything that changes it. One thing at a time. */
export function useProjectSharing(projectId: string) {
  const { host } = useCore()
  // Asked after an await, to learn whether the answer still belongs to the account that is in use.
  const isCurrent = useAccountScope()
  const origin = webAppOrigin(useAuthStore(({ state }) => state?.dashboardUrl))
  const isLocal = isLoopback(origin)
  const settings = useProjectShareSettings(projectId)
  const publishing = useProjectPublishing(projectId, useKeptPictures(rootBoard(projectId)))
  // Null means that the user hasn't picked anything, so the saved visibility is shown.
  const [choice, setChoice] = useState<Visibility | null>(null)
  const [isBusy, setBusy] = useState(false)
  // `of` names the action that `retry` can run again. Errors without it, such as a link that
  // couldn't be opened, lead to asking for the settings instead.
  const [error, setError] = useState<{ reason: unknown; of?: 'saving' | 'preview' } | null>(null)
  /** What others have published, which would be replaced or deleted. */
  const [question, setQuestion] = useState<string | null>(null)
  const [preview, setPreview] = useState<ProjectShareSnapshot | null>(null)
  // Each is about one publication, and no longer true of the next.
  const [notice, setNotice] = useState<{ text: string; key: string } | null>(null)
  const [copied, setCopied] = useState<{ link: string; key: string } | null>(null)

  /** Undefined while it isn't certain who can see the project. */
  const saved = settings.isError ? undefined : settings.data
  // With 'unlisted' saved and 'restricted' picked, `selected` is 'restricted', `isChanged` is true
  // and `link` is null until the change is saved. After a failed check this still reads the last
  // known data, although `saved` is undefined.
  const selected = choice ?? settings.data?.visibility ?? 'private'
  const isChanged = saved !== undefined && selected !== saved.visibility
  const link = saved && !isChanged ? sharedPageUrl(saved, origin) : null
  const key = saved && publicationKey(saved)

  // Each copy sets a new object, so the effect runs again and clears the former timer: after
  // copies at 0 and 2 seconds, “Copied!” goes away at 5 seconds, not at 3.
  useEffect(() => {
    if (!copied) return undefined
    const timer = setTimeout(() => setCopied(null), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  const forgetMessages = () => {
    setError(null)
    setQuestion(null)
    setNotice(null)
    setCopied(null)
  }

  async function save(replacesNewer = false) {
    // Without known settings it can't be told whether this would publish, update or withdraw.
    if (!saved || isBusy) return
    setBusy(true)
    forgetMessages()
    try {
      // Three ways: 'private' withdraws the page, another visibility than the saved one publishes
      // with it, and the same one updates the page's content.
      const state =
        selected === 'private'
          ? await publishing.withdraw(replacesNewer)
          : isChanged
            ? await publishing.publish(selected)
            : await publishing.update(replacesNewer)
      if (!isCurrent()) return
      settings.accept(state)
      // From here on `selected` follows the saved settings again.
      setChoice(null)
      setNotice({ text: savedText(state.visibility, isLocal), key: publicationKey(state) })
    } catch (reason) {
      if (!isCurrent()) return
      const { code, message } = errorPayload(reason)
      // Not treated as a failure: the message becomes a question, and `replaceOthers` saves again
      // with `replacesNewer` set.
      if (code === 'shows_others') setQuestion(message)
      else setError({ reason, of: 'saving' })
      // Asks who can see the project now, since a request that failed here may still have taken
      // effect. `choice` is kept, so a retry saves the same pick.
      await settings.refetch()
    } finally {
      setBusy(false)
    }
  }

  async function copy() {
    if (!link || key === undefined) return
    forgetMessages()
    try {
      await copyText(host, link)
      setCopied({ link, key })
    } catch {
      const reason = new ClipboardCopyError('Could not copy the link. Select the address and copy it manually.')
      setError({ reason })
    }
  }

  async function showPreview() {
    setBusy(true)
    setError(null)
    try {
      setPreview(await publishing.preview())
    } catch (reason) {
      setError({ reason, of: 'preview' })
    } finally {
      setBusy(false)
    }
  }

  async function open(url: string | null | undefined) {
    try {
      if (url) await host.openExternal(url)
    } catch (reason) {
      setError({ reason })
    }
  }

  return {
    saved,
    selected,
    isChanged,
    link,
    /** The link leads nowhere on other computers. */
    isLocal,
    isBusy,
    /** Whether the first answer is still on its way. */
    isChecking: settings.data === undefined && !settings.isError,
    isFetching: settings.isFetching,
    error: error?.reason ?? settings.error,
    hasFailedToLoad: error === null && settings.isError,
    notice: notice !== null && notice.key === key ? notice.text : null,
    isCopied: copied !== null && copied.link === link && copied.key === key,
    question,
    preview,
    closePreview: () => setPreview(null),
    select: (visibility: Visibility) => {
      setChoice(visibility)
      setQuestion(null)
      setNotice(null)
      setCopied(null)
    },
    /** What has failed once more, as soon as it is known who can see the project. */
    retry: () => {
      // Affects the next render only; `error` below is still the value from this one.
      setError(null)
      if (settings.isError || !error?.of) void settings.refetch()
      else void (error.of === 'saving' ? save() : showPreview())
    },
    // The wrapper also drops the click event, which would otherwise arrive as `replacesNewer` and
    // count as true.
    save: () => void save(),
    replaceOthers: () => void save(true),
    copy: () => void copy(),
    showPreview: () => void showPreview(),
    openPage: () => void open(link),
    openPeople: () => void open(saved && peoplePageUrl(saved, origin)),
  }
}
export type ProjectSharing = ReturnType<typeof useProjectSharing>
