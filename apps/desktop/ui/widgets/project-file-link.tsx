import { isOnlyShown } from '@orvenix/common/shown-files'
import { type ComponentProps, useMemo } from 'react'
import { useObjectUrl, useProjectBlob } from '../../data/accessors/project-blobs.ts'
import { useCore } from '../../data/connection/provider.tsx'
import { basename } from '../kit/file-kinds.ts'
import { useTooltip } from '../kit/popups/tooltip.tsx'
import { useUiStore } from '../state/ui-store.ts'

interface Props extends ComponentProps<'a'> {
  projectId: string
  /** The file's path in the project. */
  href: string
  /** Its path on the computer of the core service. */
  absolutePath: string
}

/** Opens a file of the project: with the system's own program, if that only shows it, or in a browser's new window. */
export function ProjectFileLink({ projectId, href, absolutePath, children, onClick, ...rest }: Props) {
  const { openPath } = useCore().host
  const { data: file } = useProjectBlob(projectId, openPath ? null : href) // the system reads the file itself
  const url = useObjectUrl(useMemo(() => file && withoutScripts(file), [file]))
  const opensFolder = openPath && !isOnlyShown(href)
  const [tip, tipLabel] = useTooltip({ text: opensFolder ? `Shows the folder of ${absolutePath}` : absolutePath })
  return (
    <a
      {...rest}
      {...tip}
      href={url ?? '#'}
      target="_blank"
      rel="noreferrer"
      onClick={(event) => {
        // Agents also name files that aren't there, and not every system has a program for each.
        const showInProject = () => useUiStore.getState().openProjectFile(href)
        if (openPath || !url) event.preventDefault()
        if (openPath) openPath(absolutePath).catch(showInProject)
        else if (url) onClick?.(event)
        else showInProject()
      }}
    >
      {children ?? basename(href)}
      {tipLabel}
    </a>
  )
}

/**
 * The file as something that can't run. In a window of its own an HTML or SVG file would be a page of this application
 * and could read the access to the user's computers.
 */
function withoutScripts(file: Blob): Blob {
  if (/^(image\/(?!svg)|audio\/|video\/|application\/(pdf|json)\b)/.test(file.type)) return file
  const isText = /^text\/|xml|javascript/.test(file.type)
  return file.slice(0, file.size, isText ? 'text/plain;charset=utf-8' : 'application/octet-stream')
}
