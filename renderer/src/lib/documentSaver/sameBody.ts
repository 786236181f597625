// Whether two bodies say the same, however their JSON was spelled.
const isList = Array.isArray
const keysOf = (value: object) => Object.keys(value).filter((key) => (value as Record<string, unknown>)[key] !== undefined)

export function sameBody(a: unknown, b: unknown): boolean {
  // Stored, a zero has no sign.
  if (a === b || Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || isList(a) !== isList(b)) return false
  if (isList(a)) return a.length === (b as unknown[]).length && a.every((value, index) => sameBody(value, (b as unknown[])[index]))
  const keys = keysOf(a)
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>]
  return keys.length === keysOf(b).length && keys.every((key) => sameBody(left[key], right[key]))
}
