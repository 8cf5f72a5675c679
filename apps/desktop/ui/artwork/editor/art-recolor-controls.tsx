/*
 * Offers the colour effects for an artwork image and the settings that go with them. No colour
 * choice is kept here: each control builds a whole new value from the one passed in and hands it
 * to onChange, and the next render shows the outcome. Strength can be set for the effects but not
 * for the original, and the two tones for duotone alone.
 */
import { useDeferredValue, useId, useRef } from 'react'
import { Button } from '../../kit/button.tsx'
import { useRovingFocus } from '../../kit/focus/roving-focus.ts'
import { Slider } from '../../kit/fields/slider.tsx'
import type { ArtGrayImage } from '@orvenix/model/artwork/artwork'
import { type ArtworkRecolor, ORIGINAL_RECOLOR } from '@orvenix/model/artwork/options'
import { RecolorThumbnail } from './recolor-thumbnail.tsx'

/**
 * The literal modes survive for the comparisons below, while the compiler checks each of them
 * against the model's own modes.
 */
const EFFECTS = [
  { mode: 'original', label: 'Original' },
  { mode: 'grayscale', label: 'Grayscale' },
  { mode: 'duotone', label: 'Duotone' },
] as const satisfies { mode: ArtworkRecolor['mode']; label: string }[]

/**
 * Each key names a field of the recolor value, so one input can both read that field and write it
 * back.
 */
const TONES = [
  { key: 'shadow', label: 'Dark tones' },
  { key: 'highlight', label: 'Light tones' },
] as const

interface Props {
  /**
   * With null, or an image without rgba, the effect buttons still work but show their labels
   * alone.
   */
  image: ArtGrayImage | null
  value: ArtworkRecolor
  onChange: (value: ArtworkRecolor) => void
}

/** Effects on the colours of the image, each shown with what it does to it. */
export function ArtRecolorControls({ image, value, onChange }: Props) {
  const titleId = useId()
  const effectsRef = useRef<HTMLDivElement>(null)
  const onKeyDown = useRovingFocus(effectsRef)
  const shown = useDeferredValue(value) // the slider goes before the pictures
  // Hands over a copy, so the shared constant does not itself become the parent's value. Going
  // back to the original thus replaces strength and tones too, whereas changing from one effect to
  // another keeps them.
  const restore = () => onChange({ ...ORIGINAL_RECOLOR })
  // The model holds a fraction, the slider whole percents. An amount of 0.29 times 100 gives
  // 28.999999999999996, which rounding turns into 29, and the slider sends 29 back as 0.29.
  const percent = Math.round(value.amount * 100)
  return (
    <section aria-labelledby={titleId} className="grid gap-2">
      <h3 id={titleId} className="zq-label">
        Recolor artwork
      </h3>
      <p className="zq-hint">Original keeps your image colors. Effects are optional.</p>
      <div
        ref={effectsRef}
        role="group"
        aria-label="Artwork color effects"
        className="grid grid-cols-3 gap-2"
        onKeyDown={onKeyDown}
      >
        {EFFECTS.map(({ mode, label }) => (
          <button
            key={mode}
            type="button"
            aria-label={`${label} artwork colors`}
            aria-pressed={value.mode === mode}
            className="zq-card text-center text-sm"
            onClick={() => (mode === 'original' ? restore() : onChange({ ...value, mode }))}
          >
            {image?.rgba && <RecolorThumbnail image={image} {...shown} mode={mode} />}
            <span className="block py-1">{label}</span>
          </button>
        ))}
      </div>
      {value.mode !== 'original' && (
        <>
          <Slider
            label="Effect strength"
            min={0}
            max={100}
            step={1}
            value={percent}
            valueText={`${percent}%`}
            onChange={(next) => onChange({ ...value, amount: next / 100 })}
          />
          {value.mode === 'duotone' && (
            <div className="grid grid-cols-2 gap-2">
              {TONES.map(({ key, label }) => (
                <label key={key} className="zq-labelled">
                  <span className="zq-label">{label}</span>
                  <span className="zq-field" data-size="sm">
                    <input
                      type="color"
                      aria-label={label}
                      value={value[key]}
                      onChange={(event) => onChange({ ...value, [key]: event.currentTarget.value })}
                    />
                    <span className="zq-ref">{value[key]}</span>
                  </span>
                </label>
              ))}
            </div>
          )}
          <Button size="sm" onClick={restore}>
            Reset to original colors
          </Button>
        </>
      )}
    </section>
  )
}
