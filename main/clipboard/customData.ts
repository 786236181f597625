// The packed list in which browsers keep the private forms of a copy.

export const PACKED_TYPES = ['chromium/x-web-custom-data', 'org.chromium.web-custom-data', 'Chromium Web Custom MIME Data Format'] as const
const OWN = /^application\/x-ombrix-[a-z\d.+-]+$/i

/** Reading stops at the first text that does not fit; what was read before stays. */
export function parseWebCustomData(bytes: Uint8Array): Record<string, string> {
  const found: Record<string, string> = {}
  if (bytes.length < 8) return found
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const end = Math.min(data.length, 4 + data.readUInt32LE(0))
  let at = 8
  const readText = (): string | null => {
    if (at + 4 > end) return null
    const size = data.readUInt32LE(at) * 2
    const from = at + 4
    if (from + size > end) return null
    at = from + Math.ceil(size / 4) * 4
    return data.toString('utf16le', from, from + size)
  }
  for (let left = data.readUInt32LE(4); left > 0; left--) {
    const type = readText()
    const text = type === null ? null : readText()
    if (type === null || text === null) break
    found[type] = text
  }
  return found
}

export const ourCustomTypes = (all: Readonly<Record<string, string>>): Record<string, string> =>
  Object.fromEntries(Object.entries(all).filter(([type]) => OWN.test(type)))
