import { THEME_IDS, THEME_LABELS, type ThemeId } from '@orvenix/common/themes'
import { type ComponentType, useLayoutEffect, useState } from 'react'
// oxlint-disable-next-line no-restricted-imports -- its screens have a connection of their own
import { CoreClient } from '../../data/connection/client.ts'
import { CoreProvider } from '../../data/connection/provider.tsx'
import { Button } from '../kit/button.tsx'
import { applyThemeId } from '../state/theme.ts'
import { useTheme } from '../state/use-theme.ts'

const SECTIONS = import.meta.glob<ComponentType>('./sections/*.tsx', { import: 'default', eager: true })

// Some widgets ask for the files of a project. Here is none.
const NO_CORE = new CoreClient({
  baseUrl: 'http://127.0.0.1:1',
  token: '',
  fetch: () => Promise.resolve(new Response('{}', { status: 404 })),
})
const noEvents = () => ({ close() {} })

/** Every control of the kit in use, for whoever builds with it or changes it. */
export function Specimen() {
  const ownTheme = useTheme()
  const [chosen, setChosen] = useState<ThemeId>()
  const theme = chosen ?? ownTheme
  useLayoutEffect(() => void applyThemeId(theme), [theme])

  return (
    <CoreProvider client={NO_CORE} subscribe={noEvents}>
      <header className="zq-header sticky top-0">
        <h1 className="flex-1 text-lg">Controls</h1>
        <div role="group" aria-label="Theme" className="zq-segment">
          {THEME_IDS.map((id) => (
            <Button key={id} variant="ghost" size="sm" aria-pressed={id === theme} onClick={() => setChosen(id)}>
              {THEME_LABELS[id]}
            </Button>
          ))}
        </div>
      </header>
      <main className="mx-auto max-w-330 px-10 pb-24">
        {Object.entries(SECTIONS).map(([path, Content]) => (
          <Content key={path} />
        ))}
      </main>
    </CoreProvider>
  )
}
