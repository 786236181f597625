// The window's page as an installed web app: its identity and manifest. Name, icon and display mode stay as first
// installed, and installing anew wipes the page's storage, so none of these may change between releases.
import { createHash } from 'node:crypto'
import { drawIcon } from './icon.ts'
import type { Pipe } from './pipe.ts'
import { type PageServer, pageHost } from './server.ts'

const alphabet = 'abcdefghijklmnopqrstuvwxyz234567'
/** Thirty-two bytes of our own choice, then the three that mark an app served by a local server, in base 32. */
function makeIdentity(text: string): string {
  const bytes = [...createHash('sha256').update(text).digest(), 0, 0, 2]
  const bits = bytes.map((byte) => byte.toString(2).padStart(8, '0')).join('')
  return (bits.match(/.{5}/g) ?? []).map((five) => alphabet[Number.parseInt(five, 2)]).join('')
}

export const appOrigin = `isolated-app://${makeIdentity('ombrixdesk window')}`
export const appId = `${appOrigin}/`

const self = ['self']
/** What sites may ask for: main/window/permissions.ts answers. Given to the window's page alone, it would be refused unasked. */
const forSites = [
  'clipboard-read',
  'clipboard-write',
  'camera',
  'microphone',
  'fullscreen',
  'autoplay',
  // Without it no sound or film plays at all, also in plain sight.
  'media-playback-while-not-visible',
]
const manifest = {
  name: 'OmbrixDesk',
  short_name: 'OmbrixDesk',
  version: '4.0.0',
  id: '/',
  start_url: '/',
  scope: '/',
  display: 'standalone',
  isolated_storage: true,
  background_color: '#f1f2f4',
  theme_color: '#f1f2f4',
  icons: [{ src: '/-/icon.png', type: 'image/png', sizes: '512x512', purpose: 'any' }],
  permissions_policy: {
    'controlled-frame': self,
    'cross-origin-isolated': self,
    ...Object.fromEntries(forSites.map((name) => [name, ['*']])),
    'display-capture': self,
    'picture-in-picture': self,
    'screen-wake-lock': self,
  },
}

export function serveManifest(server: PageServer): void {
  // The browser asks more than once.
  let icon: Buffer | null = null
  server.route('/.well-known/manifest.webmanifest', (_request, response) => {
    response.writeHead(200, { 'content-type': 'application/manifest+json', 'cache-control': 'no-cache' }).end(JSON.stringify(manifest))
  })
  // Of the window's own address, so that it may hold a site; nothing runs in it.
  const holder = `<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="light dark">
    <style>html, body { height: 100%; margin: 0; overflow: clip } controlledframe { display: block; width: 100%; height: 100% }</style>`
  server.route('/-/holder', (_request, response) => {
    const headers = {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-cache',
      'permissions-policy': forSites.map((name) => `${name}=*`).join(', '),
    }
    response.writeHead(200, headers).end(holder)
  })
  server.route('/-/icon.png', (_request, response) => {
    icon ??= drawIcon(512)
    response.writeHead(200, { 'content-type': 'image/png' }).end(icon)
  })
}

/** The browser forgets these with each start; a question nobody sees would leave the page waiting. */
export async function settlePermissions(pipe: Pipe): Promise<void> {
  const granted = ['clipboard-read', 'clipboard-write', 'notifications', 'microphone', 'camera']
  const refused = ['geolocation', 'midi', 'idle-detection', 'local-fonts', 'window-management']
  const set = (name: string, setting: 'granted' | 'denied') =>
    pipe
      .send('Browser.setPermission', { permission: { name }, setting, origin: appOrigin })
      .catch((error: Error) => console.warn(`[window] ${name}: ${error.message}`))
  await Promise.all([...granted.map((name) => set(name, 'granted')), ...refused.map((name) => set(name, 'denied'))])
}

export const installFrom = `http://${pageHost}`
