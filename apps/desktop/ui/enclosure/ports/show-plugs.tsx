import { CheckLine } from '../../kit/check-box.tsx'

export interface ShowPlugsProps {
  showPlugs: boolean
  onShowPlugs: (isOn: boolean) => void
}

export const ShowPlugs = ({ label, showPlugs, onShowPlugs }: ShowPlugsProps & { label: string }) => (
  <CheckLine label={label} checked={showPlugs} onChange={onShowPlugs} />
)
