/** A new random id; pages that are no secure context have no randomUUID. */
export function newId(): string {
  if (typeof crypto.randomUUID === 'function') return crypto.randomUUID()
  return `id-${Math.random().toString(36).slice(2)}${Math.random().toString(36).slice(2)}`
}
