import { cn } from '../../kit/cn.ts'
import { Icon } from '../../kit/icon.tsx'
import { principalInitials } from './account-label.ts'

interface Props {
  /** The account's name. Empty: nobody is signed in. */
  label: string
  size?: 'sm' | 'lg'
}

const SIZES = { sm: 'size-6 text-xs', lg: 'size-12 text-lg' }

export const Avatar = ({ label, size = 'sm' }: Props) => (
  <span
    aria-hidden
    className={cn(
      'inline-grid flex-none place-items-center rounded-full border border-border bg-panel-2 font-semibold',
      SIZES[size],
    )}
  >
    {label ? principalInitials(label) : <Icon name="person" width={size === 'lg' ? 22 : 14} />}
  </span>
)
