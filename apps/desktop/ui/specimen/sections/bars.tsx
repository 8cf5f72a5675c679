import { useState } from 'react'
import { Segment } from '../../kit/fields/segment.tsx'
import { type Tool, Toolbar } from '../../kit/bars/toolbar.tsx'
import { Section } from '../section.tsx'

const SIDES = [
  { id: 'front', label: 'Front' },
  { id: 'back', label: 'Back' },
] as const

export default function Bars() {
  const [side, setSide] = useState<(typeof SIDES)[number]['id']>('front')
  const [tool, setTool] = useState('Select')
  const [turns, setTurns] = useState(0)
  const mode = (label: string, icon: Tool['icon'], keys: string): Tool => ({
    label,
    icon,
    keys,
    pressed: tool === label,
    onClick: () => setTool(label),
  })
  const groups: Tool[][] = [
    [mode('Select', 'cursor', 'V'), mode('Pan', 'hand', 'H')],
    [
      {
        label: 'Undo',
        icon: 'undo',
        hint: turns > 0 ? 'Undo: rotate U1' : 'Nothing to undo',
        disabled: turns === 0,
        onClick: () => setTurns(turns - 1),
      },
      { label: 'Rotate', icon: 'rotate', keys: 'R', onClick: () => setTurns(turns + 1) },
    ],
  ]
  return (
    <Section
      title="Segments and toolbars"
      note="One tab stop each; arrow keys move in them. Where it is narrow, words go first, then the last tools into a menu."
    >
      <Segment label="Side of the board" options={SIDES} value={side} onChange={setSide} />
      {[undefined, 240, 130].map((width) => (
        <div key={width ?? 'wide'} className="flex max-w-full" style={{ width }}>
          <Toolbar label={`Placement tools, ${width ?? 'as wide as they need'}`} groups={groups} className="zq-float" />
        </div>
      ))}
    </Section>
  )
}
