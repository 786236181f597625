// The themes as the settings show them: a small picture of frame, desk and paper in their own colours.
import type { ThemeMode } from './values.ts'

interface ThemePicture {
  mode: ThemeMode
  label: string
  text: string
  /** Frame, desk, paper. */
  colours: readonly [chrome: string, canvas: string, surface: string]
}
const light = ['#f8f8f9', '#f1f2f4', '#ffffff'] as const
const dark = ['#1a181d', '#131117', '#201e23'] as const

export const THEMES: readonly ThemePicture[] = [
  { mode: 'light', label: 'Light', text: 'White paper', colours: light },
  { mode: 'dark', label: 'Dark', text: 'Easy at night', colours: dark },
  { mode: 'auto', label: 'Automatic', text: 'Like the system', colours: light },
  { mode: 'atelier', label: 'Atelier', text: 'Warm paper', colours: ['#f7f3eb', '#efeae0', '#fffdf8'] },
  { mode: 'futuristic', label: 'Futuristic', text: 'Aubergine night', colours: ['#1d0b34', '#16062a', '#251340'] },
  { mode: 'gemstone', label: 'Gemstone', text: 'Deep green night', colours: ['#111f20', '#0c1718', '#17282a'] },
]
/** The other half of the picture of "Automatic". */
export const DARK_HALF = dark
