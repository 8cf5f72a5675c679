import type { ComponentProps } from 'react'
import { NumberField } from '../../kit/fields/number-field.tsx'

type Props = Omit<ComponentProps<typeof NumberField>, 'onChange'> & { onCommit: (value: number) => void }

/** One number of where and how large a model is. */
export const TransformNumber = ({ onCommit, ...props }: Props) => (
  <NumberField min={-1_000_000} max={1_000_000} decimals={12} unit="" {...props} onChange={onCommit} />
)
