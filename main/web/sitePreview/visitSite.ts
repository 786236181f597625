// Looks at a website as a visitor of a shared desk would: signed out, and first within a frame like that of the desk.
import { frameVerdict } from '../../../shared/webAddress/frames.ts'
import { EMBED_REFERRER_POLICY, EMBED_SANDBOX, MAX_SITE_PICTURE_BYTES, SITE_PICTURE_WIDTH } from '../../../shared/webAddress/siteShows.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { leadsOutside } from '../../files/outside.ts'
import { platform, type SiteReply, type Size, type VisitPage } from '../../platform/contract.ts'

export interface PageShot {
  status: number | null
  headers: SiteReply['headers']
  finalUrl: string
  title: string
  jpeg: Uint8Array | null
  width: number
  height: number
  error: string | null
  /** What the visit within a frame got. */
  frame: { status: number | null; headers: SiteReply['headers']; refused: boolean } | null
}

const LOAD_TIMEOUT_MS = 15_000
const SETTLE_MS = 2500
const TITLE_TIMEOUT_MS = 2000
const REFUSALS =
  /refused to display .* in a frame|violates the following content security policy directive: "?frame-ancestors|framing .* violates/i

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;')
export const framingPage = (url: string): string =>
  `data:text/html;charset=utf-8,${encodeURIComponent(
    `<!doctype html><style>html, body, iframe { margin: 0; border: 0; width: 100%; height: 100%; overflow: hidden; display: block }</style><iframe src="${escaped(url)}" sandbox="${EMBED_SANDBOX}" referrerpolicy="${EMBED_REFERRER_POLICY}"></iframe>`,
  )}`

const pause = (ms: number, stop?: AbortSignal) =>
  new Promise<void>((done) => {
    const timer = setTimeout(done, ms)
    stop?.addEventListener('abort', () => {
      clearTimeout(timer)
      done()
    })
  })

/** null, or why it did not load. */
async function loadWithin(page: VisitPage, address: string, stop?: AbortSignal): Promise<string | null> {
  const late = AbortSignal.timeout(LOAD_TIMEOUT_MS)
  const answer = await page.load(address, stop ? AbortSignal.any([late, stop]) : late)
  if (late.aborted) return 'timed out'
  return answer.ok || stop?.aborted ? null : answer.error
}

/** The first quality at which it is small enough. */
async function takePicture(page: VisitPage): Promise<Pick<PageShot, 'jpeg' | 'width' | 'height'>> {
  const none = { jpeg: null, width: 0, height: 0 }
  const shot = await page.png().catch(() => null)
  if (!shot?.width || !shot.height) return none
  const width = Math.min(SITE_PICTURE_WIDTH, shot.width)
  const size = { width, height: Math.round((shot.height * width) / shot.width) }
  for (const quality of [72, 62, 52, 42]) {
    const jpeg = await platform().pictures.convert(shot.png, { size, format: 'jpeg', quality })
    if (jpeg && jpeg.length <= MAX_SITE_PICTURE_BYTES) return { jpeg, ...size }
  }
  return none
}

const plain = (address: string) => address.replace(/#.*/s, '')

/** A page from outside may lead to the user's own network, and what stands there is not for visitors. */
async function staysOutside(first: string, last: string): Promise<boolean> {
  const [from, to] = [toHttpUrl(first), toHttpUrl(last)]
  if (!from || !to || from.host === to.host) return true
  const isOutside = (url: URL) => leadsOutside(url).catch(() => true)
  return !(await isOutside(from)) || isOutside(to)
}

export async function visitSite(url: string, size: Size, embedderOrigin: string): Promise<PageShot> {
  const frameReferrer = embedderOrigin ? `${embedderOrigin.replace(/\/+$/, '')}/` : undefined
  return platform().renderer.visit({ size, userAgent: '', frameReferrer }, async (page) => {
    const framed = new Set([plain(url)])
    const refusal = new AbortController()
    const seen: { main: SiteReply | null; child: SiteReply | null } = { main: null, child: null }
    page.onReply((reply) => {
      if (reply.frame === 'main') {
        if (/^https?:/i.test(reply.address)) seen.main = reply
        return
      }
      if (!framed.has(plain(reply.address))) return
      const to = reply.status >= 300 && reply.status < 400 ? URL.parse(reply.headers.location?.[0] ?? '', reply.address) : null
      if (to) framed.add(plain(to.href))
      else seen.child = reply
    })
    page.onConsole((text) => REFUSALS.test(text) && refusal.abort())

    await loadWithin(page, framingPage(url), refusal.signal)
    if (!refusal.signal.aborted) await pause(SETTLE_MS, refusal.signal)
    const { child } = seen
    const frame = { status: child?.status ?? null, headers: child?.headers ?? {}, refused: refusal.signal.aborted }
    if (framedVerdict(frame, embedderOrigin) === 'allowed' && child) {
      const title = await Promise.race([page.title('child').catch(() => ''), pause(TITLE_TIMEOUT_MS).then(() => '')])
      const picture = (await staysOutside(url, child.address)) ? await takePicture(page) : { jpeg: null, width: 0, height: 0 }
      return { status: child.status, headers: child.headers, finalUrl: child.address, title, ...picture, error: null, frame }
    }
    seen.main = null
    const error = await loadWithin(page, url)
    await pause(SETTLE_MS)
    const main = seen.main as SiteReply | null
    const nothing = { jpeg: null, width: 0, height: 0 }
    const finalUrl = main?.address ?? url
    const picture = main && (await staysOutside(url, finalUrl)) ? await takePicture(page) : nothing
    const title = main ? await page.title('main').catch(() => '') : ''
    const fault = main ? null : (error ?? 'no response')
    return { status: main?.status ?? null, headers: main?.headers ?? {}, finalUrl, title, ...picture, error: fault, frame }
  })
}

export function framedVerdict({ status, headers, refused }: NonNullable<PageShot['frame']>, embedderOrigin: string): 'allowed' | 'refused' {
  if (refused || status === null || status < 200 || status >= 400) return 'refused'
  return frameVerdict(headers, embedderOrigin)
}
