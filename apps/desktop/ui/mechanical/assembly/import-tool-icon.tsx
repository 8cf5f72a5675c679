/*
 * Chooses the icon for a tool by its name: `align` is drawn here as an inline SVG, the others come
 * from the shared `Icon`, and both take the same size settings.
 */
import { Icon } from '../../kit/icon.tsx'

const SIZE = { width: 17, height: 17, strokeWidth: 1.6, 'aria-hidden': true }

/** What a tool for imported models does. */
export function ImportToolIcon({ name }: { name: 'move' | 'align' | 'measure' }) {
  if (name !== 'align') return <Icon name={name} {...SIZE} />
  return (
    <svg {...SIZE} viewBox="0 0 24 24" fill="none" stroke="currentColor" strokeLinecap="round">
      <path d="M12 3v18M3 12h18" />
      <rect x="4.5" y="4.5" width="5" height="5" rx="1" />
      <rect x="14.5" y="14.5" width="5" height="5" rx="1" />
    </svg>
  )
}
