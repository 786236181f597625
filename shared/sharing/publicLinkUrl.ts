// A web address as strangers may see it: without the name, the password and the keys that stand in it.

const SECRET = /token|key|secret|signature|sig|auth|password|session/i

function withoutSecrets(parameters: URLSearchParams): boolean {
  const secret = [...parameters.keys()].filter((name) => SECRET.test(name))
  for (const name of secret) parameters.delete(name)
  return secret.length > 0
}

export function publicLinkUrl(text: string): { url: string; display: string } | null {
  const url = URL.parse(text.trim())
  if (!url || !/^https?:$/.test(url.protocol)) return null
  url.username = ''
  url.password = ''
  withoutSecrets(url.searchParams)
  // Sign-in pages hand their tokens over behind the "#", as parameters or behind a path of their own.
  const [, path = '', rest = ''] = /^#?([^?=&]*\?)?(.*)$/s.exec(url.hash) ?? []
  const parameters = new URLSearchParams(rest)
  if (withoutSecrets(parameters)) url.hash = parameters.size ? path + parameters : path.replace(/\?$/, '')
  return { url: url.href, display: url.host + (url.pathname === '/' ? '' : url.pathname) }
}
