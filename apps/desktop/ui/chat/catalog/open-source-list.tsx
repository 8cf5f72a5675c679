/*
 * Lists the catalog's projects below a search field and lets the user pick one. The typed text
 * goes to the catalog query, and a click on a row puts that project's id into the UI store. The
 * row on show as active is found by the same id from the store, so the choice lives outside this
 * component and other views can follow or change it.
 */
import type { OpenCatalogEntry } from '@orvenix/model/catalog'
import { useState } from 'react'
import { useOpenCatalog, useOpenSourcePreview } from '../../../data/accessors/catalog.ts'
import { Button } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { catalogOwnerLabel } from './catalog-labels.ts'
import { CatalogThumb } from './catalog-thumb.tsx'

/** The catalog of open hardware, in the sidebar. */
export function OpenSourceList() {
  const previewOf = useOpenSourcePreview()
  const [find, setFind] = useState('')
  // Each change of the text passes a new value to the query; nothing is trimmed or delayed here.
  const { data, isPending, isError, isFetching, refetch } = useOpenCatalog(find)
  const activeId = useUiStore((ui) => ui.activeOpenSourceId)
  const open = useUiStore((ui) => ui.setActiveOpenSourceId)
  return (
    <>
      <div className="p-3">
        <Input
          type="search"
          className="h-8"
          aria-label="Search open source"
          placeholder="Search open source"
          value={find}
          onChange={(event) => setFind(event.target.value)}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-3">
        {isPending && (
          <p role="status" className="zq-hint zq-late px-2 py-1.5">
            Loading catalog...
          </p>
        )}
        {isError && (
          <div role="alert" className="space-y-2 px-2 py-1.5">
            <p className="zq-hint">Could not load open source projects.</p>
            <Button size="sm" disabled={isFetching} onClick={() => void refetch()}>
              Retry catalog
            </Button>
          </div>
        )}
        <ul>
          {data?.projects.map((project) => (
            <li key={project.id}>
              <OpenSourceRow
                project={project}
                previewSrc={previewOf(project.id)}
                active={project.id === activeId}
                onOpen={() => open(project.id)}
              />
            </li>
          ))}
        </ul>
        {data?.projects.length === 0 && <p className="zq-hint px-2 py-1.5">No matching projects.</p>}
      </div>
    </>
  )
}

interface RowProps {
  project: OpenCatalogEntry
  /**
   * When this is empty, CatalogThumb shows the project's initials, as it does for a picture that
   * fails to load.
   */
  previewSrc: string
  active: boolean
  onOpen: () => void
}

function OpenSourceRow({ project, previewSrc, active, onOpen }: RowProps) {
  // `active || undefined` leaves `aria-current` off the other rows, where `false` would be written
  // out as text.
  return (
    <button type="button" className="zq-row" aria-current={active || undefined} onClick={onOpen}>
      <CatalogThumb src={previewSrc} name={project.name} className="size-9 text-xs" />
      <span className="min-w-0 flex-1">
        <span className="block truncate">{project.name}</span>
        <span className="block truncate text-xs text-muted">{catalogOwnerLabel(project)}</span>
      </span>
    </button>
  )
}
