import { useRef } from 'react'
import { Button, type ButtonProps } from '../../kit/button.tsx'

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
      <input
        ref={inputRef}
        type="file"
        hidden
        aria-label={chooser}
        accept={accept}
        disabled={button.disabled}
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0] ?? null
          currentTarget.value = '' // the same file can be chosen again
          onFile(file)
        }}
      />
    </>
  )
}
