/*
 * Shows the artwork editor for one project, driven by the store of the workspace that
 * `useArtworkWorkspace` returns. An image comes in through the file chooser or by a drop on the
 * screen, and both ways end in `workspace.onFile`. Once the store holds a `gray` image the tools
 * join the preview, which is there from the start. `useFocusOnImage` then looks after the keyboard
 * focus while the buttons change places.
 */
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { ConfirmationToast } from '../../kit/popups/confirmation-toast.tsx'
import { FileChooser } from '../../kit/fields/file-chooser.tsx'
import { useFileDrop } from '../../kit/fields/file-drop.ts'
import { focusIfLost } from '../../kit/focus/focus.ts'
import { isOccupied } from '../workspace/artwork-state.ts'
import { useArtworkWorkspace } from '../workspace/use-artwork.ts'
import { ArtworkPreview } from './artwork-preview.tsx'
import { ArtworkTools } from './artwork-tools.tsx'
import './artwork.css'

/** Turns a picture into artwork on a board: its tools at the left, the finished board beside them. */
export function OwnedArtworkWorkspace({ projectId }: { projectId: string | null }) {
  const workspace = useArtworkWorkspace(projectId)
  const hasImage = useStore(workspace.view, ({ gray }) => gray !== null)
  // An error takes the place of the note. Persistent notes are left out further down, so only
  // passing ones become a toast.
  const note = useStore(workspace.view, (state) => (state.error ? null : state.note))
  const screenRef = useRef<HTMLDivElement>(null)
  const inputRef = useRef<HTMLInputElement>(null)
  const chooseImage = () => inputRef.current?.click()
  // Of several files dropped at once only the first is taken, as with the chooser.
  const drop = useFileDrop(([file]) => void workspace.onFile(file), useStore(workspace.view, isOccupied))
  // While loading this is null, so replacing one image by another goes true, null, true and the
  // effect runs again at the end. With `hasImage` alone it would stay true and nothing would run.
  useFocusOnImage(screenRef, useStore(workspace.view, ({ loading }) => loading) ? null : hasImage)
  return (
    <div ref={screenRef} className="zq-artwork" {...drop.props}>
      <FileChooser
        ref={inputRef}
        accept="image/png,image/jpeg,image/webp,image/gif"
        aria-label="Choose artwork image"
        onFiles={([file]) => void workspace.onFile(file)}
      />
      <div className="zq-artwork-room">
        {hasImage && <ArtworkTools workspace={workspace} isOver={drop.isOver} onChooseImage={chooseImage} />}
        <ArtworkPreview workspace={workspace} isOver={drop.isOver} onChooseImage={chooseImage} />
      </div>
      {note && !note.persistent && (
        <ConfirmationToast key={`${note.title}\n${note.message}`} title={note.title} onDismiss={workspace.dismissNote}>
          {note.message}
        </ConfirmationToast>
      )}
    </div>
  )
}

/**
 * The button that chooses the image stands elsewhere once there is one, and while it is read there is none. Whoever works with
 * the keyboard finds themselves at the new one. `hasImage` is null in the meantime.
 */
function useFocusOnImage(screenRef: RefObject<HTMLElement | null>, hasImage: boolean | null) {
  // Outlives the button that had the focus: removing a focused element sends no `focusin`, so this
  // still says that the user was last at work in here.
  const isWorking = useRef(false)
  useLayoutEffect(() => {
    const screen = screenRef.current
    if (!screen) return undefined
    const note = ({ target }: FocusEvent) => {
      isWorking.current = screen.contains(target as Node)
    }
    // Listens on the document, since focus that moves outside the screen has to set the flag back
    // to false.
    document.addEventListener('focusin', note)
    return () => document.removeEventListener('focusin', note)
  }, [screenRef])
  // A layout effect runs once the new buttons are in the page and before they are painted, so the
  // query finds the current one. On first showing the flag is still false, and the focus stays
  // where it was.
  useLayoutEffect(() => {
    if (hasImage === null || !isWorking.current) return undefined
    return focusIfLost(() => screenRef.current?.querySelector<HTMLElement>('[data-choose-image]'))
  }, [screenRef, hasImage])
}
