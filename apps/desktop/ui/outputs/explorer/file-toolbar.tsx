import type { FileEntry } from '@orvenix/model/projects'
import { earlierFolder } from '@orvenix/model/project-files'
import { Fragment, type Ref, useState } from 'react'
import { useBoardSources } from '../../../data/accessors/projects.ts'
import { attachPicture } from '../../chat/composer/attach-picture.ts'
import { formatFileSize } from '../../kit/byte-size.ts'
import { Button, IconButton } from '../../kit/button.tsx'
import { Icon, type IconName } from '../../kit/icon.tsx'
import { Badge } from '../../kit/marks.tsx'
import { WorkOnBoardDialog } from '../../review/embed/work-on-board-dialog.tsx'
import { editableSketchPaths } from '../../projects/sketches/sketch-files.ts'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { FileGlyph } from './file-glyph.tsx'
import type { FileAppearance } from '../../widgets/file-appearance.ts'
import { boardFileDestination } from './project-files.ts'
import type { useFileDownload } from '../../widgets/use-file-download.ts'

interface Props {
  projectId: string
  files: readonly FileEntry[]
  file: FileEntry
  appearance: FileAppearance
  download: ReturnType<typeof useFileDownload>
  /** Where the reader of a PDF puts its tools; absent for other files. */
  pdfSlot: Ref<HTMLDivElement> | undefined
  isListOpen: boolean
  onToggleList: () => void
  onAsk: () => void
}

/** What the selected file is, and what can be done with it. */
export function FileToolbar({ projectId, files, file: { path, size }, appearance, download, pdfSlot, ...rest }: Props) {
  const { isListOpen, onToggleList, onAsk } = rest
  const { data: boards, isFetching, isError } = useBoardSources(projectId)
  const destination = boards && !isError ? boardFileDestination(boards, path) : null
  const isPdf = pdfSlot !== undefined
  const [isTakingBack, setTakingBack] = useState(false)

  const openBoardView = () => {
    if (!destination || !isActiveProject(projectId)) return
    const { setAssemblyBoard, setBoardTab } = useUiStore.getState()
    if (destination.selection) setAssemblyBoard(destination.selection)
    setBoardTab(destination.tab)
  }

  return (
    <header className="flex flex-none flex-wrap items-center gap-x-2 gap-y-1 border-b border-line bg-panel px-3 py-1.5">
      <IconButton
        title={isListOpen ? 'Hide file list' : 'Show file list'}
        size="sm"
        aria-expanded={isListOpen}
        onClick={onToggleList}
      >
        <Icon name="sidebar" width={16} height={16} aria-hidden />
      </IconButton>
      <FileGlyph kind={appearance.kind} />
      <span className="zq-ref min-w-0 break-all">
        {path.split('/').map((name, index) => (
          <Fragment key={index}>
            {index > 0 && ' / '}
            {name}
          </Fragment>
        ))}
      </span>
      {!isPdf && (
        <>
          <Badge>{appearance.label}</Badge>
          <small className="text-muted">{formatFileSize(size)}</small>
        </>
      )}
      {isPdf && <div ref={pdfSlot} className="flex max-[1100px]:order-1 max-[1100px]:w-full" />}
      <div role="group" aria-label="Selected file actions" className="ms-auto flex flex-wrap items-center gap-1">
        {destination && (
          <Action
            icon={destination.tab}
            label={destination.tab === 'pcb' ? 'Open board' : 'Open schematic'}
            disabled={isFetching}
            onClick={openBoardView}
          />
        )}
        {earlierFolder(path) && /\.kicad_pcb$/i.test(path) && (
          <Action icon="pcb" label="Work on this board" onClick={() => setTakingBack(true)} />
        )}
        <Action icon="sparkles" label="Ask about this file" onClick={onAsk} />
        {editableSketchPaths(files).includes(path) && (
          <Action
            icon="compose"
            label="Open drawing copy"
            onClick={() => isActiveProject(projectId) && useUiStore.getState().setSketchOpen(true, 'draw', path)}
          />
        )}
        {/\.(?:png|jpe?g)$/i.test(path) && (
          <Action icon="sparkles" label="Use in conversation" onClick={() => attachPicture(projectId, path)} />
        )}
        <Button size="sm" disabled={download.path !== null} onClick={() => void download.download(path)}>
          <Icon name="download" width={15} height={15} aria-hidden />
          {download.path === path ? 'Downloading…' : 'Download file'}
        </Button>
      </div>
      {isTakingBack && <WorkOnBoardDialog projectId={projectId} path={path} onClose={() => setTakingBack(false)} />}
    </header>
  )
}

interface ActionProps {
  icon: IconName
  label: string
  disabled?: boolean
  onClick: () => void
}

const Action = ({ icon, label, disabled, onClick }: ActionProps) => (
  <Button variant="ghost" size="sm" disabled={disabled} onClick={onClick}>
    <Icon name={icon} width={15} height={15} aria-hidden />
    {label}
  </Button>
)
