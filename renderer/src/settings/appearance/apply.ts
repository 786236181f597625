// Puts the appearance on the page's root element, where every style sheet finds it.
import { readColour } from '../../../../shared/colours.ts'
import { api } from '../../lib/api/index.ts'
import { channelText, darken } from './colour.ts'
import {
  ACCENT_COLOURS,
  type Accent,
  type AppearanceCustomisation,
  DEFAULT_CUSTOM_ACCENT,
  FIRST_GROUNDS,
  type FontChoice,
  type GroundColours,
  isNamedTheme,
  NAMED_THEMES,
  type Scheme,
  type ThemeMode,
} from './values.ts'

export const systemIsDark = () => matchMedia('(prefers-color-scheme: dark)')

export function schemeOf(mode: ThemeMode): Scheme {
  if (mode === 'auto') return systemIsDark().matches ? 'dark' : 'light'
  return isNamedTheme(mode) ? NAMED_THEMES[mode] : mode
}

function coloursOf(accent: Accent, customHex: string, scheme: Scheme): readonly [string, string] {
  if (accent !== 'custom') return ACCENT_COLOURS[accent][scheme]
  const base = readColour(customHex) ?? readColour(DEFAULT_CUSTOM_ACCENT) ?? [0, 0, 0]
  return [channelText(base), channelText(darken(base, 0.06))]
}

let nativeScheme: Scheme | null = null
/** Only when the scheme changes: each step of a colour slider comes by here. */
function tellNativeWindow(scheme: Scheme) {
  if (scheme === nativeScheme) return
  nativeScheme = scheme
  api.app.setBackgroundColor(scheme === 'dark' ? '#220040' : '#f1f2f4').catch(() => {})
}

export function applyTheme(mode: ThemeMode, accent: Accent, customHex: string) {
  const root = document.documentElement
  const scheme = schemeOf(mode)
  root.classList.toggle('dark', scheme === 'dark')
  for (const name of Object.keys(NAMED_THEMES)) root.classList.toggle(name, name === mode)
  // Warm paper has one accent that goes with it; the user's own comes back with the next theme.
  const effective = mode === 'atelier' ? 'heritage' : accent
  root.dataset.accent = effective
  const [base, hover] = coloursOf(effective, customHex, scheme)
  root.style.setProperty('--accent', base)
  root.style.setProperty('--accent-hover', hover)
  tellNativeWindow(scheme)
}

export function applyFont(font: FontChoice) {
  const { dataset } = document.documentElement
  if (font === 'system') delete dataset.font
  else dataset.font = font
}

/** Colours that nobody chose go with the theme, also when it changes at nightfall. */
export function groundColours(look: GroundColours, mode: ThemeMode): GroundColours {
  const first = FIRST_GROUNDS[schemeOf(mode)]
  const isFirst = (...names: (keyof GroundColours)[]) =>
    Object.values(FIRST_GROUNDS).some((ground) => names.every((name) => ground[name] === look[name]))
  const { gradFrom, gradTo } = isFirst('gradFrom', 'gradTo') ? first : look
  return { deskColor: isFirst('deskColor') ? first.deskColor : look.deskColor, gradFrom, gradTo }
}

export function applyCustomisation(look: AppearanceCustomisation, mode: ThemeMode) {
  const { dataset, style } = document.documentElement
  const { deskColor, gradFrom, gradTo } = groundColours(look, mode)
  if (look.deskBgMode === 'default') {
    delete dataset.deskBg
    style.removeProperty('--zv-desk-bg')
    style.removeProperty('--zv-desk-bg-color')
  } else {
    const solid = look.deskBgMode === 'solid'
    dataset.deskBg = '1'
    style.setProperty('--zv-desk-bg', solid ? 'none' : `linear-gradient(${look.gradAngle}deg, ${gradFrom}, ${gradTo})`)
    style.setProperty('--zv-desk-bg-color', solid ? deskColor : 'transparent')
  }
  if (look.deskPattern === 'dots') delete dataset.deskPattern
  else dataset.deskPattern = look.deskPattern
  style.setProperty('--zv-glass-blur-scale', String(look.glassBlur))
  style.setProperty('--zv-glass-opacity-scale', String(look.glassOpacity))
  style.setProperty('--zv-icon-wght', String(look.iconWeight))
  style.setProperty('--zv-icon-fill', look.iconFilled ? '1' : '0')
}
