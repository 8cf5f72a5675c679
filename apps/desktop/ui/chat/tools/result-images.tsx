import { memo } from 'react'
import { ProjectImage } from '../../widgets/project-image.tsx'
import { useUiStore } from '../../state/ui-store.ts'
import { extractImages } from './tool-results.ts'

/** The images in a tool's output. They are looked for once: an output can hold megabytes. */
export const ResultImages = memo(function ResultImages({ output, inspection = false }: Props) {
  const images = extractImages(output, 0, inspection)
  if (images.length === 0) return null
  return (
    <div className="flex flex-wrap items-start gap-2 py-1">
      {images.map(({ kind, src }, index) =>
        kind === 'data' ? (
          <img
            key={index}
            src={src}
            alt="tool result"
            className="max-h-[70vh] rounded-md border border-border bg-(--zq-paper)"
          />
        ) : (
          <ActiveProjectImage key={index} path={src} />
        ),
      )}
    </div>
  )
})

interface Props {
  output: unknown
  /** Also those that the agent only looked at. */
  inspection?: boolean
}

const ActiveProjectImage = ({ path }: { path: string }) => (
  <ProjectImage projectId={useUiStore((ui) => ui.activeProjectId)} path={path} />
)
