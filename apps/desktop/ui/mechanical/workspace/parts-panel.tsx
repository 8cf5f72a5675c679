/*
 * Lists the models of the assembly in a floating panel where they can be searched, selected, shown
 * or hidden, and offers the import and the PCB model refresh below the list. What it shows is read
 * from the workspace's view store through small selectors, while clicks go back through the
 * workspace or its session. The search text is the one piece of state held here. The list and the
 * count in the title both get that text, so they follow it together. Keys pressed within the list
 * reach the workspace's own key handling when a part is selected.
 */
import { BOARD_MODEL_PATH } from '@orvenix/model/project-files'
import { useState } from 'react'
import { useStore } from 'zustand'
import { Button, IconButton } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { FloatingPanel } from '../../kit/popups/floating-panel.tsx'
import { Icon } from '../../kit/icon.tsx'
import { List } from '../../kit/lists/list.tsx'
import { BOARD_ENVELOPE } from '../assembly/assembly-items.ts'
import type { ListedItem } from '../assembly/designer-boards.ts'
import { PcbModelStatus } from '../embed/pcb-model-status.tsx'
import { currentModel, isBusy, isEditable } from './mechanical-view.ts'
import { handleKey } from './workspace-keys.ts'
import { matchingParts, partCount } from './workspace-state.ts'
import type { Workspace } from './workspace.ts'

/**
 * Stands outside the component, so the list gets the same function on every render.
 */
const idOf = ({ id }: ListedItem) => id

/**
 * The kind decides first, and the path counts for boards alone. An item of kind 'board' at
 * BOARD_ENVELOPE reads 'KiCad PCB geometry', a board at another path reads 'PCB model', and
 * whatever is neither import nor board counts as generated.
 */
function originOf({ kind, path }: ListedItem): string {
  if (kind === 'import') return 'Imported · original preserved'
  if (kind !== 'board') return 'Generated enclosure'
  return path === BOARD_ENVELOPE ? 'KiCad PCB geometry' : 'PCB model'
}

interface Props {
  workspace: Workspace
  /**
   * The panel just reports the click; the caller has to open whatever picks the file.
   */
  onImport: () => void
}

/** All models of the assembly. */
export function PartsPanel({ workspace, onImport }: Props) {
  // Lost when the panel is closed, as it lives in the component and not in the store. Typing here
  // leaves the selection as it is, even if the selected part drops out of the list.
  const [search, setSearch] = useState('')
  const { go, selectModel, view } = workspace
  const listed = useStore(view, (shown) => shown.listed)
  const current = useStore(view, currentModel)
  const boardModels = useStore(view, (shown) => shown.boardModels)
  const editable = useStore(view, isEditable)
  // Not the same condition as editable: a refresh needs a loaded assembly with nothing in
  // progress, whereas import and the visibility buttons go by isEditable.
  const mayRefresh = useStore(view, (shown) => shown.assembly.loaded && !isBusy(shown))
  // While the designer lends at least one model, the refresh button is left out altogether rather
  // than disabled. Without a designer this is false.
  const hasLent = useStore(view, ({ designer }) => designer !== null && designer.lent.models.length > 0)
  // False as well when the status has no board. It decides three things: the envelope's name, the
  // wording of the refresh button, and whether the loading state of the board models is shown.
  const hasRevision = useStore(view, ({ assembly }) => assembly.status.board?.pcbRevision !== undefined)
  // A board model that is already an item of the assembly turns 'Generate' into 'Refresh', even
  // when the status gives no revision.
  const hasSavedModel = useStore(view, ({ assembly }) => assembly.items.some(({ path }) => path === BOARD_MODEL_PATH))
  // The list gets this both as its text and for the visible label, so the two agree. With a
  // revision known, the envelope goes by 'PCB model' instead of its own name.
  const nameOf = (item: ListedItem) => (item.path === BOARD_ENVELOPE && hasRevision ? 'PCB model' : item.name)
  return (
    <FloatingPanel
      title="Parts"
      tools={<span className="zq-hint">{partCount(listed, search)}</span>}
      closeLabel="Close panel"
      onClose={() => go({ panel: null })}
      className="zq-mechanical-left max-h-(--side-height)"
      footer={
        <>
          <div className="-mx-1.5 flex flex-wrap gap-1">
            <Button variant="ghost" size="sm" disabled={!editable} onClick={onImport}>
              <Icon name="plus" width={16} height={16} aria-hidden />
              Import model
            </Button>
            {!hasLent && (
              <Button variant="ghost" size="sm" disabled={!mayRefresh} onClick={workspace.refreshBoardModel}>
                {hasRevision || hasSavedModel ? 'Refresh PCB model' : 'Generate detailed PCB model'}
              </Button>
            )}
          </div>
          <p className="zq-hint mt-2">Moving parts keeps original files unchanged.</p>
        </>
      }
    >
      <Input
        type="search"
        size="sm"
        aria-label="Find a part"
        placeholder="Find a part…"
        before={<Icon name="search" width={14} height={14} aria-hidden />}
        value={search}
        onChange={(event) => setSearch(event.currentTarget.value)}
      />
      {hasRevision && (
        <div className="mt-3">
          <PcbModelStatus {...boardModels} retry={workspace.retryBoardModels} />
        </div>
      )}
      {/* The first Escape is for the part that is selected, the next one for the panel. */}
      <div onKeyDown={(event) => current && handleKey(event, workspace)}>
        <List
          label="Parts"
          className="zq-mechanical-parts"
          items={matchingParts(listed, search)}
          keyOf={idOf}
          textOf={nameOf}
          chosen={current ? [current.id] : []}
          onChoose={([id]) => selectModel(id ?? null)}
          tools={(item) => <VisibilityButton item={item} workspace={workspace} />}
          empty={
            listed.length > 0 ? (
              <p className="p-3">
                No matching parts.{' '}
                <Button variant="ghost" size="sm" onClick={() => setSearch('')}>
                  Clear search
                </Button>
              </p>
            ) : (
              <p className="p-3 text-muted">Import a model to start your assembly.</p>
            )
          }
        >
          {(item) => (
            <span className={item.visible ? 'zq-lines' : 'zq-lines text-muted'}>
              <b>{nameOf(item)}</b>
              <small>{originOf(item)}</small>
            </span>
          )}
        </List>
      </div>
    </FloatingPanel>
  )
}

function VisibilityButton({ item: { id, name, visible }, workspace }: { item: ListedItem; workspace: Workspace }) {
  // Each row subscribes for itself, so its button follows the store without the panel passing the
  // value down.
  const editable = useStore(workspace.view, isEditable)
  const verb = visible ? 'Hide' : 'Show'
  return (
    <IconButton
      title={`${verb} model`}
      aria-label={`${verb} ${name}`}
      size="sm"
      disabled={!editable}
      onClick={() => workspace.session.patch(id, { visible: !visible })}
    >
      <Icon name={visible ? 'eye' : 'eyeOff'} width={18} height={18} aria-hidden />
    </IconButton>
  )
}
