/*
 * Draws one labelled check box and holds no state: the caller owns `showPlugs` and learns of
 * changes through `onShowPlugs`.
 */
import { CheckLine } from '../../kit/fields/check-box.tsx'

export interface ShowPlugsProps {
  showPlugs: boolean
  onShowPlugs: (isOn: boolean) => void
}

export const ShowPlugs = ({ label, showPlugs, onShowPlugs }: ShowPlugsProps & { label: string }) => (
  <CheckLine label={label} checked={showPlugs} onChange={onShowPlugs} />
)
