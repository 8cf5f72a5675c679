import { counted } from '@orvenix/common/counted'
import type { FileEntry } from '@orvenix/model/projects'
import { useEffect, useMemo, useRef } from 'react'
import { formatFileSize } from '../../kit/byte-size.ts'
import { IconButton } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'
import type { ListHandle } from '../../kit/lists/row-list.tsx'
import { Tree } from '../../kit/lists/tree.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { useUiStore } from '../../state/ui-store.ts'
import { FileGlyph } from './file-glyph.tsx'
import { fileAppearance } from '../../widgets/file-appearance.ts'
import { buildFileTree, type FileTreeNode, foldersOf, isFound } from './project-files.ts'
import type { SelectedFile } from './use-selected-file.ts'

const pathOf = ({ path }: FileTreeNode) => path
const nameOf = ({ name }: FileTreeNode) => name
const childrenOf = ({ file, children }: FileTreeNode) => (file ? undefined : children)

interface Props extends SelectedFile {
  projectId: string
  files: readonly FileEntry[]
}

/** Every file of the project, in its folders, and the way to find one. */
export function FileTree({ projectId, files, ...shown }: Props) {
  const { selected, setSelected, query, setQuery, openFolders, setOpenFolders, revealIn } = shown
  const filterRef = useRef<HTMLInputElement>(null)
  const treeRef = useRef<ListHandle>(null)
  const isFiltering = query.trim() !== ''

  const nodes = useMemo(() => buildFileTree(files, query), [files, query])
  const open = useMemo(() => (isFiltering ? foldersOf(nodes) : openFolders), [isFiltering, nodes, openFolders])
  const found = useMemo(() => files.filter(({ path }) => isFound(path, query)).length, [files, query])

  useEffect(() => revealIn(treeRef.current, files))

  return (
    <aside
      aria-label="Project file explorer"
      className="flex w-[clamp(220px,20vw,280px)] max-w-[48%] flex-none flex-col border-e border-line bg-panel max-[780px]:w-52 @max-[440px]:max-h-[35%] @max-[440px]:w-full @max-[440px]:max-w-none @max-[440px]:border-e-0 @max-[440px]:border-b"
    >
      <header className="flex items-center gap-1 px-3 pt-2">
        <div className="zq-lines min-w-0 flex-1">
          <h2>Project files</h2>
          <Tooltip
            text={
              isFiltering ? 'Files matching your search out of all project files' : 'Total saved files in this project'
            }
          >
            <small role="status">{isFiltering ? `${found} of ${files.length} files` : counted(found, 'file')}</small>
          </Tooltip>
        </div>
        <IconButton title="Open saved outputs" size="sm" onClick={() => openOutputs(projectId)}>
          <Icon name="library" width={16} height={16} aria-hidden />
        </IconButton>
      </header>
      <div className="flex items-center gap-1 p-2 ps-3">
        <Input
          ref={filterRef}
          size="sm"
          className="min-w-0 flex-1"
          aria-label="Find project files"
          placeholder="Find a file…"
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          before={<Icon name="search" width={15} height={15} aria-hidden />}
          after={
            query && (
              <IconButton
                title="Clear file search"
                size="xs"
                onClick={() => {
                  setQuery('')
                  filterRef.current?.focus()
                }}
              >
                <Icon name="close" width={14} height={14} aria-hidden />
              </IconButton>
            )
          }
        />
        <IconButton
          title="Collapse all folders"
          size="sm"
          disabled={isFiltering}
          onClick={() => setOpenFolders(new Set())}
        >
          <Icon name="minus" width={16} height={16} aria-hidden />
        </IconButton>
      </div>
      <Tree
        ref={treeRef}
        label="Project files"
        className="flex-1 px-2 pb-3"
        roots={nodes}
        keyOf={pathOf}
        textOf={nameOf}
        childrenOf={childrenOf}
        open={open}
        onFold={({ path }, isOpen) => {
          const folders = new Set(openFolders)
          if (isOpen) folders.add(path)
          else folders.delete(path)
          setOpenFolders(folders)
        }}
        chosen={selected === null ? undefined : [selected]}
        onOpen={({ file }) => file && setSelected(file.path)}
        empty={<p className="p-3 text-muted">{query ? 'No matching files.' : 'This project has no files yet.'}</p>}
      >
        {(node) => <Row node={node} isOpen={open.has(node.path)} />}
      </Tree>
    </aside>
  )
}

function Row({ node: { name, path, file }, isOpen }: { node: FileTreeNode; isOpen: boolean }) {
  const appearance = file && fileAppearance(path)
  return (
    <>
      {appearance ? (
        <FileGlyph kind={appearance.kind} />
      ) : (
        <Icon
          name={isOpen ? 'folderOpen' : 'folder'}
          width={17}
          height={17}
          className="flex-none text-warning"
          aria-hidden
        />
      )}
      <Tooltip text={file ? `${path} · ${formatFileSize(file.size)}` : path} className="min-w-0 flex-auto">
        <span className="truncate">{name}</span>
      </Tooltip>
      {/* Gives way before the name does, whose ending says the same. */}
      <small className="min-w-7 shrink-[99] truncate text-end max-[1100px]:hidden">
        {appearance?.label ?? 'Folder'}
      </small>
    </>
  )
}

function openOutputs(projectId: string): void {
  if (isActiveProject(projectId)) useUiStore.getState().setBoardTab('renders')
}
