import type { ButtonProps } from '../button.tsx'
import { TaskButton } from './task-button.tsx'

type Props = Omit<ButtonProps, 'children' | 'size'> & {
  /** What the question is about: the button's whole name. */
  about: string
  hint?: string
}

/** Hands what is on show to the assistant, with a question that the user goes on with. */
export const AskButton = ({ about, hint = about, ...rest }: Props) => (
  <TaskButton {...rest} icon="sparkles" label="Ask" name={about} hint={hint} />
)
