/*
 * Lets the user go from a tool's output to a component on the schematic. The output is read either
 * as one focus, which gets a button to show it, or as a choice of sheets. Picking a sheet runs the
 * schematic_focus tool, and the focus read from its result goes to the same kind of request that
 * the button makes. Both ways report trouble in a notice below their buttons.
 */
import type { SchematicFocus, SchematicFocusChoices } from '@orvenix/model/schematic-focus'
import { useState } from 'react'
import { randomId } from '@orvenix/common/random-id'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import { schematicFocusChoicesFromResult, schematicFocusFromResult } from '../../state/schematic-focus.ts'
import { useFocusRequest } from '../../state/schematic-focus-request.ts'
import { useUiStore } from '../../state/ui-store.ts'

/** What a search for a component in the open project has found: the component, or the sheets that it may be on. */
export function FoundComponent({ output }: { output: unknown }) {
  // Output that belongs to another project draws nothing. Without an open project this is null,
  // while output that holds no focus gives undefined below, and the strict comparison keeps the
  // two apart.
  const projectId = useUiStore((ui) => ui.activeProjectId)
  const choices = schematicFocusChoicesFromResult(output)
  const focus = schematicFocusFromResult(output)
  return (
    <>
      {choices?.projectId === projectId && <ChooseSchematicSheet choices={choices} />}
      {focus?.projectId === projectId && <ShowSchematicComponent focus={focus} />}
    </>
  )
}

export function ShowSchematicComponent({ focus }: { focus: SchematicFocus }) {
  const requestFocus = useFocusRequest()
  const [notice, setNotice] = useState('')
  // Asks for the focus, then checks whether it took effect, because a request can end without an
  // error and still not be shown.
  const show = async () => {
    setNotice('')
    // A fresh id for each click tells this request from an earlier one for the same component.
    const request = { ...focus, id: randomId(), requestedAt: Date.now() }
    try {
      await requestFocus(request)
      // Read from the store itself after the wait: a value taken while rendering would be from
      // before the request.
      const isShown = useUiStore.getState().schematicFocus?.focus.id === request.id
      if (!isShown) {
        setNotice(
          'The source changed or this workspace has an unfinished edit. Recheck the board before showing this component.',
        )
      }
    } catch {
      setNotice('Could not verify this board’s current source. Try again when connected.')
    }
  }
  return (
    <div className="flex flex-col items-start gap-1 py-1">
      <Button size="sm" onClick={() => void show()}>
        <Icon name="search" width={16} height={16} aria-hidden /> Show {focus.reference} on schematic
      </Button>
      <Notice text={notice} />
    </div>
  )
}

export function ChooseSchematicSheet({ choices }: { choices: SchematicFocusChoices }) {
  const { projectId, reference, board, expectedHierarchyRevision, sheets } = choices
  const requestFocus = useFocusRequest()
  const { run, state } = useRunTool()
  const [notice, setNotice] = useState('')

  // Runs the tool for the picked sheet and passes on the focus it returns. Each step that fails
  // ends the sequence, so no focus is requested from an incomplete result.
  const choose = async (sheetIdentity: string) => {
    // The project may have been changed since these buttons were drawn.
    if (useUiStore.getState().activeProjectId !== projectId) return
    setNotice('')
    // The revision goes back just as it came with the choices. A missing board is left out
    // altogether and not sent as undefined.
    const args = { projectId, reference, sheetIdentity, expectedHierarchyRevision, ...(board && { board }) }
    const { status, result } = await run('schematic_focus', args)
    // The notice has been cleared above, so the tool's own error, if there is one, shows through
    // from state.error.
    if (status !== 'done') return
    const focus = schematicFocusFromResult(result)
    // The tool can finish and still return something that can't be read as a focus.
    if (!focus) {
      setNotice('This sheet could not be focused. Locate the component again after checking its source.')
      return
    }
    try {
      await requestFocus(focus)
    } catch {
      setNotice('Could not recheck the current board source. Try again when connected.')
    }
  }
  return (
    <section aria-label="Choose schematic sheet" className="flex flex-col gap-1 py-1">
      <p>{reference} appears in more than one sheet. Which instance do you mean?</p>
      <div className="flex max-h-60 flex-col gap-1 overflow-auto p-0.5">
        {sheets.map(({ identity, hierarchyPath, sourcePath }) => (
          <Tooltip key={identity} cut text={sourcePath}>
            <Button
              size="sm"
              className="min-w-0 flex-1 justify-start"
              disabled={state.status === 'running'}
              onClick={() => void choose(identity)}
            >
              <Icon name="schematic" width={16} height={16} aria-hidden />
              <span className="truncate">
                {hierarchyPath} · {sourcePath}
              </span>
            </Button>
          </Tooltip>
        ))}
      </div>
      <Notice text={notice || state.error} />
    </section>
  )
}

/**
 * Stays in the page while its text is empty, since screen readers announce changes in a status
 * region that already exists.
 */
const Notice = ({ text }: { text: string | undefined }) => (
  <p role="status" className="text-sm text-warning">
    {text}
  </p>
)
