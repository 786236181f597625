// The lines of a calendar file.
import { decodeText } from '../decodeText.ts'

export interface ContentLine {
  /** In capitals, as are the names of the parameters. */
  name: string
  params: ReadonlyMap<string, string>
  value: string
}

const [FEED, RETURN, BLANK, TAB] = [10, 13, 32, 9]
/** Lines are parted by their bytes, and some programs part a letter so: its halves come together first. */
export function decodeCalendar(bytes: Uint8Array): string {
  const joined = new Uint8Array(bytes.length)
  let length = 0
  for (let at = 0; at < bytes.length; at++) {
    const next = bytes[at + 1]
    const isFold = bytes[at] === FEED && (next === BLANK || next === TAB)
    if (!isFold) joined[length++] = bytes[at] ?? 0
    else {
      while (joined[length - 1] === RETURN || joined[length - 1] === FEED) length--
      at++
    }
  }
  return decodeText(joined.subarray(0, length))
}

/** A line that begins with a blank goes on from the one before it. */
export function unfold(text: string): string[] {
  const lines: string[] = []
  // Joined in the end: adding to a long line again and again would copy it each time.
  let pieces: string[] = []
  const end = () => {
    if (pieces.length) lines.push(pieces.join(''))
  }
  for (const line of text.split(/\r\n?|\n/)) {
    if (!line) continue
    if (pieces.length && (line[0] === ' ' || line[0] === '\t')) pieces.push(line.slice(1))
    else {
      end()
      pieces = [line]
    }
  }
  end()
  return lines
}

/** The places of a sign outside double quotes. */
function* outsideQuotes(text: string, sign: string): Generator<number> {
  let quoted = false
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '"') quoted = !quoted
    else if (!quoted && text[at] === sign) yield at
  }
}

export function parseLine(line: string): ContentLine | null {
  const colon = outsideQuotes(line, ':').next().value
  if (colon === undefined) return null
  const head = line.slice(0, colon)
  const cuts = [-1, ...outsideQuotes(head, ';'), head.length]
  const [name = '', ...parts] = cuts.slice(1).map((cut, index) => head.slice((cuts[index] ?? 0) + 1, cut))
  const params = new Map<string, string>()
  for (const part of parts) {
    const equals = part.indexOf('=')
    if (equals >= 0) params.set(part.slice(0, equals).toUpperCase(), part.slice(equals + 1).replace(/^"|"$/g, ''))
  }
  return { name: name.toUpperCase(), params, value: line.slice(colon + 1) }
}

export const unescapeText = (value: string): string =>
  value.replace(/\\([\s\S])/g, (_, sign: string) => (sign === 'n' || sign === 'N' ? '\n' : sign))
