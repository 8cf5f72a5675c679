import { counted } from '@orvenix/common/counted'
import { Button } from '../../kit/button.tsx'
import { Icon } from '../../kit/icon.tsx'
import { Tooltip } from '../../kit/popups/tooltip.tsx'
import type { DrawingComments } from './drawing-comments.ts'

interface Props {
  comments: DrawingComments
  /** What the pins are on, for who wonders: a sheet or the drawing's file. */
  place: string
  onClose: () => void
}

/** Opens and closes the comments, in the tool bar of their drawing. */
export function CommentControls({ comments, place, onClose }: Props) {
  const { pins, isRead, commentMode, isOpen, isSavingPin, edit } = comments
  const what = isRead ? `${counted(pins.length, 'pin')} · ${place}` : place
  return (
    <>
      <Tooltip text="Pin a question to this drawing">
        <Button
          variant={commentMode ? 'primary' : 'ghost'}
          size="sm"
          data-testid="comment-mode"
          aria-pressed={isOpen}
          disabled={isSavingPin}
          onClick={isOpen ? onClose : edit.begin}
        >
          <Icon name="pin" width={16} height={16} aria-hidden />
          <span className="max-[480.01px]:sr-only @max-lg:sr-only">Comment</span>
        </Button>
      </Tooltip>
      <span role="status" className="truncate px-2 text-sm text-muted max-[1300px]:sr-only @max-4xl:sr-only">
        {commentMode ? 'Click the board to drop a pin' : what}
      </span>
    </>
  )
}
