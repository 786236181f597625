// Keeps a linked picture in the file store, so that it is there without the network and after its site has gone.
import { extname } from 'node:path'
import { isPictureExtension, looksLikeWebPage, pictureExtension, plainMimeType, sniffPicture } from '../../shared/pictures/kinds.ts'
import type { Result } from '../../shared/records/common.ts'
import type { FileRecord } from '../../shared/records/file.ts'
import { ingestFromBuffer } from '../db/files.ts'
import { fetchOutside, type OutsideOptions, readUpTo } from './outside.ts'

const LARGEST = 25 * 1024 * 1024
const TIME = 20_000
const TOO_LARGE = 'The image is too large to attach (over 25 MB).'
const HEADERS = {
  accept: 'image/avif,image/webp,image/apng,image/svg+xml,image/*,*/*;q=0.8',
  'user-agent': 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) OmbrixDesk/1.0',
}
class Refusal extends Error {}

const isUntyped = (type: string) => !type || type === 'application/octet-stream' || type === 'binary/octet-stream'
const notAPicture = (type: string) =>
  /^(text\/html|application\/xhtml\+xml)$/.test(type)
    ? 'That address is a web page, not an image.'
    : `That address returned ${type}, not an image.`

/** The type of the picture, or a refusal that says what came instead. */
export function judgePicture(declared: string, bytes: Uint8Array): string {
  if (!bytes.length) throw new Refusal('The image was empty.')
  const type = plainMimeType(declared)
  const found = sniffPicture(bytes)
  if (type.startsWith('image/')) {
    if (!found && looksLikeWebPage(bytes)) throw new Refusal('That address returned a web page, not an image.')
    return found ?? type
  }
  if (!isUntyped(type)) throw new Refusal(notAPicture(type))
  if (!found) throw new Refusal('That address did not return an image.')
  return found
}

export function decodeImageDataUrl(address: string): { mimeType: string; bytes: Uint8Array } {
  const [whole, type = '', parameters = ''] = /^data:([^;,]*)((?:;[^;,]*)*),/i.exec(address) ?? []
  if (whole === undefined) throw new Refusal('That is not a readable data: address.')
  const declared = type.trim().toLowerCase()
  if (!declared.startsWith('image/')) throw new Refusal(`That data: address holds ${declared || 'text'}, not an image.`)
  const payload = address.slice(whole.length)
  const isBase64 = /;base64/i.test(parameters)
  if (payload.length * (isBase64 ? 0.75 : 1 / 3) > LARGEST + 3) throw new Refusal(TOO_LARGE)
  let bytes: Uint8Array
  try {
    bytes = isBase64 ? Buffer.from(decodeURIComponent(payload), 'base64') : percentToBytes(payload)
  } catch {
    throw new Refusal('That data: image could not be read.')
  }
  if (bytes.length > LARGEST) throw new Refusal(TOO_LARGE)
  return { mimeType: judgePicture(declared, bytes), bytes }
}

/** A sign that is no escape stands for itself. */
const percentToBytes = (text: string): Uint8Array =>
  Buffer.concat(
    text.split(/((?:%[\da-f]{2})+)/i).map((part, at) => (at % 2 ? Buffer.from(part.replaceAll('%', ''), 'hex') : Buffer.from(part))),
  )

/** The name that the address ends in, when it is one for a picture. */
export function imageNameFromUrl(address: string, mimeType: string, now = Date.now()): string {
  const ext = pictureExtension(mimeType)
  const otherwise = `image-${now}${ext}`
  if (/^data:/i.test(address) || !URL.canParse(address)) return otherwise
  const last = new URL(address).pathname.split('/').filter(Boolean).at(-1) ?? ''
  const name = [...decoded(last)]
    .map((sign) => (sign < ' ' || '\\/:*?"<>|'.includes(sign) ? '_' : sign))
    .join('')
    .trim()
  const own = extname(name)
  if (!/^\.[a-z\d]{2,5}$/i.test(own) || name.length > 120) return otherwise
  return isPictureExtension(own) ? name : name.slice(0, -own.length) + ext
}
function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export async function fetchPicture(address: string, options: OutsideOptions) {
  const answer = await fetchOutside(address, { headers: HEADERS, ...options })
  try {
    if (answer.status < 200 || answer.status > 299) throw new Refusal(`The image could not be fetched (${answer.status}).`)
    const declared = plainMimeType(answer.headers['content-type'] ?? '')
    if (!declared.startsWith('image/') && !isUntyped(declared)) throw new Refusal(notAPicture(declared))
    const bytes = await readUpTo(LARGEST, answer)
    if (!bytes) throw new Refusal(TOO_LARGE)
    const mimeType = judgePicture(declared, bytes)
    const now = Date.now()
    const name = imageNameFromUrl(address, mimeType, now)
    const isMadeUp = name === `image-${now}${pictureExtension(mimeType)}`
    return { bytes, mimeType, name: isMadeUp ? imageNameFromUrl(answer.address, mimeType, now) : name }
  } finally {
    answer.cancel()
  }
}

const siteOf = (address: string): string => URL.parse(address)?.hostname || 'The site'

/** What a person is told when a picture could not be had. */
export function whyNoPicture(address: string, error: unknown, signal: AbortSignal): string {
  if (signal.aborted) return 'The image took too long to fetch.'
  // The system's own words, such as ENOTFOUND, help nobody.
  if (error instanceof Error && 'code' in error) return `${siteOf(address)} could not be reached.`
  return error instanceof Error ? error.message : String(error)
}

/** Never throws; nothing is stored on a refusal. */
export async function ingestImageFromUrl(
  given: string,
  { parentId = null, mayReach }: { parentId?: string | null } & Pick<OutsideOptions, 'mayReach'> = {},
): Promise<Result<{ file: FileRecord }>> {
  const address = given.trim()
  const signal = AbortSignal.timeout(TIME)
  try {
    if (/^data:/i.test(address)) {
      const { bytes, mimeType } = decodeImageDataUrl(address)
      return {
        ok: true,
        file: await ingestFromBuffer({ buffer: bytes, mimeType, originalName: imageNameFromUrl(address, mimeType), parentId }),
      }
    }
    if (!/^https?:\/\//i.test(address)) throw new Refusal('Only web (http or https) and data: images can be stored.')
    const { bytes, mimeType, name } = await fetchPicture(address, { signal, mayReach })
    return { ok: true, file: await ingestFromBuffer({ buffer: bytes, mimeType, originalName: name, parentId }) }
  } catch (error) {
    return { ok: false, error: whyNoPicture(address, error, signal) }
  }
}
