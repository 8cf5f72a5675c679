/*
 * Shows whose comments are listed. A project without an assembly has just its main board, so there
 * is a fixed name; an assembly gets a choice of its sources plus the comments of the project
 * itself.
 */
import { SourceSelect } from '../../widgets/source-select.tsx'
import { ReviewScope } from '../updates/widgets.tsx'
import type { Discussion } from './use-discussion.ts'

/**
 * Stands in the select beside the source ids, but must never reach choose as if it were one.
 */
const LEGACY = '__project__'

/** Chooses whose comments are listed. */
export function CommentScope({ source, isLegacy, setLegacy, isSaving }: Discussion) {
  const { assembly, data, sources, sourceId, choose } = source
  if (!data) return null
  if (!assembly) {
    return (
      <ReviewScope>
        <b className="font-medium text-fg">Main board</b>
      </ReviewScope>
    )
  }
  return (
    <ReviewScope>
      <SourceSelect
        id="comment-source"
        size="sm"
        aria-label="Comment board source"
        label={null}
        placeholder={isLegacy || sourceId ? null : 'Choose a board source…'}
        sources={data.sources}
        value={isLegacy ? LEGACY : sourceId}
        missing={null}
        disabled={sources.isFetching || isSaving}
        onChoose={(id) => {
          // Set for either choice, so that picking a board also leaves the legacy comments.
          setLegacy(id === LEGACY)
          if (id !== LEGACY) choose(id)
        }}
      >
        <option value={LEGACY}>Legacy project comments</option>
      </SourceSelect>
    </ReviewScope>
  )
}
