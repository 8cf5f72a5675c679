/*
 * Shows the settings of a video as controlled inputs and keeps no state of its own. A change goes
 * to `onForm` as a copy of the form with one field replaced, and shows once the parent passes that
 * copy back as `form`. Submitting calls `onMakeVideo` with no arguments, so the parent has to use
 * the form it already holds.
 */
import { Button } from '../../kit/button.tsx'
import { DisclosureSummary } from '../../kit/disclosure-summary.tsx'
import { Field, Select } from '../../kit/fields/field.tsx'
import {
  type ProductVideoForm,
  VIDEO_ASPECTS,
  VIDEO_BACKGROUNDS,
  VIDEO_DURATIONS,
  VIDEO_PRESETS,
  VIDEO_RESOLUTIONS,
} from './video.ts'

interface Props {
  form: ProductVideoForm
  onForm: (form: ProductVideoForm) => void
  /** Whether a video can be made now. */
  isReady: boolean
  onMakeVideo: () => void
}

/** How the camera moves, and what the video is like. */
export function VideoForm({ form, onForm, isReady, onMakeVideo }: Props) {
  // Builds the select for a field that holds a string: the table's key is stored and its text is
  // shown. Choosing "Square" under Aspect passes on `{ ...form, aspect: 'square' }`. Duration has
  // a select of its own because `target.value` is a string, and "8" has to become the number 8
  // first.
  const choice = (label: string, field: 'preset' | 'resolution' | 'aspect' | 'background', table: object) => (
    <Field label={label}>
      <Select value={form[field]} onChange={({ target }) => onForm({ ...form, [field]: target.value })}>
        {Object.entries(table).map(([id, name]) => (
          <option key={id} value={id}>
            {String(name)}
          </option>
        ))}
      </Select>
    </Field>
  )
  return (
    <form
      className="grid gap-3 p-3 pt-0"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page again.
        event.preventDefault()
        // The button is disabled under the same condition, but a submit event needn't come from a
        // click on it.
        if (isReady) onMakeVideo()
      }}
    >
      <p className="text-sm text-muted">
        Choose the camera motion and duration. An outdated board model is refreshed from the saved PCB first. The video
        stays in this project’s outputs.
      </p>
      <div className="grid grid-cols-[repeat(auto-fit,minmax(200px,1fr))] gap-3">
        {choice('Preset', 'preset', VIDEO_PRESETS)}
        <Field label="Duration">
          <Select
            value={form.durationSec}
            onChange={({ target }) => onForm({ ...form, durationSec: Number(target.value) })}
          >
            {VIDEO_DURATIONS.map((seconds) => (
              <option key={seconds} value={seconds}>
                {seconds}s
              </option>
            ))}
          </Select>
        </Field>
      </div>
      <details>
        <DisclosureSummary icon="settings" label="Output settings" variant="compact" />
        <div className="grid grid-cols-[repeat(auto-fit,minmax(130px,1fr))] gap-3 py-2">
          {choice('Resolution', 'resolution', VIDEO_RESOLUTIONS)}
          {choice('Aspect', 'aspect', VIDEO_ASPECTS)}
          {choice('Background', 'background', VIDEO_BACKGROUNDS)}
        </div>
        <label className="flex items-center gap-2">
          <input
            type="checkbox"
            checked={form.captions}
            onChange={({ target }) => onForm({ ...form, captions: target.checked })}
          />
          Title and spec captions (name, board size, layers, MCU)
        </label>
      </details>
      <Button type="submit" variant="primary" size="sm" disabled={!isReady}>
        Make video
      </Button>
    </form>
  )
}
