import type { ComponentProps } from 'react'

type Props = Omit<ComponentProps<'input'>, 'type' | 'hidden' | 'onChange'> & {
  /** Nothing when the user has changed their mind. */
  onFiles: (files: File[]) => void
}

/** The system's question for a file. Whoever has its `ref` asks it by a click. */
export const FileChooser = ({ onFiles, ...rest }: Props) => (
  <input
    {...rest}
    type="file"
    hidden
    onChange={({ currentTarget }) => {
      const files = [...(currentTarget.files ?? [])]
      currentTarget.value = '' // the same file can be chosen again
      onFiles(files)
    }}
  />
)
