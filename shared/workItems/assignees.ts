// Who an item is assigned to: stored as JSON text of a sorted list of account ids, or null for nobody.

export const MAX_ASSIGNEES = 50
const BARE_ACCOUNT = /^acc_[a-z0-9]+$/i

/** The stored form, null for nobody, or false when the value is no list of people: the calling write is then refused. */
export function normalizeAssigneeIds(value: unknown): string | null | false {
  const list = typeof value === 'string' && value ? readText(value.trim()) : value
  if (list === undefined || list === null || list === '') return null
  if (!Array.isArray(list) || !list.every((id) => typeof id === 'string')) return false
  const ids = [...new Set(list.map((id) => id.trim()).filter(Boolean))].sort()
  if (ids.length > MAX_ASSIGNEES) return false
  return ids.length ? JSON.stringify(ids) : null
}

function readText(text: string): unknown {
  if (BARE_ACCOUNT.test(text)) return [text]
  try {
    // Text that holds only a JSON null is no list either.
    return JSON.parse(text) ?? false
  } catch {
    return false
  }
}

export function parseAssigneeIds(value: unknown): string[] {
  const stored = normalizeAssigneeIds(value)
  return stored ? JSON.parse(stored) : []
}
