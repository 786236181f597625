// Small things that several records share.

/** Who caused a write. `sync`: it came from another device, so it is neither pushed back nor announced as the user's. */
export type WriteOrigin = 'user' | 'sync'

export const PERSONAL_ORG_ID = 'personal'

export type Result<T = object> = ({ ok: true } & T) | { ok: false; error: string }

const BEGINS_LIKE_JSON = /^\s*(?:[{["\d-]|(?:true|false|null)\s*$)/

/**
 * Stored JSON text, or the fallback when it is missing or broken. Most texts are plain words: the engine keeps each that it refuses until
 * it clears everything at once, which holds up whoever waits.
 */
export function parseJson(text: unknown, fallback: unknown = null): unknown {
  if (typeof text !== 'string' || !BEGINS_LIKE_JSON.test(text)) return fallback
  try {
    return JSON.parse(text)
  } catch {
    return fallback
  }
}

export function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The texts of a stored JSON list; anything else is dropped. */
export function parseTextList(text: unknown): string[] {
  const list = parseJson(text)
  return Array.isArray(list) ? list.filter((entry) => typeof entry === 'string') : []
}
