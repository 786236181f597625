/** The colours calendars can have. */
export const PALETTE = ['#2563eb', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444', '#64748b'] as const

/** The first that no calendar has yet. */
export const freeColour = (calendars: readonly { color: string | null }[]): string =>
  PALETTE.find((one) => !calendars.some(({ color }) => color === one)) ?? PALETTE[0]
