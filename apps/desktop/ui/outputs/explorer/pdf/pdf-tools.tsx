import { useState } from 'react'
import { Button, IconButton } from '../../../kit/button.tsx'
import { cn } from '../../../kit/cn.ts'
import { Input } from '../../../kit/fields/field.tsx'
import { Icon } from '../../../kit/icon.tsx'
import { LEAST_ZOOM, MOST_ZOOM, type PdfView, typedPage, zoomStep } from './page-size.ts'

interface Props {
  /** Within another bar. */
  isCompact: boolean
  /** Unknown until the document is open. */
  count: number | undefined
  view: PdfView
  /** At which the page was drawn. */
  scale: number
  onChange: (view: Partial<PdfView>) => void
}

export function PdfTools({ isCompact, count, view: { page, zoom, fit }, scale, onChange }: Props) {
  const [typed, setTyped] = useState<string | null>(null)
  const isClosed = count === undefined
  const take = () => {
    const wanted = typedPage(typed ?? '', count ?? 0)
    setTyped(null)
    if (wanted !== null && wanted !== page) onChange({ page: wanted })
  }
  const fitButton = (mode: PdfView['fit'], label: string) => (
    <Button
      variant="ghost"
      size="sm"
      disabled={isClosed}
      aria-pressed={zoom === null && fit === mode}
      onClick={() => onChange({ fit: mode, zoom: null })}
    >
      {label}
    </Button>
  )
  return (
    <div
      role="group"
      aria-label="PDF page and zoom controls"
      className={cn('zq-toolbar flex-wrap', !isCompact && 'border-b border-line bg-panel')}
    >
      <IconButton
        title="Previous PDF page"
        size="sm"
        disabled={isClosed || page <= 1}
        onClick={() => onChange({ page: page - 1 })}
      >
        <Icon name="chevronLeft" width={16} height={16} aria-hidden />
      </IconButton>
      <Input
        size="sm"
        aria-label="PDF page number"
        inputMode="numeric"
        className="w-12 text-center"
        disabled={isClosed}
        value={typed ?? page}
        onChange={(event) => setTyped(event.target.value)}
        onBlur={take}
        onKeyDown={(event) => {
          if (event.key === 'Enter') take()
          if (event.key === 'Escape') setTyped(null)
        }}
      />
      <span className="px-1 whitespace-nowrap text-muted">of {count ?? '…'}</span>
      <IconButton
        title="Next PDF page"
        size="sm"
        disabled={isClosed || page >= count}
        onClick={() => onChange({ page: page + 1 })}
      >
        <Icon name="chevronRight" width={16} height={16} aria-hidden />
      </IconButton>
      <hr />
      <IconButton
        title="Zoom out PDF"
        size="sm"
        disabled={isClosed || scale <= LEAST_ZOOM}
        onClick={() => onChange({ zoom: zoomStep(scale, -1) })}
      >
        <Icon name="minus" width={16} height={16} aria-hidden />
      </IconButton>
      <span className="w-11 text-center tabular-nums">{Math.round(scale * 100)}%</span>
      <IconButton
        title="Zoom in PDF"
        size="sm"
        disabled={isClosed || scale >= MOST_ZOOM}
        onClick={() => onChange({ zoom: zoomStep(scale, 1) })}
      >
        <Icon name="plus" width={16} height={16} aria-hidden />
      </IconButton>
      {fitButton('page', 'Fit page')}
      {fitButton('width', 'Fit width')}
    </div>
  )
}
