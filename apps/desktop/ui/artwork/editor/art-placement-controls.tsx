/*
 * Sets the place of the artwork by typed numbers and by buttons for centring, fitting and
 * resetting. The parent owns the placement: each edit builds a complete new one from the current
 * value and hands it over. With locked proportions a change of one side recalculates the other,
 * and a result that is too large is dropped.
 */
import { useId } from 'react'
import { Button } from '../../kit/button.tsx'
import { CheckLine } from '../../kit/fields/check-box.tsx'
import { Disclosure } from '../../kit/disclosure.tsx'
import { NumberField } from '../../kit/fields/number-field.tsx'
import type { ImageCrop } from '@orvenix/model/artwork/options'
import { type ArtPlacement, LARGEST_IMAGE_MM, SMALLEST_IMAGE_MM } from '@orvenix/model/artwork/placement'

/**
 * The keys index the placement and tell write() what to replace, so they must be names of its
 * fields. Just the two sides have limits; the centre is not bounded here.
 */
const FIELDS = [
  { key: 'centerXmm', label: 'Centre X (mm)' },
  { key: 'centerYmm', label: 'Centre Y (mm)' },
  { key: 'widthMm', label: 'Image width (mm)', min: SMALLEST_IMAGE_MM, max: LARGEST_IMAGE_MM },
  { key: 'heightMm', label: 'Image height (mm)', min: SMALLEST_IMAGE_MM, max: LARGEST_IMAGE_MM },
  { key: 'rotationDeg', label: 'Rotation (°)', step: 1 },
] as const

interface Props {
  crop: ImageCrop
  value: ArtPlacement
  onChange: (placement: ArtPlacement) => void
  lock: boolean
  onLock: (lock: boolean) => void
  onFit: () => void
  onReset: () => void
  /** Those of the board. */
  widthMm: number
  heightMm: number
}

/** Where the image lies on the board, in numbers. */
export function ArtPlacementControls(props: Props) {
  const { crop, value, onChange, lock, onLock, onFit, onReset, widthMm, heightMm } = props
  const titleId = useId()
  // A circle is locked whatever `lock` says. The parent's `lock` is not touched, so it applies
  // again with another crop.
  const isLocked = lock || crop === 'circle'
  const write = (key: keyof ArtPlacement, number: number) => {
    const next = { ...value, [key]: number }
    // The ratio comes from the old `value`, since `next` already holds the new side. For 40 × 20,
    // a width of 60 gives 60 × 20 / 40 = 30.
    if (isLocked && key === 'widthMm') next.heightMm = (number * value.heightMm) / value.widthMm
    if (isLocked && key === 'heightMm') next.widthMm = (number * value.widthMm) / value.heightMm
    // The limits of a field cover the typed side alone, while the derived one may still grow too
    // large. The whole edit is then dropped, not clamped.
    if (Math.max(next.widthMm, next.heightMm) <= LARGEST_IMAGE_MM) onChange(next)
  }
  // Centring on a board of 80 × 50 writes 40 and 25, and leaves size and rotation alone.
  return (
    <section aria-labelledby={titleId} className="grid gap-2">
      <h3 id={titleId} className="zq-label">
        Artwork placement
      </h3>
      <p className="zq-hint">
        Drag the outlined image on the board. Pull a corner to resize or the round handle to rotate.
      </p>
      <Disclosure label="Exact position & size" variant="compact" className="grid-cols-2 gap-2">
        {FIELDS.map(({ key, ...field }) => (
          <NumberField
            key={key}
            {...field}
            unit=""
            size="sm"
            decimals={2}
            value={value[key]}
            onChange={(number) => write(key, number)}
          />
        ))}
      </Disclosure>
      <CheckLine label="Lock proportions" checked={isLocked} disabled={crop === 'circle'} onChange={onLock} />
      <div className="flex flex-wrap gap-1.5">
        <Button size="sm" onClick={() => onChange({ ...value, centerXmm: widthMm / 2, centerYmm: heightMm / 2 })}>
          Centre
        </Button>
        <Button size="sm" onClick={onFit}>
          Fit to board
        </Button>
        <Button size="sm" onClick={onReset}>
          Reset
        </Button>
      </div>
      <p className="zq-hint">Crop and image move together. The board stays fixed.</p>
    </section>
  )
}
