/*
 * Draws a swatch for each custom property of the root element that starts with --zq- and holds a
 * hex colour. The names are read from the computed style, so a new colour shows up here without an
 * edit.
 */
import { type CSSProperties, useState } from 'react'
import { Section } from '../section.tsx'

/** The names of all colours in the style sheet. */
const colorNames = (): string[] =>
  [...document.documentElement.computedStyleMap()]
    .filter(([name, [value]]) => name.startsWith('--zq-') && /^\s*#/.test(String(value)))
    .map(([name]) => name.slice('--zq-'.length))

export default function Colors() {
  // The function itself is passed, so React calls it for the first render only. The swatches still
  // follow a change of theme, because each refers to its variable and not to a copied value.
  const [names] = useState(colorNames)
  return (
    <Section
      title="Colours"
      note="Name the role, never a value. Those of boards and drawings are the same in every theme."
    >
      <ul className="grid w-full grid-cols-[repeat(auto-fill,minmax(118px,1fr))] gap-2.5 text-xs">
        {names.map((name) => (
          <li key={name}>
            <i
              className="mb-1 block h-6.5 rounded-md border border-line bg-(--swatch)"
              style={{ '--swatch': `var(--zq-${name})` } as CSSProperties}
            />
            {name}
          </li>
        ))}
      </ul>
    </Section>
  )
}
