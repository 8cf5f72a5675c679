/*
 * Frames three views on reviewing a project: packing files, asking the assistant about Git
 * changes, and looking at saved versions. One package state from useReviewPackage serves the whole
 * dialog, and while a ZIP is being made it blocks closing and the buttons that lead elsewhere. The
 * dialog also describes itself to the assistant as a surface. Questions and jumps to a board tab
 * both close it.
 */
import type { ReactNode } from 'react'
import { Button } from '../../kit/button.tsx'
import { AskButton } from '../../kit/bars/ask-button.tsx'
import { Dialog } from '../../kit/popups/dialog.tsx'
import type { ReviewPackageOptions } from '../../outputs/saved/download-selection.ts'
import { askAboutSurface, useAssistantSurface } from '../../state/assistant.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { type BoardTab, useUiStore } from '../../state/ui-store.ts'
import { ErrorNotice } from '../../widgets/error-notice.tsx'
import { PackageView } from './package-view.tsx'
import { useReviewPackage } from './use-review-package.ts'

/**
 * The keys make up ReviewView. A new key widens that type and gives a title, but the dialog stays
 * without content for it until a branch is added below.
 */
const TITLES = { share: 'Share for review', sync: 'Repository review', history: 'Saved versions' }
export type ReviewView = keyof typeof TITLES

const ASK_REVIEW =
  'Help me review this project and prepare a clear hand-off. Check the saved sources and outputs before you recommend what to share.'
/**
 * This question and the next one ask for a plan and rule out carrying it out. A test looks for the
 * last sentence here in the draft.
 */
const ASK_PUSH =
  'Review this project’s Git changes and its remote. Summarize the exact files and commits that would be published, and prepare a push plan for me to review. Do not push anything.'
const ASK_INCOMING =
  'Inspect this project’s Git remote and its incoming changes. Explain additions, replacements and conflicts, and propose a safe pull plan. Do not apply it.'

interface Props {
  projectId: string
  view: ReviewView
  /**
   * Owned by the caller, so that the choices outlast this dialog.
   */
  options: ReviewPackageOptions
  setOptions: (options: ReviewPackageOptions) => void
  onClose: () => void
}

/** What is needed to hand a project to somebody who reviews it. */
export function ReviewDialog({ projectId, view, options, setOptions, onClose }: Props) {
  // Called in each view, not just for sharing: hooks can't depend on a condition, and the surface
  // needs the file count and source mode in the other views as well.
  const content = useReviewPackage(projectId, options)
  const { files, sourceMode, isReady, isBusy, error } = content
  // The details travel as JSON text. With two files chosen they contain "selectedFileCount":2. As
  // long as the source mode is undefined, JSON.stringify leaves its key out. sourceCheckPending is
  // merely the reverse of isReady, so it doesn't tell a failed check from one that is still
  // running.
  const surface = {
    projectId,
    label: TITLES[view],
    priority: 50,
    details: JSON.stringify({
      view,
      selectedFileCount: files.length,
      options,
      projectSourceMode: sourceMode,
      sourceCheckPending: !isReady,
    }),
  }
  useAssistantSurface(surface)

  // The surface is handed over with the question, which therefore keeps its context although the
  // dialog closes right after.
  const ask = (question: string) => {
    askAboutSurface(surface, question)
    onClose()
  }
  // setBoardTab takes no project, so it is called only while this project is the active one.
  // Otherwise the tab of another project would change. The footer buttons are disabled while busy,
  // but the one in the history view isn't, so the check for isBusy is needed here too.
  const open = (tab: BoardTab) => {
    if (isBusy || !isActiveProject(projectId)) return
    onClose()
    useUiStore.getState().setBoardTab(tab)
  }
  return (
    <Dialog
      open
      title={TITLES[view]}
      closeDisabled={isBusy}
      onClose={onClose}
      headerActions={<AskButton about="Ask about this review" disabled={isBusy} onClick={() => ask(ASK_REVIEW)} />}
    >
      {view === 'share' && <PackageView {...{ content, options, setOptions }} />}
      {view === 'sync' && (
        <Section
          title="Review Git changes with the agent"
          text="Inspect local changes, the repository and its remote before deciding what to commit, push or pull. These actions prepare a question in the chat."
        >
          <Button onClick={() => ask(ASK_PUSH)}>Prepare a push review</Button>
          <Button onClick={() => ask(ASK_INCOMING)}>Review incoming changes</Button>
        </Section>
      )}
      {view === 'history' && (
        <>
          <Section
            title="Compare saved versions"
            text="Changes shows saved comparison points and available Git revisions for each board source. Compare versions before deciding what to recover."
          >
            <Button onClick={() => open('diff')}>Open saved comparisons</Button>
          </Section>
          <p className="zq-hint mt-4">
            Position tools offer a limited revert for eligible moves. Board resizing is awaiting integration.
          </p>
        </>
      )}
      {error !== null && (
        <div className="mt-4">
          <ErrorNotice error={error} />
        </div>
      )}
      <div className="zq-actions mt-5 border-t border-line pt-4">
        <Button disabled={isBusy} onClick={() => open('diff')}>
          Review local changes
        </Button>
        <Button variant="ghost" disabled={isBusy} onClick={() => open('files')}>
          Browse project files
        </Button>
      </div>
    </Dialog>
  )
}

/**
 * Lays out a heading, an explanation and a wrapping row for the buttons passed as children.
 */
const Section = ({ title, text, children }: { title: string; text: string; children: ReactNode }) => (
  <section className="grid gap-4">
    <div>
      <h3 className="text-md">{title}</h3>
      <p className="text-muted">{text}</p>
    </div>
    <div className="flex flex-wrap gap-2">{children}</div>
  </section>
)
