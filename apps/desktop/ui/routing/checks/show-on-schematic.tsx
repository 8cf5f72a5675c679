import type { BoardSourceSelection } from '@orvenix/model/assembly'
import { useState } from 'react'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { isActiveProject } from '../../state/navigation.ts'
import { schematicFocusChoicesFromResult, schematicFocusFromResult } from '../../state/schematic-focus.ts'
import { useFocusRequest } from '../../state/schematic-focus-request.ts'
import { useUiStore } from '../../state/ui-store.ts'

interface Props {
  projectId: string
  /** The member board, in a project of several. */
  board?: BoardSourceSelection | null
  /** The part that the finding is about. */
  reference: string
  disabled: boolean
  onShown: () => void
}

/** Leads from an item of a finding to its part on the schematic. */
export function ShowOnSchematic({ projectId, board, reference, disabled, onShown }: Props) {
  const { run, state } = useRunTool()
  const requestFocus = useFocusRequest()
  const [notice, setNotice] = useState<string | null>(null)

  const show = async () => {
    setNotice(null)
    const args = { projectId, reference, ...(board && { board }) }
    let { result } = await run('schematic_focus', args)
    const choices = schematicFocusChoicesFromResult(result)
    if (choices?.sheets[0]) {
      // Units of one part can stand on several sheets. From the first one the others are a step away.
      const { expectedHierarchyRevision, sheets } = choices
      const first = { sheetIdentity: sheets[0]!.identity, expectedHierarchyRevision }
      result = (await run('schematic_focus', { ...args, ...first })).result
    }
    const focus = schematicFocusFromResult(result)
    if (!focus || !isActiveProject(projectId)) return
    try {
      await requestFocus(focus)
      if (useUiStore.getState().schematicFocus?.focus.id === focus.id) onShown()
      else setNotice('The source changed or an edit is unfinished. Try again after that.')
    } catch {
      setNotice('Could not verify this board’s current source. Try again when connected.')
    }
  }
  const problem = notice ?? toolFailure(state)
  return (
    <>
      <Button size="sm" disabled={disabled || state.status === 'running'} onClick={() => void show()}>
        <Icon name="schematic" width={16} height={16} aria-hidden />
        Show {reference} on schematic
      </Button>
      {problem && (
        <p role="status" className="w-full text-sm text-warning">
          {problem}
        </p>
      )}
    </>
  )
}
