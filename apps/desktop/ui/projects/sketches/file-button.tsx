import { useRef } from 'react'
import { Button, type ButtonProps } from '../../kit/button.tsx'
import { FileChooser } from '../../kit/fields/file-chooser.tsx'

interface Props extends Omit<ButtonProps, 'onClick'> {
  /** Names the file chooser. */
  chooser: string
  accept: string
  /** Nothing when the user has changed their mind. */
  onFile: (file: File | null) => void
}

/** A button that asks for a file. */
export function FileButton({ chooser, accept, onFile, ...button }: Props) {
  const inputRef = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button {...button} onClick={() => inputRef.current?.click()} />
      <FileChooser
        ref={inputRef}
        aria-label={chooser}
        accept={accept}
        disabled={button.disabled}
        onFiles={([file = null]) => onFile(file)}
      />
    </>
  )
}
