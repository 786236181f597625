// The accents of figures and charts on hubs and dashboards.

const colours = {
  accent: 'var(--accent-ink)',
  emerald: 'var(--tone-emerald)',
  sky: 'var(--tone-sky)',
  violet: 'var(--tone-violet)',
  amber: 'var(--tone-amber)',
  rose: 'var(--tone-rose)',
  /** For figures that are empty or do not count. */
  stone: 'var(--tone-stone)',
} as const
export type Accent = keyof typeof colours

export const accentStyle = (accent: Accent = 'accent') => ({ color: colours[accent] })
