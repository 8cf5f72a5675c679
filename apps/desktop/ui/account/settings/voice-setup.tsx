/*
 * Offers three ways to get speech recognition working: preparing the system's model, saving a
 * cloud key and downloading a local model. Each button gives its job to one runner, which clears
 * the last note, marks the job as busy and turns the returned text or the error into a new note.
 * The busy mark is shared, so one running job disables the start buttons of the others. Preparing
 * the system's model can also be cancelled, by an id that is kept in a ref for as long as it runs.
 */
import { DEFAULT_TRANSCRIPTION_URL } from '@orvenix/common/addresses'
import { randomId } from '@orvenix/common/random-id'
import type { SpeechStatus } from '@orvenix/model/speech'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useSpeechSetup } from '../../../data/accessors/service.ts'
import { type NativeSpeechState, speechErrorMessage } from '../../chat/voice/speech.ts'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { refusalOf } from './settings-draft.ts'

/**
 * Tells the jobs apart, so that the button of the running one can show its progress.
 */
type Action = 'native' | 'cloud' | 'clear' | 'local'

interface Props {
  language: string
  /**
   * Undefined until it is loaded; the cards then read as if nothing were set up.
   */
  status: SpeechStatus | undefined
  native: NativeSpeechState
}

/** What speech needs on this computer: a model of its system, a key, or a model of our own. Each acts at once. */
export function VoiceSetup({ language, status, native: { service, needsDownload } }: Props) {
  const setup = useSpeechSetup()
  // Emptied once the key is saved. After a failed save it stays, so the user can try again without
  // retyping.
  const [key, setKey] = useState('')
  const [typedUrl, setTypedUrl] = useState<string | null>(null) // null: the stored one
  const [busy, setBusy] = useState<Action | null>(null)
  // One note for all jobs. An error gets no dismiss handler and stays until the next job starts.
  const [note, setNote] = useState<{ tone: 'info' | 'success' | 'error'; message: string } | null>(null)
  // Null when no preparation runs. The cleanup below needs the id of that moment, not the one from
  // the render in which it was created, hence a ref.
  const preparation = useRef<string>(null)
  // An emptied field is `''`, not null, so `??` keeps it and the stored address does not spring
  // back while the user is typing.
  const baseUrl = typedUrl ?? status?.cloudBaseUrl ?? ''

  // A failed cancel is ignored here, because the outcome of the preparation itself reaches the
  // user through act().
  const cancel = () => preparation.current && void service?.cancel(preparation.current).catch(() => {})
  // Runs on unmount and also when `service` changes. The cleanup then still holds the old service,
  // on which the preparation was started.
  useEffect(
    () => () => {
      if (preparation.current) void service?.cancel(preparation.current).catch(() => {})
    },
    [service],
  )

  // `run` resolves to the text of the note. Its errors end in a note as well, so the buttons can
  // drop the promise with `void`.
  async function act(action: Action, run: () => Promise<string>) {
    setNote(null)
    setBusy(action)
    try {
      // A native answer brings its own text from the service, which need not report success, so it
      // is shown as plain information.
      setNote({ tone: action === 'native' ? 'info' : 'success', message: await run() })
    } catch (error) {
      setNote({ tone: 'error', message: action === 'native' ? speechErrorMessage(error) : refusalOf(error) })
    } finally {
      // Needed after errors too, or the start buttons would stay disabled.
      setBusy(null)
    }
  }

  async function prepare(): Promise<string> {
    // The id is stored before the request starts, so Cancel and the cleanup can name the
    // preparation from its first moment.
    const id = randomId()
    preparation.current = id
    try {
      const answer = await service?.prepare(language, id)
      setup.refreshNative()
      return answer?.message ?? ''
    } finally {
      // Cleared on success and failure alike, so that a later unmount does not cancel something
      // that has ended.
      preparation.current = null
    }
  }

  async function saveKey(): Promise<string> {
    // A blank address is left out: `'  '` trims to `''`, and spreading that adds no field. An
    // address that was not touched is sent again as stored.
    await setup.saveKey({ apiKey: key.trim(), ...(baseUrl.trim() && { baseUrl: baseUrl.trim() }) })
    setKey('')
    return 'Cloud key saved on this computer. It is never sent to the app window.'
  }

  async function removeKey(): Promise<string> {
    await setup.removeKey()
    return 'Cloud key removed.'
  }

  // Undefined before the status is loaded or when it lists no local backend; the card then says
  // that nothing is installed.
  const local = status?.backends.find(({ id }) => id === 'local')
  // Serves the first download and a repeated one; just the button's text differs.
  async function download(): Promise<string> {
    await setup.installLocal()
    return 'Local speech model downloaded.'
  }

  return (
    <>
      {needsDownload && (
        <Card title="On-device speech">
          <p>
            Download the speech model from Apple for this language. No API key is needed, and your recordings stay on
            this Mac. Siri and keyboard Dictation can stay off.
          </p>
          <div className="flex gap-2">
            <Button disabled={busy !== null} onClick={() => void act('native', prepare)}>
              {busy === 'native' ? 'Preparing on-device speech…' : 'Prepare on-device speech'}
            </Button>
            {busy === 'native' && (
              <Button variant="ghost" onClick={cancel}>
                Cancel
              </Button>
            )}
          </div>
        </Card>
      )}
      <Card title="Cloud speech key">
        <p>
          OpenAI-compatible transcriptions endpoint.{' '}
          {status?.cloudConfigured ? 'A key is saved on this computer.' : 'No key saved.'}
        </p>
        <Input
          type="password"
          aria-label="Cloud speech key"
          autoComplete="off"
          placeholder={status?.cloudConfigured ? 'Replace key' : 'API key'}
          value={key}
          onChange={({ target }) => setKey(target.value)}
        />
        <Input
          aria-label="Base URL"
          placeholder={DEFAULT_TRANSCRIPTION_URL}
          value={baseUrl}
          onChange={({ target }) => setTypedUrl(target.value)}
        />
        <div className="flex gap-2">
          <Button variant="primary" disabled={!key.trim() || busy !== null} onClick={() => void act('cloud', saveKey)}>
            {busy === 'cloud' ? 'Saving…' : 'Save key'}
          </Button>
          <Button disabled={!status?.cloudConfigured || busy !== null} onClick={() => void act('clear', removeKey)}>
            {busy === 'clear' ? 'Removing…' : 'Remove key'}
          </Button>
        </div>
      </Card>
      <Card title="Local model">
        <p>
          Downloads a small on-device model into this computer's Tallvine data folder. Needs <code>whisper-cli</code>{' '}
          and <code>ffmpeg</code> on the PATH (or in that folder).{' '}
          {local?.ready ? 'Installed.' : (local?.message ?? 'Not installed.')}
        </p>
        <Button className="self-start" disabled={busy !== null} onClick={() => void act('local', download)}>
          {busy === 'local' ? 'Downloading…' : status?.localInstalled ? 'Re-download model' : 'Download model'}
        </Button>
      </Card>
      {note && (
        <FeedbackNotice
          tone={note.tone}
          title={note.tone === 'error' ? 'Voice setup needs attention' : 'Voice setup update'}
          onDismiss={note.tone === 'error' ? undefined : () => setNote(null)}
        >
          {note.message}
        </FeedbackNotice>
      )}
    </>
  )
}

/**
 * The title is also the accessible name, which makes each card a region that screen readers can
 * list.
 */
const Card = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className="zq-card mb-3 flex flex-col gap-2 p-4">
    <h3>{title}</h3>
    {children}
  </section>
)
