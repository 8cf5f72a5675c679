import { useState } from 'react'
import { cn } from '../../kit/cn.ts'
import { catalogInitials } from './catalog-labels.ts'

interface Props {
  /** Empty where there is no picture. */
  src: string
  name: string
  /** Gives the size. */
  className: string
}

/** The picture of a catalog project, or its initials. */
export function CatalogThumb({ src, name, className }: Props) {
  const [failedSrc, setFailedSrc] = useState<string | null>(null)
  const look = cn('flex-none rounded-md bg-panel-2', className)
  if (src && src !== failedSrc) {
    return <img src={src} alt="" className={cn('object-cover', look)} onError={() => setFailedSrc(src)} />
  }
  return (
    <span aria-hidden className={cn('grid place-items-center font-medium text-muted', look)}>
      {catalogInitials(name)}
    </span>
  )
}
