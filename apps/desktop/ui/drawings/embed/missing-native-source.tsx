/*
 * Offers ways to supply a schematic or board file that a view lacks, and drafts the matching
 * request to the assistant. What is known about the gap is gathered once into `missing`, which
 * feeds both the text on screen and the details given to the assistant. `request` is the common
 * end of finding, generating and importing; importing first lets the user pick files and attaches
 * them. Because picking takes time, `stillApplies` is asked again after it. Once an assistant run
 * exists for the project, a link to its conversation replaces the choices.
 */
import { messageOf } from '@orvenix/common/message-of'
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useEffect, useRef, useState } from 'react'
import { type AssistantRun, useProjectAssistantRuns } from '../../../data/accessors/project-threads.ts'
import { useProject } from '../../../data/accessors/projects.ts'
import { useCore } from '../../../data/connection/provider.tsx'
import type { AssemblySelection } from '../../../data/inspections/assembly.ts'
import { hasOldSheets, nativeSourceCandidates } from '../../../data/inspections/native-sources.ts'
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { EmptyState } from '../../kit/feedback/empty-state.tsx'
import { basename } from '../../kit/file-kinds.ts'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { attachToMessage } from '../../state/add-to-draft.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import {
  designFiles,
  missingSourceDetails,
  missingSourceText,
  type NativeKind,
  nativeLabel,
  sourceQuestion,
  type SourceRequest,
} from '../tab/missing-source.ts'

interface Props {
  projectId: string
  kind: NativeKind
  /** Whether something can be asked for now. */
  enabled: boolean
  /** Whether the user sees it. */
  visible?: boolean
  /** The board's folder in the project. */
  directory?: string
  /** The member board that is shown, in a project of several. */
  selection?: AssemblySelection
  membership?: ProjectBoardSources
  /** What the board is called. */
  name?: string
}

/**
 * Stands in the place of a drawing whose KiCad file is missing. Each way out drafts a request for the agent, which the user
 * reviews and sends; nothing else happens here. Mount it afresh for each board.
 */
export function MissingNativeSource(props: Props) {
  const { projectId, kind, enabled, visible = true, directory = '.', selection, membership, name } = props
  const project = useProject(projectId)
  const { runs } = useProjectAssistantRuns(projectId)
  const { host } = useCore()
  // Does more than label the button: it turns the other actions off and holds back the switch to
  // `AgentAtWork`.
  const [isPicking, setPicking] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const isMounted = useIsMounted()

  // Until the project has loaded, its files count as an empty list, so there are no candidates
  // yet. `source` stays undefined without a membership or a selection.
  const missing = {
    kind,
    directory,
    selection,
    source: membership?.sources.find(({ source }) => source.id === selection?.sourceId),
    candidates: nativeSourceCandidates(project.data?.files ?? [], kind, directory, membership),
    inventoryFailed: project.isError,
    hasOldSheets: kind === 'schematic' && hasOldSheets(project.data?.files ?? [], directory),
  }
  const label = nativeLabel(kind)
  const surface = { projectId, label: `${name ?? 'Board'} / Add ${label}`, details: missingSourceDetails(missing) }
  // Passing null while the view is out of sight keeps a hidden panel from offering itself as what
  // the assistant is asked about.
  useAssistantSurface(visible ? { ...surface, priority: 15 } : null)

  /** The user may have gone on to another project or board meanwhile. */
  const stillApplies = () => isMounted() && isActiveProject(projectId) && (!selection || isChosen(selection))
  // If the view no longer applies nothing is drafted, and no error is shown.
  const request = (what: SourceRequest) => {
    if (enabled && stillApplies()) askAboutSurface(surface, sourceQuestion(what, kind, name))
  }
  const importFiles = async () => {
    // Refuses a second picker while one is open.
    if (!enabled || isPicking || !stillApplies()) return
    setPicking(true)
    setError(null)
    try {
      const paths = await host.pickFile({ multiple: true, filters: [designFiles(kind)] })
      // The picker can stay open for long, so the board is checked again before files go into a
      // draft. An empty choice ends here without a request.
      if (paths.length === 0 || !stillApplies()) return
      // Each file is attached on its own, and one request then covers them all.
      for (const path of paths) {
        attachToMessage(projectId, { path, mime: 'text/plain', label: basename(path) })
      }
      request('import')
    } catch (failure) {
      // Only mounting matters here, since the message belongs to this panel and not to a draft.
      if (isMounted()) setError(messageOf(failure))
    } finally {
      // Runs after the early return and after a failure too, so the buttons come back in each
      // case.
      if (isMounted()) setPicking(false)
    }
  }

  // Waits while files are being picked, so a run that starts meanwhile doesn't take the panel away
  // in the middle of an import.
  if (runs.length > 0 && !isPicking) {
    return <AgentAtWork label={label} onOpen={() => stillApplies() && openConversation(runs)} />
  }
  const { candidates } = missing
  // Candidates and requests share this switch, but retrying the file list doesn't, so it works
  // even when nothing can be asked for.
  const isOff = !enabled || isPicking
  return (
    <EmptyState
      icon={kind}
      title={name ? `Add this board’s ${label}` : `Add a ${label}`}
      action={
        <>
          {candidates.length > 0 && (
            <details className="mt-2 w-full max-w-md text-start">
              <DisclosureSummary icon="folder" label="Possible source files" badge={candidates.length} />
              <ul className="p-1">
                {candidates.map((path) => (
                  <li key={path}>
                    <Candidate path={path} disabled={isOff} onOpen={() => stillApplies() && openFile(path)} />
                  </li>
                ))}
              </ul>
            </details>
          )}
          {missing.inventoryFailed && (
            <Button size="sm" onClick={() => void project.refetch()}>
              Retry source files
            </Button>
          )}
          <div className="zq-actions mt-3 justify-center">
            <Button disabled={isOff} onClick={() => request('find')}>
              {candidates.length > 0 ? 'Find matching source' : 'Find with agent'}
            </Button>
            {host.platform !== 'web' && ( // no page is told where files lie
              <Button disabled={isOff} onClick={() => void importFiles()}>
                {isPicking ? 'Choosing files…' : `Import ${label}`}
              </Button>
            )}
            <Button disabled={isOff} onClick={() => request('generate')}>
              Generate with agent
            </Button>
          </div>
          <p className="zq-hint mt-3">Review the request in Ask Tallvine, then send when ready.</p>
          {error && (
            <p role="alert" className="mt-2 text-sm text-danger">
              {error}
            </p>
          )}
        </>
      }
    >
      {missingSourceText(missing)}
    </EmptyState>
  )
}

