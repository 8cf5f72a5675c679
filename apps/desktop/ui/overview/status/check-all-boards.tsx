/*
 * Offers a button that runs the checks of an assembly's boards in sequence and a notice that shows
 * progress, then the failures. Each reply is awaited before the next run starts, and the parent is
 * told after each board so that it can reload what it shows. Leaving the page ends the loop before
 * its next board.
 */
import type { ProjectBoardSources } from '@orvenix/model/assembly'
import { useEffect, useRef, useState } from 'react'
import { useRunTool } from '../../../data/accessors/tool-runs.ts'
import { selectedSource } from '../../../data/inspections/assembly.ts'
import { toolFailure } from '../../../data/inspections/tool-reply.ts'
import { Button } from '../../kit/button.tsx'
import { FeedbackNotice } from '../../kit/feedback/feedback-notice.tsx'
import { Icon } from '../../kit/icon.tsx'

interface Props {
  boards: ProjectBoardSources
  disabled: boolean
  /** Is told after each board. */
  onChecked: () => void
}

/** Checks every board of a product, one after another: its PCB and its schematic. */
export function CheckAllBoards({ boards, disabled, onChecked }: Props) {
  const { run } = useRunTool()
  const [current, setCurrent] = useState<string | null>(null)
  const [failures, setFailures] = useState<string[]>([])
  // A ref, because the running loop must see the present value after each await; state would stay
  // as it was at the click.
  const isOpen = useRef(false)
  useEffect(() => {
    // Set here since the ref starts as false, and since React's Strict Mode runs the cleanup once
    // and then the effect again.
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  const { projectId, manifestSha256, sources } = boards
  // Without a manifest hash no board passes, which leaves the button disabled.
  const checked = sources.filter(
    ({ source, pcbPath }) =>
      pcbPath && manifestSha256 && selectedSource(boards, projectId, { sourceId: source.id, manifestSha256 }),
  )

  async function checkAll() {
    setFailures([])
    for (const [index, { source, schematicPath }] of checked.entries()) {
      // Asked only between boards: one that has been started still gets all its runs and its
      // onChecked.
      if (!isOpen.current) return // whoever has left doesn't wait for the rest
      setCurrent(`Checking ${source.name} (${index + 1} of ${checked.length})…`)
      const board = { sourceId: source.id, manifestSha256 }
      for (const kind of schematicPath ? ['drc', 'erc'] : ['drc']) {
        const failure = toolFailure(await run(kind, { projectId, board }))
        // Built on the latest list, as the one in this closure dates from the click. The Set drops
        // a message that drc and erc share, which also keeps the paragraph keys unique.
        if (failure) setFailures((known) => [...new Set([...known, `${source.name}: ${failure}`])])
      }
      onChecked()
    }
    // Frees the button and turns the notice from progress to the failures, or hides it if there
    // are none.
    setCurrent(null)
  }

  return (
    <>
      <Button size="sm" disabled={disabled || current !== null || checked.length === 0} onClick={() => void checkAll()}>
        <Icon name="checklist" width={16} height={16} aria-hidden />
        Check all boards
      </Button>
      {(current || failures.length > 0) && (
        <FeedbackNotice
          className="w-full"
          tone={current ? 'progress' : 'error'}
          title={current ?? 'Some boards could not be checked'}
        >
          {failures.map((failure) => (
            <p key={failure}>{failure}</p>
          ))}
        </FeedbackNotice>
      )}
    </>
  )
}
