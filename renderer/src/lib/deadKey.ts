// Accents that are typed before their letter. The key of such a letter names it without its accent: only what the browser types has it.

const HELD: ReadonlySet<string> = new Set(['Shift', 'CapsLock', 'AltGraph'])
let isWaiting = false

/** For every key that comes: whether this one gets the accent of the key before it. */
export function takesAccent({ key }: { key: string }): boolean {
  if (HELD.has(key)) return false
  const takes = isWaiting && key !== 'Dead'
  isWaiting = key === 'Dead'
  return takes
}
