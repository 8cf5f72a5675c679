import { useState } from 'react'
import { Button } from '../../kit/button.tsx'
import { WorkOnBoardDialog } from './work-on-board-dialog.tsx'

interface Props {
  projectId: string
  /** Where the board lies as it was before a tool has replaced it. */
  path: string
  /** The user has decided, whatever it was. */
  onDecided?: () => void
}

/** Leads back from what a tool has just done to the board. */
export function WayBack({ projectId, path, onDecided }: Props) {
  const [isAsking, setAsking] = useState(false)
  const close = () => {
    setAsking(false)
    onDecided?.()
  }
  return (
    <>
      <p className="zq-hint wrap-anywhere">Before the last change the board was as in {path}.</p>
      <Button size="sm" className="justify-self-start self-start" onClick={() => setAsking(true)}>
        Take it back…
      </Button>
      {isAsking && <WorkOnBoardDialog projectId={projectId} path={path} onClose={close} />}
    </>
  )
}
