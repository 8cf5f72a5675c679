import { Button } from '../../kit/button.tsx'
import { Input } from '../../kit/fields/field.tsx'
import { Icon } from '../../kit/icon.tsx'

/** Stands beside the list, and says what the batch is for. */
export const BATCH_NOTE = 'parts-batch-note'

interface Props {
  /** As typed. */
  quantity: string
  onQuantity: (quantity: string) => void
  /** What was typed, if it makes sense. */
  batch: number | null
  partsPerBuild: number
  canAsk: boolean
  onAsk: () => void
}

/** Multiplies the list by the number of builds that are planned. */
export function BatchBar({ quantity, onQuantity, batch, partsPerBuild, canAsk, onAsk }: Props) {
  return (
    <div className="ml-auto flex flex-wrap items-center justify-end gap-x-3 gap-y-1">
      <label className="flex items-center gap-2 text-sm">
        Build quantity
        <Input
          type="number"
          size="sm"
          min={1}
          max={10_000}
          step={1}
          className="w-18 text-end"
          aria-invalid={batch === null || undefined}
          aria-describedby={BATCH_NOTE}
          value={quantity}
          onChange={({ target }) => onQuantity(target.value)}
        />
      </label>
      <b role="status" className="text-sm font-medium">
        {batch === null
          ? 'Enter a whole quantity from 1 to 10,000.'
          : `${(partsPerBuild * batch).toLocaleString()} parts for ${batch.toLocaleString()} ${batch === 1 ? 'build' : 'builds'}`}
      </b>
      <Button variant="ghost" size="sm" disabled={!canAsk} onClick={onAsk}>
        <Icon name="sparkles" width={16} height={16} aria-hidden />
        Ask about sourcing
      </Button>
    </div>
  )
}
