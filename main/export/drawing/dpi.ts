// The resolution that a PNG file tells, so that it is printed in its true size.
const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
const METRES_PER_INCH = 0.0254

const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1
  return value
})
export function crc32(bytes: Uint8Array): number {
  let value = 0xffffffff
  for (const byte of bytes) value = (TABLE[(value ^ byte) & 0xff] as number) ^ (value >>> 8)
  return (value ^ 0xffffffff) >>> 0
}

function physicalSize(dpi: number): Buffer {
  const chunk = Buffer.alloc(21)
  const perMetre = Math.round(dpi / METRES_PER_INCH)
  chunk.writeUInt32BE(9, 0)
  chunk.write('pHYs', 4, 'latin1')
  chunk.writeUInt32BE(perMetre, 8)
  chunk.writeUInt32BE(perMetre, 12)
  chunk[16] = 1
  chunk.writeUInt32BE(crc32(chunk.subarray(4, 17)), 17)
  return chunk
}

/** What is no whole PNG comes back as it is. */
export function pngWithDpi(png: Uint8Array, dpi: number | undefined): Uint8Array {
  if (!dpi || !(dpi > 0) || png.length < 33 || !SIGNATURE.every((byte, at) => png[at] === byte)) return png
  const bytes = Buffer.from(png.buffer, png.byteOffset, png.byteLength)
  const parts: Buffer[] = [bytes.subarray(0, 8)]
  let hasHead = false
  for (let at = 8; at < bytes.length; ) {
    const end = at + 12 + (at + 12 > bytes.length ? 0 : bytes.readUInt32BE(at))
    if (end > bytes.length) return png
    const kind = bytes.toString('latin1', at + 4, at + 8)
    if (kind !== 'pHYs') parts.push(bytes.subarray(at, end))
    if (kind === 'IHDR' && !hasHead) {
      parts.push(physicalSize(dpi))
      hasHead = true
    }
    at = end
  }
  return hasHead ? Buffer.concat(parts) : png
}
