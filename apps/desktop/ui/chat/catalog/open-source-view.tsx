/*
 * Shows the catalog project whose id the UI store holds, with its picture, its description and a
 * button to remix it. OpenSourceView renders nothing without an id; with one, CatalogPage loads
 * the project and takes the remix action and its progress from `useRemix`. While a project of the
 * user is open, the page also describes itself to the assistant as a catalog preview. HeroPicture
 * shows initials where there is no picture to show.
 */
import { messageOf } from '@orvenix/common/message-of'
import { useState } from 'react'
import { useOpenSourcePreview, useOpenSourceProject } from '../../../data/accessors/catalog.ts'
import { Button } from '../../kit/button.tsx'
import { LoadError } from '../../kit/feedback/load-error.tsx'
import { Spinner } from '../../kit/marks.tsx'
import { useAssistantSurface } from '../../state/assistant.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { catalogInitials, catalogOwnerLabel } from './catalog-labels.ts'
import { useRemix } from './remix.ts'

/** The page of the chosen catalog project. */
export default function OpenSourceView() {
  const id = useUiStore((ui) => ui.activeOpenSourceId)
  return id && <CatalogPage id={id} />
}

function CatalogPage({ id }: { id: string }) {
  const previewOf = useOpenSourcePreview()
  const activeProjectId = useUiStore((ui) => ui.activeProjectId)
  const { data: project, isPending, isError, refetch } = useOpenSourceProject(id)
  const { remix, isPending: isCloning, error } = useRemix(id)

  // Stands before the early returns below, because hooks must run in the same order on each
  // render. It therefore covers loading and failure too: until the project is there, the label
  // uses the id, as in `Catalog / mira/usb-timer`.
  useAssistantSurface(
    activeProjectId === null
      ? null
      : {
          projectId: activeProjectId,
          scope: 'catalog',
          label: `Catalog / ${project?.name ?? id}`,
          priority: 10,
          details: JSON.stringify({
            catalogId: id,
            name: project?.name,
            loading: isPending,
            loadFailed: isError,
            creatingRemix: isCloning,
            instruction:
              'This is a preview from the open-source catalog, not a board of the active project. Remixing it creates a separate local project.',
          }),
        },
  )

  if (isPending) {
    return (
      <p role="status" className="flex h-full items-center justify-center gap-2 text-muted">
        <Spinner /> Loading project…
      </p>
    )
  }
  // The check is on the data and not on `isError`, so a project that is already there stays on
  // show whatever a later request reports.
  if (!project) return <LoadError title="Could not load this project" onRetry={() => void refetch()} />

  // With a project open, the same button asks to close it instead of cloning; `useRemix` decides
  // this again from the store at the click.
  const action = activeProjectId ? 'Close project to remix' : 'Remix'
  return (
    <article className="flex h-full min-h-0 flex-col bg-bg" data-testid="open-source-view" aria-label={project.name}>
      <header className="flex flex-none items-center gap-4 border-b border-border px-6 py-3">
        <div className="min-w-0 flex-1">
          <h2 className="truncate text-lg">{project.name}</h2>
          <p className="truncate text-sm text-muted">{catalogOwnerLabel(project)}</p>
        </div>
        <Button variant="primary" data-testid="remix" disabled={isCloning} onClick={remix}>
          {isCloning ? 'Cloning…' : action}
        </Button>
      </header>
      <HeroPicture key={id} src={previewOf(id, 'hero')} name={project.name} />
      {project.description && (
        <p className="max-h-[30%] flex-none overflow-y-auto py-4 ps-6 pe-[var(--zq-assistant-room,24px)] text-md whitespace-pre-line">
          {project.description}
        </p>
      )}
      {error && (
        <p role="alert" className="flex-none py-3 ps-6 pe-[var(--zq-assistant-room,24px)] text-danger">
          {messageOf(error)}
        </p>
      )}
    </article>
  )
}

function HeroPicture({ src, name }: { src: string; name: string }) {
  // Counts for one project's picture: the parent's `key={id}` mounts this anew for another id, so
  // one failure doesn't hide the next picture.
  const [hasFailed, setHasFailed] = useState(false)
  return (
    <div className="grid min-h-0 flex-1 grid-cols-1 grid-rows-1 place-items-center p-6">
      {src && !hasFailed ? (
        <img
          src={src}
          alt={`${name} 3D preview`}
          className="size-full object-contain"
          onError={() => setHasFailed(true)}
        />
      ) : (
        <div className="space-y-3 text-center text-muted">
          <div aria-hidden className="mx-auto grid size-28 place-items-center rounded-xl bg-panel-2 text-2xl">
            {catalogInitials(name)}
          </div>
          <p>No 3D preview yet.</p>
        </div>
      )}
    </div>
  )
}
