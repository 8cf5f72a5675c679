/*
 * Collects what a new or an imported project needs and runs the creation or the import as a task
 * that the dialog owns. In import mode the address suggests the name, and name and folder together
 * give a destination that has to be confirmed as free before submitting is possible. Success
 * leaves through a callback; failure leaves the form as it was, with the error in view. An import
 * can be canceled while it runs.
 */
import type { ImportedRepository } from '@orvenix/model/core-answers'
import { useRef, useState } from 'react'
import { certain } from '../../../data/accessors/certain.ts'
import { useImportDestination, useProjectMaker } from '../../../data/accessors/project-creation.ts'
import { isAbort } from '../../../data/connection/error-help.ts'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Field, Input } from '../../kit/fields/field.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { Segment } from '../../kit/fields/segment.tsx'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { EXAMPLE_URL, suggestedName } from './github-url.ts'
import { ProjectLocation } from './project-location.tsx'
import { useFolderChoice } from './use-folder-choice.ts'
import type { Task } from './use-task.ts'

export type CreationMode = 'create' | 'github'

const MODES = [
  { id: 'create', label: 'New project' },
  { id: 'github', label: 'Import from GitHub' },
] as const

interface Props {
  mode: CreationMode
  onMode: (mode: CreationMode) => void
  task: Task
  onClose: () => void
  onCreated: (projectId: string) => void
  onImported: (repository: ImportedRepository) => void
}

export function ProjectForm({ mode, onMode, task, onClose, onCreated, onImported }: Props) {
  const { create, importRepository } = useProjectMaker()
  const [url, setUrl] = useState('')
  // Null means that the user hasn't touched the name yet, which is different from having emptied
  // it.
  const [typedName, setTypedName] = useState<string | null>(null)
  const place = useFolderChoice()
  const { folder, choose } = place
  // Holds the controller of the latest import for the cancel button. A ref is enough, since
  // nothing on screen depends on it.
  const importRef = useRef<AbortController>(null)

  const imports = mode === 'github'
  // For an address ending in mira/Timer the field shows "Timer" until the user types. From then on
  // "Clock" stays, whatever happens to the address, and an emptied field stays empty because ??
  // passes over null but not ''.
  const typed = typedName ?? suggestedName(url)
  const name = typed.trim()
  // A hook has to be called on each render, so without an import the name is left empty instead of
  // the call being skipped.
  const destination = useImportDestination(imports ? name : '', folder)
  // Compared with false on purpose: no certain answer gives undefined, which must not pass for a
  // free place.
  const isFree = certain(destination)?.exists === false
  // An empty project needs just a name. An import also needs an address and a free destination;
  // whether the address is a valid one isn't checked here but left to the import.
  const canSubmit = name !== '' && (!imports || (url.trim() !== '' && isFree))
  const { running, error } = task
  const isBusy = running !== null

  const submit = () => {
    if (!canSubmit) return
    // The callback is inside the task, after the await, so a failed creation never reports a
    // project.
    if (!imports) return void task.run('create', async () => onCreated((await create(name, folder)).id))
    void task.run('import', async () => {
      // Each attempt needs its own controller: a signal once aborted stays so, and using it again
      // would end the next import at once.
      const abort = new AbortController()
      importRef.current = abort
      try {
        // The signal goes along with the request, so "Cancel import" makes this await fail and the
        // catch below runs for a cancellation as well.
        onImported(await importRepository(url.trim(), name, folder, abort.signal))
      } catch (reason) {
        void destination.refetch() // the place may be taken by now
        // Handed on to the task, whose error the form shows: as a plain notice if it is an abort,
        // otherwise as an error.
        throw reason
      }
    })
  }

  return (
    <form
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        // The form is handled here, so the browser must not submit it and load the page anew.
        event.preventDefault()
        submit()
      }}
    >
      <div className="flex">
        <Segment
          label="Project setup"
          options={MODES.map((option) => ({ ...option, disabled: isBusy }))}
          value={mode}
          onChange={onMode}
        />
      </div>
      {imports && (
        <Field label="Public GitHub URL" hint="Public repositories only. The Git origin stays connected.">
          <Input
            type="url"
            required
            autoFocus
            placeholder={EXAMPLE_URL}
            value={url}
            disabled={isBusy}
            onChange={(event) => setUrl(event.target.value)}
          />
        </Field>
      )}
      <Field label="Project name">
        <Input
          required
          maxLength={80}
          autoFocus={!imports}
          placeholder="My project"
          value={typed}
          disabled={isBusy}
          onChange={(event) => setTypedName(event.target.value)}
        />
      </Field>
      <ProjectLocation
        label="Project location"
        folder={folder}
        chooseLabel="Choose folder…"
        onChoose={choose && (() => void task.run('folder', choose))}
        onUsual={place.chooseUsual}
        isChoosing={running === 'folder'}
        disabled={isBusy}
      >
        {!imports && <p className="zq-hint">A new folder will be created here for your project.</p>}
        {!choose && (
          <p className="zq-hint">
            {place.isThisComputer
              ? 'Folder selection is available in the desktop app.'
              : 'The project will be created on the connected computer.'}
          </p>
        )}
        {imports && name !== '' && <Destination check={destination} disabled={isBusy} />}
      </ProjectLocation>
      {running === 'import' && (
        <p role="status" className="flex items-center gap-2 text-muted">
          <Spinner aria-hidden />
          Cloning repository and checking for KiCad boards…
        </p>
      )}
      {isAbort(error) ? (
        <FeedbackNotice title="Import canceled. No project was added." />
      ) : (
        error !== null && <ErrorNotice error={error} />
      )}
      <div className="zq-actions sticky -bottom-5 -mx-5 -mb-5 border-t border-line bg-panel px-5 py-3">
        {running === 'import' ? (
          <Button onClick={() => importRef.current?.abort()}>Cancel import</Button>
        ) : (
          <Button disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
        )}
        <Button type="submit" variant="primary" disabled={!canSubmit || isBusy}>
          {submitLabel(mode, running)}
        </Button>
      </div>
    </form>
  )
}

