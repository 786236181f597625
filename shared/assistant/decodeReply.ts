// The reply text of an envelope, read from JSON that may be cut anywhere and whose prose may hold quotes that the model
// forgot to escape.

const ESCAPES: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' }

/** The body of a JSON string as text. What is no valid escape stays as written. */
export const decodeReplyFragment = (text: string): string =>
  text.replace(/\\(?:u([0-9a-fA-F]{4})|([ntrbf"\\/]))/g, (_, code?: string, sign = '') =>
    code ? String.fromCharCode(Number.parseInt(code, 16)) : (ESCAPES[sign] ?? sign),
  )

/** What may follow the reply in an envelope. */
export const AFTER_REPLY_KEYS = ['"actions"', '"proposals"', '"question"', '"blocks"']

export type QuoteRole = 'close' | 'content' | 'unknown'

/** Whether a quote inside the reply ends it. `atEnd`: no more text will come. */
export function replyQuoteRole(buffer: string, quoteAt: number, atEnd = false): QuoteRole {
  const open = atEnd ? 'close' : 'unknown'
  const after = buffer.slice(quoteAt + 1).trimStart()
  if (!after) return open
  // Only the fence around the envelope may still follow its last brace.
  if (after[0] === '}') return /^\}[\s`]*$/.test(after) ? 'close' : 'content'
  if (after[0] !== ',') return 'content'
  const rest = after.slice(1).trimStart()
  for (const key of AFTER_REPLY_KEYS) {
    if (rest.startsWith(key)) {
      const next = rest.slice(key.length).trimStart()[0]
      return next === undefined ? open : next === ':' ? 'close' : 'content'
    }
    if (key.startsWith(rest)) return open
  }
  return 'content'
}
