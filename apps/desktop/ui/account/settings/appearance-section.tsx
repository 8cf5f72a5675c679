import {
  THEME_BACKGROUNDS,
  THEME_FOREGROUNDS,
  THEME_IDS,
  THEME_LABELS,
  THEME_PANELS,
  type ThemeId,
  themeIsDark,
  themeSkin,
} from '@orvenix/common/themes'
import { useUiStore } from '../../state/ui-store.ts'
import { useTheme } from '../../state/use-theme.ts'
import type { SectionProps } from './sections.ts'

const ACCENTS = { plain: '#a78bfa', tallvine: '#addb75' }

export function AppearanceSection({ onChange }: SectionProps) {
  const theme = useTheme()
  return (
    <fieldset>
      <legend className="font-semibold">Theme</legend>
      <p className="zq-hint pb-3">
        Choose Tallvine's signature palette or a neutral System theme. Your choice is stored on this device.
      </p>
      <div className="grid grid-cols-2 gap-3 @max-[440px]:grid-cols-1">
        {THEME_IDS.map((id) => (
          <label key={id} className="zq-card">
            <Window theme={id} />
            <span className="flex items-center gap-2 p-3 font-medium">
              <input
                type="radio"
                name="appearance-theme"
                checked={id === theme}
                onChange={() => {
                  useUiStore.getState().setThemeId(id)
                  onChange({ theme: themeIsDark(id) ? 'dark' : 'light' })
                }}
              />
              {THEME_LABELS[id]}
            </span>
          </label>
        ))}
      </div>
    </fieldset>
  )
}

/** The application's window in that theme, in small. */
const Window = ({ theme }: { theme: ThemeId }) => (
  <svg viewBox="0 0 160 72" aria-hidden className="block w-full border-b border-line">
    <rect width="160" height="72" fill={THEME_BACKGROUNDS[theme]} />
    <rect width="44" height="72" fill={THEME_PANELS[theme]} />
    <rect x="8" y="10" width="20" height="4" rx="2" fill={ACCENTS[themeSkin(theme)]} />
    <path
      d="M8 24h26M8 34h20M60 18h74M60 30h56M60 42h64"
      stroke={THEME_FOREGROUNDS[theme]}
      strokeWidth="3"
      strokeLinecap="round"
      opacity="0.55"
    />
  </svg>
)
