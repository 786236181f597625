// Long messages travel in parts. On its way through the browser a message is copied several times, and for a long one each copy is new
// memory; parts of this size use the same memory again, and whoever sends them can rest in between.
import type { Packed } from './wire.ts'

const partLength = 65_536
/** Goes ahead of the parts, with their number. No packed text begins like one of these. */
const signs = { text: '+', bytes: '*' }

type Text = string | Uint8Array

/** What to send, one after the other. */
export function inParts(message: Packed): Packed[] {
  if (message.length <= 2 * partLength) return [message]
  if (typeof message === 'string') return cutTexts([message]) as string[]
  const parts: Packed[] = []
  for (let at = 0; at < message.length; at += partLength) parts.push(message.subarray(at, at + partLength))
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

function joinBytes(parts: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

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
