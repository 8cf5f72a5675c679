/*
 * Renders the specimen section for type, one paragraph for each entry of a constant table. The
 * sample text wears the classes it demonstrates, and a hint beside it names the size and its use.
 */
import { Section } from '../section.tsx'

/**
 * The third string is also the React key of its paragraph, so no two entries may share it. The
 * class names are written out in full because Tailwind finds classes by scanning the source text.
 */
const SIZES: [className: string, text: string, use: string][] = [
  ['text-2xl font-semibold', 'Start with an idea', 'text-2xl · home'],
  ['text-xl font-semibold', 'Saved outputs', 'text-xl · heading of a page'],
  ['text-lg font-semibold', 'Render board image', 'text-lg · titles of dialogs and sections'],
  ['text-md', 'The board outline has two open corners near J2.', 'text-md · reading and writing at length'],
  ['text-base', 'Choose the saved revision to compare.', 'text-base · everything else'],
  ['text-sm', '1,204 of 1,210 connections', 'text-sm · small controls, tabs, tables, second lines'],
  ['text-xs', 'Updated 4 minutes ago', 'text-xs · captions, badges'],
  ['zq-ref', 'U12 · R101 · USB_DP · 12.50 × 48.00 mm · 4.7 kΩ', 'zq-ref · references, pins, nets, paths, keys'],
]

export default function Type() {
  return (
    <Section title="Type" note="One face for what people say, a second one for what is printed on a board.">
      {SIZES.map(([className, text, use]) => (
        <p key={use}>
          <span className={className}>{text}</span> <span className="zq-hint">{use}</span>
        </p>
      ))}
    </Section>
  )
}
