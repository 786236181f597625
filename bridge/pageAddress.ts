// Stored content keeps the application's own addresses, such as zv-file://<id>. No browser loads these, so they are shown
// through a stand-in: files from the page's own server, documents with scripts from an origin of their own each.

const own = /^(zv-[a-z]+):\/\/([^/?#]+)([^?#]*)(.*)$/i
const framed = new Set(['zv-widget'])

/** Below this name nothing is ever looked up: the platform layer answers before the network is asked. */
export const frameDomain = 'ombrix.invalid'

/** `files`: the path below which the page's server answers; without it every address gets an origin of its own. */
export function standInAddress(address: string, files: string | null): string {
  const [, scheme = '', host = '', path = '', rest = ''] = own.exec(address) ?? []
  if (!scheme) return address
  const name = scheme.toLowerCase()
  if (files && !framed.has(name)) return `${files}${name}/${encodeURIComponent(host)}${path}${rest}`
  // Host names know no capitals and few signs, so the label only separates origins and the path says who is meant.
  const label =
    host
      .toLowerCase()
      .replace(/[^a-z0-9]/g, '-')
      .slice(0, 50) || 'x'
  return `https://${label}.${name}.${frameDomain}/~${encodeURIComponent(host)}${path || '/'}${rest}`
}

/** Back from a stand-in; null when the address is none. */
export function realAddress(address: string): string | null {
  const found = /^https:\/\/[^/]+\.(zv-[a-z]+)\.ombrix\.invalid\/~([^/?#]*)(.*)$/.exec(address)
  return found ? `${found[1]}://${decodeURIComponent(found[2] ?? '')}${found[3]?.replace(/^\/(?=$|[?#])/, '') ?? ''}` : null
}
