/*
 * Shows two kinds of card in one grid of four columns. The file cards are buttons whose choice
 * lives in React state, while the export cards are labels around radio inputs whose choice the
 * browser keeps. Neither group knows of the other, so one card in each can be chosen at the same
 * time.
 */
import { useState } from 'react'
import { Icon } from '../../kit/icon.tsx'
import { BoardOutline } from '../../kit/pictures.tsx'
import { Section } from '../section.tsx'

/**
 * The names serve as React keys, as visible text and as the value compared with the state, so they
 * have to differ from one another.
 */
const FILES = ['top.png', 'board.glb'] as const

export default function Cards() {
  // One card is pressed from the start. Pressing the chosen card again sets the same name, so the
  // choice moves but can't be cleared.
  const [chosen, setChosen] = useState<string>(FILES[0])
  return (
    <Section title="Cards" note="Something with a picture, or a choice with an explanation. Never a card in a card.">
      <div className="grid w-full grid-cols-4 items-start gap-4">
        {FILES.map((name) => (
          <button
            key={name}
            type="button"
            className="zq-card"
            aria-pressed={name === chosen}
            onClick={() => setChosen(name)}
          >
            <span className="zq-thumb">
              {name === 'top.png' ? <BoardOutline /> : <Icon name="cube" width={32} height={32} aria-hidden />}
            </span>
            <span className="block border-t border-line p-3">
              <b className="block">{name}</b>
              <span className="zq-hint">214.6 KB · Exported today</span>
            </span>
          </button>
        ))}
        {['Gerber package', 'Drawing'].map((label, index) => (
          <label key={label} className="zq-card">
            <span className="block p-3">
              <span className="flex items-center gap-2 font-semibold">
                <input type="radio" name="export" defaultChecked={index === 0} />
                {label}
              </span>
              <span className="zq-hint mt-1 block">Production layers in one file</span>
            </span>
          </label>
        ))}
      </div>
    </Section>
  )
}
