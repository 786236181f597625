import type { Tone } from '../../lib/kit/tones.ts'

export const TAG_COLOURS = [
  'sky',
  'teal',
  'emerald',
  'amber',
  'orange',
  'rose',
  'violet',
  'indigo',
  'stone',
] as const satisfies readonly Tone[]
export const tagTone = (colour: string): Tone => TAG_COLOURS.find((one) => one === colour) ?? 'sky'