const AgentAtWork = ({ label, onOpen }: { label: string; onOpen: () => void }) => (
  <EmptyState icon="sparkles" title="Assistant is working" action={<Button onClick={onOpen}>Open conversation</Button>}>
    Follow the work in Ask Tallvine. No {label} has been linked to this view yet.
  </EmptyState>
)

const Candidate = ({ path, disabled, onOpen }: { path: string; disabled: boolean; onOpen: () => void }) => (
  <Button variant="ghost" size="sm" className="zq-ref" disabled={disabled} onClick={onOpen}>
    {path}
  </Button>
)

const openFile = (path: string) => useUiStore.getState().openProjectFile(path)

/**
 * All three values must match. The same source and instance under another manifest hash count as a
 * different choice, so a request begun for the old one is dropped.
 */
function isChosen({ projectId, sourceId, manifestSha256, instanceId }: AssemblySelection): boolean {
  const chosen = useUiStore.getState().assemblyBoardByProject[projectId]
  // With nothing chosen for the project the first comparison fails, and the other two aren't
  // evaluated.
  return chosen?.sourceId === sourceId && chosen.manifestSha256 === manifestSha256 && chosen.instanceId === instanceId
}

/** That of the agent whose chat is open, else of the one that has worked the longest. */
function openConversation(runs: readonly AssistantRun[]): void {
  const { activeThreadId, setActiveThread, focusComposer } = useUiStore.getState()
  // With runs in threads A and B and B open, B stays; with C open, A is taken as the first. An
  // empty list changes no thread but still focuses the composer.
  const run = runs.find(({ thread }) => thread.id === activeThreadId) ?? runs[0]
  if (run) setActiveThread(run.thread.id)
  focusComposer()
}

/**
 * A ref and not state, so code that resumes after an `await` sees the present value and not that
 * of the render it began in.
 */
function useIsMounted(): () => boolean {
  const isMounted = useRef(false)
  useEffect(() => {
    // Set in the effect and not as the initial value, because React's strict mode runs the cleanup
    // and then the effect again, and the value has to return to true.
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return () => isMounted.current
}
