// Whether a site lets others show it in a frame, as the browser reads its headers.

export type FramePolicy = Readonly<Record<string, string | readonly string[]>>

const valuesOf = (headers: FramePolicy, name: string): string[] =>
  Object.entries(headers).flatMap(([key, value]) => (key.toLowerCase() === name ? value : []))

export function frameVerdict(headers: FramePolicy, embedderOrigin: string): 'allowed' | 'refused' {
  const embedder = URL.parse(embedderOrigin)
  const rules = valuesOf(headers, 'content-security-policy')
    .flatMap((value) => value.split(','))
    .flatMap((policy) => {
      const directives = policy.split(';').map((one) => one.trim())
      const found = directives.find((one) => /^frame-ancestors(\s|$)/i.test(one))
      return found === undefined ? [] : [found.split(/\s+/).slice(1)]
    })
  if (rules.length) return rules.every((sources) => ancestorsAllow(sources, embedder)) ? 'allowed' : 'refused'
  return /\b(deny|sameorigin)\b/i.test(valuesOf(headers, 'x-frame-options').join()) ? 'refused' : 'allowed'
}

export function ancestorsAllow(sources: readonly string[], embedder: URL | null): boolean {
  const ownPort = embedder && (embedder.port || (embedder.protocol === 'https:' ? '443' : '80'))
  return sources.some((source) => {
    const text = source.toLowerCase()
    if (text === '*') return true
    // 'none' refuses only when it stands alone, and then nothing else allows.
    if (!embedder || text === "'self'" || text === "'none'") return false
    const plain = /^(https?):(\/\/)?$/.exec(text)
    if (plain) return embedder.protocol === 'https:' || plain[1] === 'http'
    const [, scheme, wild, host, port] = /^(?:([a-z][a-z0-9+.-]*):\/\/)?(\*\.)?([^/:]+)(?::(\d+|\*))?/.exec(text) ?? []
    if (!host || (scheme ? `${scheme}:` !== embedder.protocol : !/^https?:$/.test(embedder.protocol))) return false
    if (wild ? !embedder.hostname.endsWith(`.${host}`) : embedder.hostname !== host) return false
    return port === '*' || (port ?? (embedder.protocol === 'https:' ? '443' : '80')) === ownPort
  })
}
