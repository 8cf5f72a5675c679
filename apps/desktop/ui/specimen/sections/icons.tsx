/*
 * Shows each icon in the kit's list of names with its name beneath, followed by the larger
 * pictures. The grid is built from that list, so it needs no edit when an icon is added.
 */
import { Icon, ICON_NAMES } from '../../kit/icon.tsx'
import { BoardOutline, CircuitLogo, TallvineLogo } from '../../kit/pictures.tsx'
import { Section } from '../section.tsx'

/**
 * The icons are hidden from screen readers because the name stands beside each as text.
 */
export default function Icons() {
  return (
    <Section title="Icons" note="18 px in tools and tabs, 16 in buttons and rows, 14 in dense lists.">
      <ul className="grid w-full grid-cols-[repeat(auto-fill,minmax(84px,1fr))] gap-1">
        {ICON_NAMES.map((name) => (
          <li key={name} className="grid justify-items-center gap-1.5 py-2 text-xs text-muted">
            <Icon name={name} className="text-fg" aria-hidden />
            {name}
          </li>
        ))}
      </ul>
      <div className="flex items-center gap-6">
        <TallvineLogo />
        <CircuitLogo />
        <BoardOutline />
      </div>
    </Section>
  )
}
