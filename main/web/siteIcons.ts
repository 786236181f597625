// The icon of a website, fetched from the site itself and kept, so that the window asks no site for one.
import { createHash } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { Parser } from 'htmlparser2'
import { sniffPicture } from '../../shared/pictures/kinds.ts'
import { isObject } from '../../shared/records/common.ts'
import { readJsonFile, userDataPath, writeJsonFile } from '../db/userData.ts'
import { fetchOutside, type OutsideOptions, readUpTo } from '../files/outside.ts'
import { decodeImageDataUrl } from '../files/webPictures.ts'

const FOLDER = 'site-icons'
const INDEX = `${FOLDER}/index.json`
const DAY = 86_400_000
const FRESH = { found: 30 * DAY, failed: 7 * DAY }
const LARGEST = 256 * 1024
const TIME = 6000
const TRIED = 4
const PICTURES = 'image/avif,image/webp,image/png,image/svg+xml,image/*;q=0.8'

type Entry = { file: string; mime: string; at: number } | { failed: true; at: number }
interface Icon {
  body: Uint8Array
  mime: string
}
type Reach = Pick<OutsideOptions, 'mayReach'>

let index: Record<string, Entry> | undefined
let isSaving = false
const running = new Map<string, Promise<string | null>>()

function entries(): Record<string, Entry> {
  if (index) return index
  const stored = readJsonFile(INDEX)
  index = Object.assign(Object.create(null), isObject(stored) ? stored : {}) as Record<string, Entry>
  return index
}
/** Many icons arrive at once, and they are written down together. */
function note(origin: string, entry: Entry): void {
  entries()[origin] = entry
  if (isSaving) return
  isSaving = true
  setTimeout(() => {
    isSaving = false
    try {
      writeJsonFile(INDEX, entries())
    } catch {}
  }, 1000).unref()
}

const asAddress = ({ body, mime }: Icon) => `data:${mime};base64,${Buffer.from(body).toString('base64')}`

function originOf(address: string): string | null {
  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(address) ? address : `https://${address}`
  if (!URL.canParse(whole)) return null
  const { protocol, hostname, origin } = new URL(whole)
  return /^https?:$/.test(protocol) && hostname ? origin : null
}

async function kept(entry: Entry | undefined): Promise<string | null> {
  if (!entry || 'failed' in entry || !/^[\da-f]{32}\.img$/.test(entry.file)) return null
  const body = await readFile(userDataPath(FOLDER, entry.file)).catch(() => null)
  return body && asAddress({ body, mime: entry.mime })
}

/** Without the network only what is kept answers, however old. */
export async function getSiteIcon(address: string, network = true, reach: Reach = {}): Promise<string | null> {
  const origin = originOf(address.trim())
  if (!origin) return null
  const entry = entries()[origin]
  const isFresh = entry && Date.now() - entry.at < ('failed' in entry ? FRESH.failed : FRESH.found)
  if (!network || isFresh) return kept(entry)
  let fetching = running.get(origin)
  if (!fetching) {
    fetching = renew(origin, entry, reach).finally(() => running.delete(origin))
    running.set(origin, fetching)
  }
  return fetching
}

async function renew(origin: string, old: Entry | undefined, reach: Reach): Promise<string | null> {
  const icon = await fetchSiteIcon(origin, reach)
  if (!icon) {
    const stale = await kept(old)
    if (!stale) note(origin, { failed: true, at: Date.now() })
    return stale
  }
  const file = `${createHash('sha256').update(origin).digest('hex').slice(0, 32)}.img`
  try {
    mkdirSync(userDataPath(FOLDER), { recursive: true })
    await writeFile(userDataPath(FOLDER, file), icon.body)
    note(origin, { file, mime: icon.mime, at: Date.now() })
  } catch {}
  return asAddress(icon)
}

export async function fetchSiteIcon(origin: string, reach: Reach = {}): Promise<Icon | null> {
  const host = new URL(origin).hostname
  const usual = asIcon(await getSameSite(`${origin}/favicon.ico`, host, PICTURES, reach))
  if (usual) return usual
  const page = await getSameSite(`${origin}/`, host, 'text/html', reach)
  if (!page) return null
  for (const declared of parseDeclaredIcons(page.body.toString('utf8'), page.address).slice(0, TRIED)) {
    const icon = declared.startsWith('data:') ? readInline(declared) : asIcon(await getSameSite(declared, host, PICTURES, reach))
    if (icon) return icon
  }
  return null
}

function asIcon(answer: { body: Buffer } | null): Icon | null {
  const mime = answer && sniffPicture(answer.body)
  return mime ? { body: answer.body, mime } : null
}
function readInline(address: string): Icon | null {
  try {
    const { bytes } = decodeImageDataUrl(address)
    const mime = bytes.length <= LARGEST && sniffPicture(bytes)
    return mime ? { body: bytes, mime } : null
  } catch {
    return null
  }
}

const bareHost = (host: string) => host.toLowerCase().replace(/^www\./, '')
function isSameSite(one: string, other: string): boolean {
  const [a, b] = [bareHost(one), bareHost(other)]
  return a === b || a.endsWith(`.${b}`) || b.endsWith(`.${a}`)
}

async function getSameSite(address: string, host: string, accept: string, reach: Reach) {
  const mayFollow = (to: URL) => isSameSite(to.hostname, host)
  try {
    if (!mayFollow(new URL(address))) return null
    const answer = await fetchOutside(address, {
      ...reach,
      headers: { accept },
      signal: AbortSignal.timeout(TIME),
      mostRedirects: 3,
      mayFollow,
    })
    try {
      const body = answer.status >= 200 && answer.status <= 299 ? await readUpTo(LARGEST, answer) : null
      return body && { body, address: answer.address }
    } finally {
      answer.cancel()
    }
  } catch {
    return null
  }
}

/** What a page names as its icons, the best first. */
export function parseDeclaredIcons(html: string, base: string): string[] {
  const found: { address: string; score: number }[] = []
  const parser = new Parser({
    onopentag(name, { rel = '', href, sizes = '' }) {
      const words = rel.toLowerCase().split(/\s+/)
      const isTouch = words.some((word) => /^apple-touch-icon(-precomposed)?$/.test(word))
      if (name !== 'link' || !href || words.includes('mask-icon') || !(isTouch || words.includes('icon') || words.includes('shortcut')))
        return
      const isInline = /^data:image\//i.test(href)
      if (!isInline && !URL.canParse(href, base)) return
      const width = Number(/(\d+)x\d+/i.exec(sizes)?.[1] ?? 0)
      found.push({ address: isInline ? href : new URL(href, base).href, score: isTouch ? 1000 + width : width || 16 })
    },
  })
  parser.end(html)
  return found.sort((a, b) => b.score - a.score).map(({ address }) => address)
}
