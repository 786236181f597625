// What the appearance can be set to, and how a stored choice is read.
import { isObject } from '../../../../shared/records/common.ts'
import { readStored } from '../../lib/storeKit/stored.ts'

export const THEME_MODES = ['light', 'dark', 'auto', 'futuristic', 'atelier', 'gemstone'] as const
export type ThemeMode = (typeof THEME_MODES)[number]
export type Scheme = 'light' | 'dark'
/** They change surfaces only; each belongs to one scheme. */
export const NAMED_THEMES = { futuristic: 'dark', atelier: 'light', gemstone: 'dark' } as const satisfies Partial<Record<ThemeMode, Scheme>>
export const isNamedTheme = (mode: ThemeMode): mode is keyof typeof NAMED_THEMES => Object.hasOwn(NAMED_THEMES, mode)

export const FONTS = ['system', 'atkinson', 'lexend'] as const
export type FontChoice = (typeof FONTS)[number]

export const DENSITIES = ['compact', 'comfortable', 'roomy'] as const
export type Density = (typeof DENSITIES)[number]

type Pair = readonly [base: string, hover: string]
export const ACCENT_COLOURS = {
  violet: { light: ['124 58 237', '109 40 217'], dark: ['139 92 246', '124 58 237'] },
  blue: { light: ['37 99 235', '29 78 216'], dark: ['59 130 246', '37 99 235'] },
  emerald: { light: ['5 150 105', '4 120 87'], dark: ['16 185 129', '5 150 105'] },
  rose: { light: ['225 29 72', '190 18 60'], dark: ['244 63 94', '225 29 72'] },
  heritage: { light: ['154 91 47', '122 70 34'], dark: ['205 145 96', '176 116 68'] },
} as const satisfies Record<string, Record<Scheme, Pair>>
export type NamedAccent = keyof typeof ACCENT_COLOURS
export type Accent = NamedAccent | 'custom'
export const ACCENTS: readonly Accent[] = [...(Object.keys(ACCENT_COLOURS) as NamedAccent[]), 'custom']
export const DEFAULT_CUSTOM_ACCENT = '#7c3aed'

export const ICON_WEIGHTS = [
  { value: 300, label: 'Light' },
  { value: 400, label: 'Regular' },
  { value: 500, label: 'Medium' },
  { value: 700, label: 'Bold' },
] as const
export type IconWeight = (typeof ICON_WEIGHTS)[number]['value']

export const DESK_PATTERNS = ['dots', 'grid', 'lines', 'plain'] as const
export const DESK_BACKGROUNDS = ['default', 'solid', 'gradient'] as const

export interface AppearanceCustomisation {
  deskBgMode: (typeof DESK_BACKGROUNDS)[number]
  deskColor: string
  gradAngle: number
  gradFrom: string
  gradTo: string
  deskPattern: (typeof DESK_PATTERNS)[number]
  glassBlur: number
  glassOpacity: number
  iconWeight: IconWeight
  iconFilled: boolean
}
export type GroundColours = Pick<AppearanceCustomisation, 'deskColor' | 'gradFrom' | 'gradTo'>
/** What stands there until somebody chooses colours. Those for light themes would be a lamp in the face at night. */
export const FIRST_GROUNDS: Readonly<Record<Scheme, GroundColours>> = {
  light: { deskColor: '#e4e9e3', gradFrom: '#ece6f7', gradTo: '#dfeaf3' },
  dark: { deskColor: '#1e2430', gradFrom: '#231b33', gradTo: '#132430' },
}
export const DEFAULT_CUSTOMISATION: Readonly<AppearanceCustomisation> = {
  ...FIRST_GROUNDS.light,
  deskBgMode: 'default',
  gradAngle: 135,
  deskPattern: 'dots',
  glassBlur: 1,
  glassOpacity: 1,
  iconWeight: 500,
  iconFilled: true,
}

export const oneOf = <T>(list: readonly T[], value: unknown, fallback: T): T => list.find((entry) => entry === value) ?? fallback

export function readCustomisation(stored: unknown): AppearanceCustomisation {
  const all = isObject(stored) ? stored : {}
  const usual = DEFAULT_CUSTOMISATION
  const text = (value: unknown, fallback: string) => (typeof value === 'string' && value.length <= 40 ? value : fallback)
  const number = (value: unknown, fallback: number, least: number, most: number) =>
    typeof value === 'number' && Number.isFinite(value) ? Math.min(most, Math.max(least, value)) : fallback
  return {
    deskBgMode: oneOf(DESK_BACKGROUNDS, all.deskBgMode, usual.deskBgMode),
    deskColor: text(all.deskColor, usual.deskColor),
    gradAngle: number(all.gradAngle, usual.gradAngle, 0, 360),
    gradFrom: text(all.gradFrom, usual.gradFrom),
    gradTo: text(all.gradTo, usual.gradTo),
    deskPattern: oneOf(DESK_PATTERNS, all.deskPattern, usual.deskPattern),
    glassBlur: number(all.glassBlur, usual.glassBlur, 0, 2),
    glassOpacity: number(all.glassOpacity, usual.glassOpacity, 0.5, 1.2),
    iconWeight: oneOf(
      ICON_WEIGHTS.map(({ value }) => value),
      all.iconWeight,
      usual.iconWeight,
    ),
    iconFilled: typeof all.iconFilled === 'boolean' ? all.iconFilled : usual.iconFilled,
  }
}

export const APPEARANCE_KEYS = {
  mode: 'zv.theme.mode',
  accent: 'zv.theme.accent',
  font: 'zv.theme.font',
  customAccentHex: 'zv.theme.customAccent',
  customization: 'zv.appearance',
} as const

export const readAppearance = () => {
  const custom = readStored(APPEARANCE_KEYS.customAccentHex)
  return {
    mode: oneOf<ThemeMode>(THEME_MODES, readStored(APPEARANCE_KEYS.mode), 'auto'),
    accent: oneOf<Accent>(ACCENTS, readStored(APPEARANCE_KEYS.accent), 'violet'),
    font: oneOf<FontChoice>(FONTS, readStored(APPEARANCE_KEYS.font), 'system'),
    customAccentHex: typeof custom === 'string' ? custom : DEFAULT_CUSTOM_ACCENT,
    customization: readCustomisation(readStored(APPEARANCE_KEYS.customization)),
  }
}
export type Appearance = ReturnType<typeof readAppearance>
