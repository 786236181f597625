// Archives from elsewhere, which may claim or unpack to anything.
import { unzipSync, zipSync } from 'fflate'
import { decodeText, isNoText } from '../../shared/decodeText.ts'

/** Why a file is not read, in words for the user. What else goes wrong speaks of the inside of a library. */
export class Refusal extends Error {}

/** In place of what a library says, which speaks of stacks and offsets. */
export const DAMAGED = 'it may be damaged, or of another kind than its name says'
export const TOO_LARGE = 'it is too large when unpacked'
const TOO_DEEP = 'its parts are nested too deeply'
const MOST_UNPACKED = 256 * 1024 * 1024
/** No document comes near it, and readers that go down a tree step by step would take hours beyond. */
const MOST_NESTED = 5000

function isTooDeep(part: Uint8Array): boolean {
  const markup = Buffer.from(part.buffer, part.byteOffset, part.byteLength)
  let depth = 0
  for (let at = markup.indexOf('<'); at >= 0 && depth <= MOST_NESTED; at = markup.indexOf('<', at + 1)) {
    const next = String.fromCharCode(markup[at + 1] ?? 0)
    if (next === '!') {
      const isText = markup[at + 2] === 0x5b
      const isComment = markup[at + 2] === 0x2d
      // Signs in a comment or a quoted part open nothing.
      if (isText || isComment) at = Math.max(at, markup.indexOf(isText ? ']]>' : '-->', at))
    } else if (next === '/') depth--
    else if (next !== '?' && markup[markup.indexOf('>', at) - 1] !== 0x2f) depth++
  }
  return depth > MOST_NESTED
}

export function unpack(bytes: Uint8Array, wanted: (name: string) => boolean): Record<string, Uint8Array> {
  let total = 0
  const parts = unzipSync(bytes, {
    filter({ name, originalSize }) {
      if (!wanted(name)) return false
      total += originalSize
      if (total > MOST_UNPACKED) throw new Refusal(TOO_LARGE)
      return true
    },
  })
  for (const [name, part] of Object.entries(parts)) if (/\.(?:xml|rels|vml)$/i.test(name) && isTooDeep(part)) throw new Refusal(TOO_DEEP)
  return parts
}

/** For libraries that unpack by themselves: an archive may lie about its sizes, and what was unpacked here can no longer grow. */
export const packAgain = (parts: Readonly<Record<string, Uint8Array>>): Uint8Array => zipSync(parts, { level: 0 })

const LOCKED = 'it is protected with a password. Remove the password first'
const OLD = 'it is a file of an older kind. Save it in the newer form first'

/** What to tell of a file that could not be read. Readers of PDF files and old workbooks find a password by themselves. */
export function reasonUnread(fault: unknown): string {
  if (fault instanceof Refusal) return fault.message
  return fault instanceof Error && /password/i.test(fault.message) ? LOCKED : DAMAGED
}

export const isOle = ([first, second, third, fourth]: Uint8Array): boolean =>
  first === 0xd0 && second === 0xcf && third === 0x11 && fourth === 0xe0
/** Protected files are no archives. */
export const isProtected = (bytes: Uint8Array): boolean => Buffer.from(bytes).includes(Buffer.from('EncryptedPackage', 'utf16le'))

export function refuseOle(bytes: Uint8Array): void {
  if (isOle(bytes)) throw new Refusal(isProtected(bytes) ? LOCKED : OLD)
}

/** Archives, and the oldest workbooks, which begin with a tab that no text goes on from. */
export const isBook = (bytes: Uint8Array): boolean => {
  const [first, second = 0] = bytes
  return isOle(bytes) || (first === 0x50 && second === 0x4b) || (first === 0x09 && second < 0x09)
}

/** A picture named as a workbook: its reader takes whatever it does not know for a text. */
export function refuseNoBook(bytes: Uint8Array): void {
  if (isOle(bytes) && isProtected(bytes)) throw new Refusal(LOCKED)
  if (!isBook(bytes) && isNoText(decodeText(bytes.subarray(0, 4096)))) throw new Refusal(DAMAGED)
}
