// A site that becomes an application gets a session of its own. Who was signed in there stays signed in.
import { type Cookie, platform } from '../../platform/contract.ts'

const BROWSER = 'persist:webview-default'

function belongsTo(host: string, { domain }: Cookie): boolean {
  const plain = host.replace(/^www\./, '')
  return host === domain || host.endsWith(`.${domain}`) || domain.endsWith(`.${plain}`)
}

export async function takeSignInAlong(appId: string, address: string): Promise<void> {
  const host = URL.parse(address)?.hostname
  if (!host) return
  const { guests } = platform()
  const own = guests.session(`persist:connectedapp-${appId}`)
  // Somebody may be signed in there already, as somebody else.
  if ((await own.cookies()).some((cookie) => belongsTo(host, cookie))) return
  for (const cookie of await guests.session(BROWSER).cookies()) {
    if (belongsTo(host, cookie))
      await own.setCookie(cookie).catch((error) => console.warn(`[session] ${cookie.name} stayed behind:`, error))
  }
}