/**
 * Choosing a folder is also a running task, but the button keeps its usual label then and is
 * merely disabled.
 */
function submitLabel(mode: CreationMode, running: string | null): string {
  if (running === 'import') return 'Importing…'
  if (running === 'create') return 'Creating…'
  return mode === 'github' ? 'Import project' : 'Create project'
}

interface DestinationProps {
  /**
   * The same query that decides about submitting, so the text shown and the state of the button
   * can't disagree about the destination.
   */
  check: ReturnType<typeof useImportDestination>
  disabled: boolean
}

/** The folder that the import will make, or why it can't. */
function Destination({ check, disabled }: DestinationProps) {
  // While a check is running, an earlier error, its retry button and the "already exists" warning
  // are all hidden, since they speak of the previous answer. A path that is already known stays,
  // with "Checking…" beside it.
  const { data, error, isFetching, refetch } = check
  return (
    <div aria-live="polite" className="flex flex-col gap-2">
      {error && !isFetching ? (
        <>
          <p>
            <b>Couldn’t check the project location.</b> Your import details are kept. Retry, or choose another name or
            location.
          </p>
          <ErrorNotice error={error} />
        </>
      ) : (
        <p className="zq-hint wrap-anywhere">
          Destination: {data && <span className="zq-ref">{data.path}</span>}
          {isFetching && <span className="zq-late"> Checking…</span>}
        </p>
      )}
      {error && !isFetching && (
        <Button size="sm" className="self-start" disabled={disabled} onClick={() => void refetch()}>
          Retry location check
        </Button>
      )}
      {data?.exists && !isFetching && (
        <p role="alert" className="zq-hint">
          This folder already exists. Choose another name or location.
        </p>
      )}
    </div>
  )
}
