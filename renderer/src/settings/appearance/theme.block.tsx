import type { CSSProperties } from 'react'
import { readColour } from '../../../../shared/colours.ts'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { ColourRow, Group, Note, Tile, Tiles } from '../panel/pieces.tsx'
import styles from './Appearance.module.css'
import { useAppearance } from './appearanceStore.ts'
import { schemeOf } from './apply.ts'
import { channelText } from './colour.ts'
import { revealWithRipple } from './revealWithRipple.ts'
import { ThemePicture } from './ThemePicture.tsx'
import { DARK_HALF, THEMES } from './themes.ts'
import { ACCENT_COLOURS, ACCENTS, type Accent, isNamedTheme, type ThemeMode } from './values.ts'

const accentNames: Record<Accent, string> = {
  violet: 'Violet',
  blue: 'Blue',
  emerald: 'Emerald',
  rose: 'Rose',
  heritage: 'Heritage',
  custom: 'Your own',
}

function ThemeSettings() {
  const { mode, accent, customAccentHex, setMode, setAccent, setCustomAccent } = useAppearance()
  const choose = (next: ThemeMode) => {
    if (next === mode) return
    // The named themes make an entrance; between light and dark one goes at once.
    if (isNamedTheme(next)) revealWithRipple(() => setMode(next))
    else setMode(next)
  }
  const fixed = mode === 'atelier'
  const shown = fixed ? 'heritage' : accent
  const dotOf = (name: Accent) =>
    name === 'custom' ? channelText(readColour(customAccentHex) ?? [124, 58, 237]) : ACCENT_COLOURS[name][schemeOf(mode)][0]
  return (
    <>
      <Group title="Theme">
        <Tiles label="Theme" columns={3}>
          {THEMES.map(({ mode: own, label, text, colours }) => (
            <Tile key={own} title={label} text={text} chosen={own === mode} testId={`theme-${own}`} onChoose={() => choose(own)}>
              <ThemePicture colours={colours} other={own === 'auto' ? DARK_HALF : undefined} />
            </Tile>
          ))}
        </Tiles>
      </Group>
      <Group title="Accent">
        <div
          role="radiogroup"
          aria-label="Accent"
          className={styles.accents}
          onKeyDown={(event) => moveFocus(event, 'button') && (document.activeElement as HTMLElement).click()}
        >
          {ACCENTS.map((name) => (
            // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold the dot
            <button
              key={name}
              type="button"
              role="radio"
              aria-checked={name === shown}
              tabIndex={name === shown ? 0 : -1}
              disabled={fixed && name !== 'heritage'}
              className={styles.accent}
              data-testid={`accent-${name}`}
              onClick={() => !fixed && setAccent(name)}
            >
              <i style={{ '--dot': dotOf(name) } as CSSProperties} />
              {accentNames[name]}
            </button>
          ))}
        </div>
        {fixed && <Note>Atelier always uses its own accent. Your choice comes back with the next theme.</Note>}
        {shown === 'custom' && (
          <ColourRow label="Your own accent" value={customAccentHex} onChange={setCustomAccent} testId="custom-accent" />
        )}
      </Group>
    </>
  )
}

export const block: SettingsBlock = { section: 'appearance', order: 10, component: ThemeSettings }
