// A guest session by its name: cookies, identification, permissions and downloads. The protocol reaches cookies only through
// a page of the session, so one is made when none is open.
import type { Protocol } from 'devtools-protocol'
import type { Cookie, Guest, Remove, Session } from './contract.ts'
import type { Channel } from './pipe.ts'

export interface GuestSession extends Session {
  readonly userAgent: string | null
  readonly pageScripts: ReadonlyMap<string, string>
  allows(permission: string, address: string, guest: Guest): Promise<boolean>
  allowsDownload(guest: Guest, address: string): Promise<boolean>
  heard(guest: Guest, value: unknown, reply: (value: unknown) => void): void
  /** Before the first site loads: what is there already is no change. */
  remember(page: Channel): Promise<void>
  /** Something in the session has loaded: its sites may have changed their cookies. */
  look(): void
}

interface Surroundings {
  /** Runs with some page of the session, made for the purpose when there is none. */
  withPage<T>(name: string, use: (page: Channel) => Promise<T>): Promise<T>
  saveCopy(name: string, cookies: readonly Cookie[]): Promise<void>
}

const keyOf = (cookie: Cookie) => [cookie.domain, cookie.path, cookie.name, cookie.partitionKey?.topLevelSite].join('\t')
const sameSites = { Strict: 'strict', Lax: 'lax', None: 'none' } as const

function fromProtocol(cookie: Protocol.Network.Cookie): Cookie {
  return {
    name: cookie.name,
    value: cookie.value,
    domain: cookie.domain.replace(/^\./, ''),
    path: cookie.path,
    secure: cookie.secure,
    httpOnly: cookie.httpOnly,
    hostOnly: !cookie.domain.startsWith('.'),
    ...(cookie.sameSite && { sameSite: sameSites[cookie.sameSite] }),
    ...(!cookie.session && { expires: cookie.expires }),
    ...(cookie.partitionKey && { partitionKey: cookie.partitionKey }),
  }
}

export function toProtocol(cookie: Cookie): Protocol.Network.SetCookieRequest {
  const { hostOnly, domain, sameSite, expires, ...same } = cookie
  const named = Object.entries(sameSites).find(([, ours]) => ours === sameSite)?.[0] as Protocol.Network.CookieSameSite | undefined
  return {
    ...same,
    url: `http${cookie.secure ? 's' : ''}://${domain}${cookie.path}`,
    // A cookie with a domain of its own goes to the sites below it as well.
    ...(!hostOnly && { domain: `.${domain}` }),
    ...(named && { sameSite: named }),
    ...(expires !== undefined && { expires }),
  }
}

export function makeSession(name: string, around: Surroundings): GuestSession {
  const listeners = new Set<(cookie: Cookie, change: 'set' | 'removed') => void>()
  const downloads = new Set<Parameters<Session['onDownload']>[0]>()
  const hearers = new Set<Parameters<Session['onPageScript']>[0]>()
  const pageScripts = new Map<string, string>()
  let decide: Parameters<Session['decide']>[0] | null = null
  let userAgent: string | null = null
  let known: Map<string, Cookie> | null = null
  let timer: NodeJS.Timeout | null = null
  const add = <T>(set: Set<T>, run: T): Remove => {
    set.add(run)
    return () => set.delete(run)
  }
  const readFrom = async (page: Channel) => (await page.send('Network.getAllCookies')).cookies.map(fromProtocol)
  const read = () => around.withPage(name, readFrom)
  const byKey = (cookies: readonly Cookie[]) => new Map(cookies.map((cookie) => [keyOf(cookie), cookie]))

  async function compare() {
    const now = byKey(await read())
    const before = known ?? now
    known = now
    for (const [key, cookie] of now) {
      const old = before.get(key)
      // Times come back rounded.
      const same = old?.value === cookie.value && Math.abs((old.expires ?? 0) - (cookie.expires ?? 0)) < 2
      if (!same) for (const run of [...listeners]) run(cookie, 'set')
    }
    for (const [key, cookie] of before) if (!now.has(key)) for (const run of [...listeners]) run(cookie, 'removed')
  }

  return {
    name,
    kept: name.startsWith('persist:'),
    pageScripts,
    get userAgent() {
      return userAgent
    },
    cookies: read,
    async setCookie(cookie) {
      await around.withPage(name, async (page) => {
        const { success } = await page.send('Network.setCookie', toProtocol(cookie))
        if (!success) throw new Error(`The cookie "${cookie.name}" was refused.`)
      })
      known?.set(keyOf(cookie), cookie)
    },
    onCookie: (run) => add(listeners, run),
    async flush() {
      if (name.startsWith('persist:')) await around.saveCopy(name, await read())
    },
    setUserAgent: (text) => {
      userAgent = text
    },
    decide: (allow) => {
      decide = allow
    },
    onDownload: (allow) => add(downloads, allow),
    addPageScript: (id, source) => void pageScripts.set(id, source),
    onPageScript: (run) => add(hearers, run),
    loadExtension: async () => ({ ok: false, error: 'No browser session accepted that extension.' }),
    unloadExtension: async () => {},
    allows: async (permission, address, guest) => (decide ? (await decide(permission, address, guest)) === true : false),
    async allowsDownload(guest, address) {
      for (const allow of [...downloads]) if (!(await allow(guest, address))) return false
      return true
    },
    heard: (guest, value, reply) => {
      for (const run of [...hearers]) run(guest, value, reply)
    },
    async remember(page) {
      if (listeners.size) known ??= byKey(await readFrom(page))
    },
    look() {
      if (!listeners.size || timer) return
      timer = setTimeout(() => {
        timer = null
        compare().catch(() => {})
      }, 400).unref()
    },
  }
}
