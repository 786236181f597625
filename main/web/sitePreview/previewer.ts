// Remembers for a while what each website can be shown as. Few are visited at once, and none twice at the same time.
import { officialEmbedFor } from '../../../shared/webAddress/embeds.ts'
import { equivalentEmbedFor } from '../../../shared/webAddress/equivalents.ts'
import { frameVerdict } from '../../../shared/webAddress/frames.ts'
import { pictureRefusal, type SiteCheck } from '../../../shared/webAddress/siteShows.ts'
import type { Size } from '../../platform/contract.ts'
import { framedVerdict, type PageShot } from './visitSite.ts'

export const SITE_CHECK_TTL_MS = 20 * 60_000
const CHALLENGE =
  /^(just a moment|attention required|access denied|verifying|verify (you|that you) are|are you (an? )?(human|robot)|security check|one more step|captcha)/i

const hostOf = (address: string) => URL.parse(address)?.hostname.replace(/^www\./, '') ?? ''

export function checkFromShot(url: string, shot: PageShot, embedderOrigin: string, now: number): SiteCheck {
  const host = hostOf(shot.finalUrl) || hostOf(url)
  const embed = officialEmbedFor(url)
  const isFine = shot.status !== null && shot.status >= 200 && shot.status < 400
  let framing: SiteCheck['framing'] = 'unknown'
  if (shot.frame) framing = framedVerdict(shot.frame, embedderOrigin)
  else if (isFine) framing = frameVerdict(shot.headers, embedderOrigin)
  let refusal = pictureRefusal(shot.status, host)
  if (!refusal && CHALLENGE.test(shot.title.trim())) refusal = `${host} asked for a human check, so no picture could be taken.`
  if (!refusal && !shot.jpeg)
    refusal = shot.error ? `${host} could not be loaded (${shot.error}).` : `No picture of ${host} could be taken.`
  const { jpeg: bytes, width, height } = shot
  const picture = bytes && !refusal ? { bytes, width, height, capturedAt: now } : null
  return { url, host, embed, equivalent: embed ? null : equivalentEmbedFor(url), framing, picture, refusal, checkedAt: now }
}

type Visit = (url: string, size: Size, origin: string) => Promise<PageShot>
interface Settings {
  concurrency?: number
  ttlMs?: number
  now?: () => number
  maxEntries?: number
}

export class SitePreviewer {
  readonly #visit: Visit
  readonly #settings: Required<Settings>
  readonly #checks = new Map<string, SiteCheck>()
  readonly #jobs = new Map<string, Promise<SiteCheck>>()
  readonly #queue: (() => void)[] = []
  #running = 0

  constructor(visit: Visit, { concurrency = 3, ttlMs = SITE_CHECK_TTL_MS, now = Date.now, maxEntries = 64 }: Settings = {}) {
    this.#visit = visit
    this.#settings = { concurrency, ttlMs, now, maxEntries }
  }

  pending(): number {
    return this.#running + this.#queue.length
  }

  peek(url: string, size: Size, origin: string): SiteCheck | null {
    return this.#known(keyOf(url, size, origin))
  }

  check(url: string, size: Size, origin: string, { force = false } = {}): Promise<SiteCheck> {
    const key = keyOf(url, size, origin)
    const known = force ? null : this.#known(key)
    if (known) return Promise.resolve(known)
    const underWay = force ? undefined : this.#jobs.get(key)
    if (underWay) return underWay
    const job = this.#look(url, size, origin).finally(() => this.#jobs.get(key) === job && this.#jobs.delete(key))
    this.#jobs.set(key, job)
    return job
  }

  #known(key: string): SiteCheck | null {
    const check = this.#checks.get(key)
    return check && this.#settings.now() - check.checkedAt <= this.#settings.ttlMs ? check : null
  }

  async #look(url: string, size: Size, origin: string): Promise<SiteCheck> {
    const { concurrency, now, maxEntries } = this.#settings
    if (this.#running >= concurrency) await new Promise<void>((go) => this.#queue.push(go))
    else this.#running++
    let shot: PageShot
    try {
      shot = await this.#visit(url, size, origin)
    } catch (fault) {
      const error = fault instanceof Error ? fault.message : String(fault)
      shot = { status: null, headers: {}, finalUrl: url, title: '', jpeg: null, width: 0, height: 0, error, frame: null }
    } finally {
      // The place goes on to the one that has waited longest.
      const next = this.#queue.shift()
      if (next) next()
      else this.#running--
    }
    const check = checkFromShot(url, shot, origin, now())
    const key = keyOf(url, size, origin)
    this.#checks.delete(key)
    this.#checks.set(key, check)
    const [oldest] = this.#checks.keys()
    if (this.#checks.size > maxEntries && oldest !== undefined) this.#checks.delete(oldest)
    return check
  }
}

const keyOf = (url: string, { width, height }: Size, origin: string) => [url, `${width}x${height}`, origin].join('\n')
