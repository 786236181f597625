// How long a link works.

const DAY = 24 * 60 * 60_000
export type Expiry = '1' | '7' | '30' | 'never'
export const EXPIRY_CHOICES: readonly { value: Expiry; label: string }[] = [
  { value: '1', label: '1 day' },
  { value: '7', label: '7 days' },
  { value: '30', label: '30 days' },
  { value: 'never', label: 'No end' },
]
export const endOf = (expiry: Expiry, now = Date.now()): number | null => (expiry === 'never' ? null : now + Number(expiry) * DAY)

/** "3 days left", "works until it is stopped". */
export function remainingTime(expiresAt: number | null, now = Date.now()): string {
  if (expiresAt === null) return 'works until you stop it'
  const left = expiresAt - now
  if (left <= 0) return 'ended'
  const [count, unit] =
    left >= 1.5 * DAY
      ? [Math.round(left / DAY), 'day']
      : left >= 90 * 60_000
        ? [Math.round(left / 3_600_000), 'hour']
        : [Math.max(1, Math.round(left / 60_000)), 'minute']
  return `${count} ${unit}${count === 1 ? '' : 's'} left`
}
