// The one reader of typed or stored web addresses.

/** Sites on this very computer have no certificate. */
const IS_HERE = /^(?:localhost|127(?:\.\d{1,3}){3}|\[::1\])(?:[:/?#]|$)/i

/** The address a text means, read as https when it names no scheme; null for everything that is no plain web address. */
export function toHttpUrl(value: unknown): URL | null {
  if (typeof value !== 'string') return null
  const text = value.trim()
  if (!text || /^[/\\]/.test(text)) return null
  const hasWebScheme = /^https?:\/\//i.test(text)
  if (!hasWebScheme && /^[a-z][a-z0-9+.-]*:\/\//i.test(text)) return null
  const url = URL.parse(hasWebScheme ? text : `${IS_HERE.test(text) ? 'http' : 'https'}://${text}`)
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password || !url.hostname) return null
  return url
}
