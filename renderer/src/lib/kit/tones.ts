// Identity colours of places, apps and widget kinds: for icons, and for nothing else.
export type Tone =
  | 'red'
  | 'rose'
  | 'pink'
  | 'fuchsia'
  | 'purple'
  | 'violet'
  | 'indigo'
  | 'sky'
  | 'cyan'
  | 'teal'
  | 'emerald'
  | 'lime'
  | 'amber'
  | 'orange'
  | 'stone'
  | 'slate'

/** The style of something in that tone. */
export const toneStyle = (tone: Tone | undefined) => (tone ? { color: `var(--tone-${tone === 'slate' ? 'stone' : tone})` } : undefined)
