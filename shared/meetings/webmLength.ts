// A browser writes its recordings without their length, so that players neither show it nor move in them. This adds it.

/** The head of the part that tells about the whole file; it follows within the first bytes. */
const ABOUT = [0x15, 0x49, 0xa9, 0x66]
const DURATION = [0x44, 0x89, 0x88]
const SEARCHED = 256
const ADDED = DURATION.length + 8

/** The same bytes when they are of another kind or have a length already. */
export function withLength(bytes: Uint8Array, ms: number): Uint8Array {
  const head = bytes.subarray(0, SEARCHED)
  const at = head.findIndex((_, start) => ABOUT.every((byte, offset) => head[start + offset] === byte))
  const sizeAt = at + ABOUT.length
  const size = (bytes[sizeAt] ?? 0) - 0x80
  const from = sizeAt + 1
  // A longer size would take more than one byte, which no browser needs here.
  if (at < 0 || size < 0 || size + ADDED >= 0x7f) return bytes
  const about = bytes.subarray(from, from + size)
  if (about.some((_, start) => DURATION.slice(0, 2).every((byte, offset) => about[start + offset] === byte))) return bytes
  const longer = new Uint8Array(bytes.length + ADDED)
  longer.set(bytes.subarray(0, from))
  longer[sizeAt] = 0x80 + size + ADDED
  longer.set(DURATION, from)
  new DataView(longer.buffer).setFloat64(from + DURATION.length, ms)
  longer.set(bytes.subarray(from), from + ADDED)
  return longer
}
