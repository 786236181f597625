// From the address of a page on a video, audio or chart site to the address of that site's own embeddable player.
import { toHttpUrl } from './toHttpUrl.ts'

const segmentsOf = (url: URL) => url.pathname.split('/').filter(Boolean)

function startSeconds(text: string | null): number {
  if (!text) return 0
  if (/^\d+$/.test(text)) return Number(text)
  const [, hours = 0, minutes = 0, seconds = 0] = /^(?=\d)(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s)?$/.exec(text) ?? []
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
}

export function youtube(url: URL): string | null {
  const host = url.hostname.replace(/^(?:www|m|music)\./, '')
  const [first, second] = segmentsOf(url)
  let id: string | null | undefined
  if (host === 'youtu.be') id = first
  else if (host !== 'youtube.com') return null
  else if (first === 'watch') id = url.searchParams.get('v')
  else if (first === 'shorts' || first === 'live') id = second
  else if (first === 'playlist') {
    const list = url.searchParams.get('list') ?? ''
    return /^[\w-]{2,64}$/.test(list) ? `https://www.youtube-nocookie.com/embed/videoseries?list=${list}` : null
  }
  if (!id || !/^[\w-]{11}$/.test(id)) return null
  const start = startSeconds(url.searchParams.get('t') ?? url.searchParams.get('start'))
  return `https://www.youtube-nocookie.com/embed/${id}${start > 0 ? `?start=${start}` : ''}`
}

export function vimeo(url: URL): string | null {
  if (url.hostname.replace(/^www\./, '') !== 'vimeo.com') return null
  const match = /^\/(\d{3,12})(?:\/([0-9a-f]{6,20}))?\/?$/.exec(url.pathname)
  return match && `https://player.vimeo.com/video/${match[1]}${match[2] ? `?h=${match[2]}` : ''}`
}

export function loom(url: URL): string | null {
  if (url.hostname.replace(/^www\./, '') !== 'loom.com') return null
  const match = /^\/share\/([0-9a-f]{32})\/?$/.exec(url.pathname)
  return match && `https://www.loom.com/embed/${match[1]}`
}

export function spotify(url: URL): string | null {
  if (url.hostname !== 'open.spotify.com') return null
  const match = /^\/(?:intl-[a-z]+(?:-[a-z]+)?\/)?(track|album|playlist|episode|show|artist)\/([a-z0-9]{22})\/?$/i.exec(url.pathname)
  return match && `https://open.spotify.com/embed/${match[1]}/${match[2]}`
}

export function tradingview(url: URL): string | null {
  if (url.hostname.replace(/^(?:www|[a-z]{2})\./, '') !== 'tradingview.com') return null
  const [first, second] = segmentsOf(url)
  let symbol: string | null = null
  if (first === 'chart') symbol = url.searchParams.get('symbol')
  else if (first === 'symbols' && second) symbol = second.replace(/(?!^)-/, ':')
  else return null

  const query = new URLSearchParams({
    interval: 'D',
    symboledit: '1',
    saveimage: '0',
    hideideas: '1',
    theme: 'light',
    style: '1',
    timezone: 'exchange',
    withdateranges: '1',
    locale: 'en',
  })
  if (symbol && /^[\w.!]{1,20}(?::[\w.!-]{1,30})?$/.test(symbol)) query.set('symbol', symbol.toUpperCase())
  return `https://s.tradingview.com/widgetembed/?${query}`
}

const PROVIDERS = [
  ['YouTube', youtube],
  ['Vimeo', vimeo],
  ['Loom', loom],
  ['Spotify', spotify],
  ['TradingView', tradingview],
] as const

export interface OfficialEmbed {
  embedUrl: string
  provider: (typeof PROVIDERS)[number][0]
}

/** The site's own player for a page, when it has one. A page read over plain http has none. */
export function officialEmbedFor(text: unknown): OfficialEmbed | null {
  const url = toHttpUrl(text)
  if (url?.protocol !== 'https:') return null
  for (const [provider, build] of PROVIDERS) {
    const embedUrl = build(url)
    if (embedUrl) return { embedUrl, provider }
  }
  return null
}
