import { Segment } from '../../kit/fields/segment.tsx'

const PICTURES = [
  { id: 'realistic', label: 'Realistic' },
  { id: 'drawing', label: 'Drawing' },
] as const

interface Props {
  shown: (typeof PICTURES)[number]['id']
  /** Shows the other one. */
  onSwitch: () => void
}

/** A board's two flat pictures: as it will look, and as it is drawn, with its comments and findings. */
export const PictureSwitch = ({ shown, onSwitch }: Props) => (
  <Segment label="Picture" options={PICTURES} value={shown} onChange={(id) => id !== shown && onSwitch()} />
)
