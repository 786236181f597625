// Long texts travel in parts. On its way through the browser a message is copied several times, and for a long one each copy
// is new memory; parts of this size use the same memory again, which halves the time of what the page sends.
import type { Packed } from './wire.ts'

const partLength = 65_536
/** Goes ahead of the parts, with their number. No packed message begins like this. */
const sign = '+'

type Text = string | Uint8Array

/** What to send, one after the other. Bytes stay whole: they are not copied as often. */
export const inParts = (message: Packed): Packed[] =>
  typeof message !== 'string' || message.length <= 2 * partLength ? [message] : (cutTexts([message]) as string[])

/** One message of several texts, each of them a string or its UTF-8. */
export function cutTexts(texts: readonly Text[]): Text[] {
  const parts = texts.flatMap(cut)
  return [sign + parts.length, ...parts]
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

/** One for each connection: takes the texts that arrive and gives each message as soon as it is whole. */
export function makeJoiner(): (part: string) => string | null {
  let missing = 0
  let parts: string[] = []
  return (part) => {
    if (!missing) {
      if (!part.startsWith(sign)) return part
      missing = Number(part.slice(1))
      return null
    }
    parts.push(part)
    if (--missing) return null
    const message = parts.join('')
    parts = []
    return message
  }
}
