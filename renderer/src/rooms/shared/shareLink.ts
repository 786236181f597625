// The addresses under which things are shared.
export interface ShareLinkParts {
  /** `use` opens a desk in a browser, `live` shows one that others work on. */
  kind: 'share' | 'use' | 'live'
  token: string
}

export function parseShareLink(text: string): ShareLinkParts | null {
  const address = URL.parse(text.trim())
  const [, kind, token] = /^\/(share|use|live)\/([\w-]+)\/?$/.exec(address?.pathname ?? '') ?? []
  if (!address || !/^https?:$/.test(address.protocol) || !token) return null
  return { kind: kind as ShareLinkParts['kind'], token }
}
