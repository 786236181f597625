// The one owner of the window's appearance: read from storage, applied at once, stored after every change.
import { playPowerDown, playPowerUp } from '../../lib/sound/sounds.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { writeStored } from '../../lib/storeKit/stored.ts'
import { applyCustomisation, applyFont, applyTheme, systemIsDark } from './apply.ts'
import {
  type Accent,
  APPEARANCE_KEYS,
  type Appearance,
  type AppearanceCustomisation,
  DEFAULT_CUSTOMISATION,
  type FontChoice,
  readAppearance,
  type ThemeMode,
} from './values.ts'

interface Controls extends Appearance {
  setMode(mode: ThemeMode): void
  setAccent(accent: Accent): void
  setFont(font: FontChoice): void
  setCustomAccent(hex: string): void
  setCustomization(part: Partial<AppearanceCustomisation>): void
  resetCustomization(): void
}

export const useAppearance = createWindowStore<Controls>((set, get) => ({
  ...readAppearance(),
  setMode(mode) {
    const before = get().mode
    set({ mode })
    if (mode === before) return
    if (mode === 'futuristic') playPowerUp()
    if (before === 'futuristic') playPowerDown()
  },
  setAccent: (accent) => set({ accent }),
  setFont: (font) => set({ font }),
  setCustomAccent: (customAccentHex) => set({ customAccentHex, accent: 'custom' }),
  setCustomization: (part) => set({ customization: { ...get().customization, ...part } }),
  resetCustomization: () => set({ customization: { ...DEFAULT_CUSTOMISATION } }),
}))

const applyStoreTheme = ({ mode, accent, customAccentHex }: Appearance) => applyTheme(mode, accent, customAccentHex)

/** Applies what is stored and whatever changes from then on. */
export function startAppearance(): () => void {
  const now = useAppearance.getState()
  applyStoreTheme(now)
  applyFont(now.font)
  applyCustomisation(now.customization, now.mode)

  const system = systemIsDark()
  const onSystem = () => {
    const state = useAppearance.getState()
    if (state.mode !== 'auto') return
    applyStoreTheme(state)
    applyCustomisation(state.customization, state.mode)
  }
  system.addEventListener('change', onSystem)
  const end = useAppearance.subscribe((state, before) => {
    const changed = (Object.keys(APPEARANCE_KEYS) as (keyof Appearance)[]).filter((name) => state[name] !== before[name])
    if (changed.some((name) => name === 'mode' || name === 'accent' || name === 'customAccentHex')) applyStoreTheme(state)
    if (changed.includes('font')) applyFont(state.font)
    if (changed.includes('customization') || changed.includes('mode')) applyCustomisation(state.customization, state.mode)
    for (const name of changed) writeStored(APPEARANCE_KEYS[name], state[name])
  })
  return () => {
    system.removeEventListener('change', onSystem)
    end()
  }
}
