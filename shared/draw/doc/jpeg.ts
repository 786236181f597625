// The headers of a JPEG file: its size as it is shown, and its resolution.
import type { PictureSize } from './pictureSize.ts'

interface Exif {
  orientation?: number
  ppi?: number
}
const MOST_ENTRIES = 512
const textAt = (bytes: Uint8Array, at: number, length: number): string => String.fromCharCode(...bytes.subarray(at, at + length))

export function readExif(bytes: Uint8Array, start: number, end: number): Exif {
  if (textAt(bytes, start, 6) !== 'Exif\0\0') return {}
  const view = new DataView(bytes.buffer, bytes.byteOffset, Math.min(end, bytes.length))
  const header = start + 6
  if (header + 8 > view.byteLength) return {}
  const little = textAt(bytes, header, 2) === 'II'
  const list = header + view.getUint32(header + 4, little)
  if (list + 2 > view.byteLength) return {}
  const count = Math.min(MOST_ENTRIES, view.getUint16(list, little))
  const exif: Exif = {}
  let unit = 2
  let resolution: number | undefined
  for (let index = 0; index < count; index++) {
    const entry = list + 2 + index * 12
    if (entry + 12 > view.byteLength) break
    const tag = view.getUint16(entry, little)
    if (tag === 274) exif.orientation = view.getUint16(entry + 8, little)
    if (tag === 296) unit = view.getUint16(entry + 8, little)
    if (tag !== 282) continue
    const at = header + view.getUint32(entry + 8, little)
    if (at + 8 > view.byteLength) continue
    const below = view.getUint32(at + 4, little)
    if (below > 0) resolution = view.getUint32(at, little) / below
  }
  if (resolution !== undefined && unit === 2) exif.ppi = resolution
  if (resolution !== undefined && unit === 3) exif.ppi = resolution * 2.54
  return exif
}

const isFrame = (marker: number): boolean => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)

export function jpegDimensions(bytes: Uint8Array): PictureSize | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  let exif: Exif = {}
  let density: number | undefined
  let w = 0
  let h = 0
  for (let at = 2; at + 4 <= bytes.length; ) {
    const marker = view.getUint8(at + 1)
    if (bytes[at] !== 0xff || marker === 0xff) {
      at++
      continue
    }
    if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) {
      at += 2
      continue
    }
    if (marker === 0xd9 || marker === 0xda) break
    const length = view.getUint16(at + 2)
    const data = at + 4
    if (marker === 0xe0 && textAt(bytes, data, 5) === 'JFIF\0' && data + 12 <= bytes.length) {
      const value = view.getUint16(data + 8)
      if (value && bytes[data + 7] === 1) density = value
      if (value && bytes[data + 7] === 2) density = value * 2.54
    }
    if (marker === 0xe1) exif = { ...exif, ...readExif(bytes, data, Math.min(at + 2 + length, bytes.length)) }
    if (isFrame(marker) && data + 5 <= bytes.length) {
      h = view.getUint16(data + 1)
      w = view.getUint16(data + 3)
    }
    // A segment may claim to be shorter than its own length field.
    at += 2 + Math.max(2, length)
  }
  if (!w || !h) return undefined
  const { orientation = 0 } = exif
  const isTurned = orientation >= 5 && orientation <= 8
  const ppi = density ?? exif.ppi
  return {
    ...(isTurned ? { w: h, h: w } : { w, h }),
    ...(ppi && ppi > 0 && { ppi }),
    ...(orientation >= 1 && orientation <= 8 && { orientation }),
  }
}
