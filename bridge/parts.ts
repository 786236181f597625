// Long messages travel in parts. On its way through the browser a message is copied several times, and for a long one each copy is new
// memory; parts of this size use the same memory again, and whoever sends them can rest in between.
import { joinBytes, type Packed } from './wire.ts'

const partLength = 65_536
/** Goes ahead of the parts, with their number. No packed text begins like one of these. */
const signs = { text: '+', bytes: '*' }

type Text = string | Uint8Array

/** What to send, one after the other. */
export function inParts(message: Packed | readonly Uint8Array<ArrayBuffer>[]): Packed[] {
  if (typeof message === 'string') return message.length <= 2 * partLength ? [message] : (cutTexts([message]) as string[])
  const pieces = message instanceof Uint8Array ? [message] : message
  if (pieces.reduce((sum, { length }) => sum + length, 0) <= 2 * partLength)
    return [pieces.length === 1 ? (pieces[0] as Packed) : joinBytes(pieces)]
  const parts: Packed[] = []
  for (const piece of pieces) for (let at = 0; at < piece.length; at += partLength) parts.push(piece.subarray(at, at + partLength))
  return [signs.bytes + parts.length, ...parts]
}

/** One message of several texts, each of them a string or its UTF-8. */
export function cutTexts(texts: readonly Text[]): Text[] {
  const parts = texts.flatMap(cut)
  return [signs.text + parts.length, ...parts]
}

function cut(text: Text): Text[] {
  const parts: Text[] = []
  for (let at = 0, end = 0; at < text.length; at = end) {
    end = at + partLength
    while (isWithinSign(text, end)) end++
    parts.push(typeof text === 'string' ? text.slice(at, end) : text.subarray(at, end))
  }
  return parts
}

/** Half a sign is no text, and would not arrive. */
const isWithinSign = (text: Text, at: number): boolean =>
  typeof text === 'string' ? (text.charCodeAt(at) & 0xfc00) === 0xdc00 : ((text[at] ?? 0) & 0xc0) === 0x80

/** One for each connection: takes what arrives, texts and bytes, and gives each message as soon as it is whole. */
export function makeJoiner(): (part: Text) => Text | null {
  let missing = 0
  let isBytes = false
  let parts: Text[] = []
  return (part) => {
    if (!missing) {
      isBytes = typeof part === 'string' && part.startsWith(signs.bytes)
      if (typeof part !== 'string' || !(isBytes || part.startsWith(signs.text))) return part
      missing = Number(part.slice(1))
      return null
    }
    parts.push(part)
    if (--missing) return null
    const message = isBytes ? joinBytes(parts as Uint8Array[]) : parts.join('')
    parts = []
    return message
  }
}
