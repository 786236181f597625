// What kind of picture a file is, and how large, from its first bytes alone: nothing is decoded.
import { jpegDimensions } from './jpeg.ts'
import type { PictureSize } from './pictureSize.ts'

export type PictureType = 'png' | 'jpeg' | 'gif' | 'webp' | 'bmp' | 'avif' | 'pdf' | 'svgz' | 'svg'

const textAt = (bytes: Uint8Array, at: number, length: number): string => String.fromCharCode(...bytes.subarray(at, at + length))
const startsWith = (bytes: Uint8Array, ...start: number[]): boolean => start.every((byte, at) => bytes[at] === byte)
const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array): DataView => new DataView(buffer, byteOffset, byteLength)

/** An SVG may begin with long comments. */
const READ_AS_TEXT = 65_536
const SVG_START =
  /^[\s\uFEFF\u00EF\u00BB\u00BF]*(?:<\?xml[^>]*>\s*)?(?:(?:<!--[\s\S]*?-->|<!DOCTYPE[^>[]*(?:\[[\s\S]*?\])?[^>]*>)\s*)*<svg[\s>]/i
const XML_START = /^[\s\uFEFF\u00EF\u00BB\u00BF]*<\?xml/i

export function sniffImageType(bytes: Uint8Array, name = ''): PictureType | undefined {
  const { length } = bytes
  if (length >= 8 && startsWith(bytes, 0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)) return 'png'
  if (length >= 3 && startsWith(bytes, 0xff, 0xd8, 0xff)) return 'jpeg'
  if (/^GIF8[79]a$/.test(textAt(bytes, 0, 6))) return 'gif'
  if (length >= 12 && textAt(bytes, 0, 4) === 'RIFF' && textAt(bytes, 8, 4) === 'WEBP') return 'webp'
  if (length >= 26 && textAt(bytes, 0, 2) === 'BM') return 'bmp'
  if (length >= 12 && textAt(bytes, 4, 4) === 'ftyp' && /^avi[fs]$/.test(textAt(bytes, 8, 4))) return 'avif'
  if (textAt(bytes, 0, 1024).includes('%PDF-')) return 'pdf'
  if (length >= 2 && startsWith(bytes, 0x1f, 0x8b)) return /\.svgz$/i.test(name) ? 'svgz' : undefined
  const start = new TextDecoder().decode(bytes.subarray(0, READ_AS_TEXT))
  return SVG_START.test(start) || (XML_START.test(start) && /<svg[\s>]/i.test(start)) ? 'svg' : undefined
}

function pngSize(bytes: Uint8Array): PictureSize | undefined {
  if (bytes.length < 24) return undefined
  const view = viewOf(bytes)
  const size: PictureSize = { w: view.getUint32(16), h: view.getUint32(20) }
  for (let at = 8; at + 21 <= bytes.length; at += 12 + view.getUint32(at)) {
    const kind = textAt(bytes, at + 4, 4)
    if (kind === 'IDAT') break
    if (kind === 'pHYs' && bytes[at + 16] === 1) size.ppi = view.getUint32(at + 8) * 0.0254
  }
  return size
}

/** Plain, lossless and extended files each keep their size elsewhere. */
function webpSize(bytes: Uint8Array): PictureSize | undefined {
  if (bytes.length < 30) return undefined
  const view = viewOf(bytes)
  const kind = textAt(bytes, 12, 4)
  if (kind === 'VP8 ') return { w: view.getUint16(26, true) & 0x3fff, h: view.getUint16(28, true) & 0x3fff }
  if (kind === 'VP8L') {
    const bits = view.getUint32(21, true)
    return { w: (bits & 0x3fff) + 1, h: ((bits >>> 14) & 0x3fff) + 1 }
  }
  if (kind !== 'VP8X') return undefined
  const three = (at: number) => view.getUint16(at, true) + ((bytes[at + 2] ?? 0) << 16) + 1
  return { w: three(24), h: three(27) }
}

function bmpSize(bytes: Uint8Array): PictureSize | undefined {
  const view = viewOf(bytes)
  if (view.getUint32(14, true) === 12) return { w: view.getUint16(18, true), h: view.getUint16(20, true) }
  // A height below zero tells that the rows stand from top to bottom.
  const size: PictureSize = { w: Math.abs(view.getInt32(18, true)), h: Math.abs(view.getInt32(22, true)) }
  if (bytes.length >= 42) size.ppi = view.getInt32(38, true) * 0.0254
  return size
}

interface Box {
  kind: string
  from: number
  to: number
}
function boxesIn(view: DataView, from: number, to: number): Box[] {
  const boxes: Box[] = []
  for (let at = from; at + 8 <= to; ) {
    const length = view.getUint32(at)
    const kind = String.fromCharCode(...[4, 5, 6, 7].map((step) => view.getUint8(at + step)))
    const end = length === 0 ? to : at + length
    if (end > to || end < at + 8) break
    boxes.push({ kind, from: at + 8, to: end })
    at = end
  }
  return boxes
}
/** A file may hold several pictures, such as a preview: the size that belongs to its main one counts. */
function avifSize(bytes: Uint8Array): PictureSize | undefined {
  const view = viewOf(bytes)
  const meta = boxesIn(view, 0, bytes.length).find(({ kind }) => kind === 'meta')
  if (!meta) return undefined
  const inside = boxesIn(view, meta.from + 4, meta.to)
  const find = (boxes: Box[], kind: string) => boxes.find((box) => box.kind === kind)
  const main = find(inside, 'pitm')
  const properties = find(inside, 'iprp')
  const parts = properties ? boxesIn(view, properties.from, properties.to) : []
  const held = find(parts, 'ipco')
  if (!held) return undefined
  const all = boxesIn(view, held.from, held.to)
  const mainId = main && (view.getUint8(main.from) ? view.getUint32(main.from + 4) : view.getUint16(main.from + 4))
  const links = find(parts, 'ipma')
  const own = links && mainId !== undefined ? propertiesOf(view, links, mainId) : []
  const mine = own.map((index) => all[index - 1]).filter((box) => box !== undefined)
  const size = find(mine, 'ispe') ?? find(all, 'ispe')
  if (!size) return undefined
  const [w, h] = [view.getUint32(size.from + 4), view.getUint32(size.from + 8)]
  const turn = find(mine, 'irot')
  return turn && view.getUint8(turn.from) % 2 ? { w: h, h: w } : { w, h }
}
function propertiesOf(view: DataView, { from, to }: Box, wanted: number): number[] {
  const hasLongIds = view.getUint8(from) > 0
  const hasLongIndices = (view.getUint8(from + 3) & 1) === 1
  let at = from + 8
  for (let left = view.getUint32(from + 4); left > 0 && at < to; left--) {
    const id = hasLongIds ? view.getUint32(at) : view.getUint16(at)
    at += hasLongIds ? 4 : 2
    const count = view.getUint8(at)
    at++
    const step = hasLongIndices ? 2 : 1
    const indices = Array.from({ length: count }, (_, k) =>
      hasLongIndices ? view.getUint16(at + k * 2) & 0x7fff : view.getUint8(at + k) & 0x7f,
    )
    if (id === wanted) return indices
    at += count * step
  }
  return []
}

function readSize(bytes: Uint8Array, type: PictureType): PictureSize | undefined {
  switch (type) {
    case 'png':
      return pngSize(bytes)
    case 'jpeg':
      return jpegDimensions(bytes)
    case 'gif':
      return bytes.length < 10 ? undefined : { w: viewOf(bytes).getUint16(6, true), h: viewOf(bytes).getUint16(8, true) }
    case 'webp':
      return webpSize(bytes)
    case 'bmp':
      return bmpSize(bytes)
    case 'avif':
      return avifSize(bytes)
    default:
      return undefined
  }
}

export function imageDimensions(bytes: Uint8Array, type: PictureType): PictureSize | undefined {
  let size: PictureSize | undefined
  try {
    size = readSize(bytes, type)
  } catch {
    // A header that points past the end of the file.
    return undefined
  }
  if (!size || !(size.w > 0) || !(size.h > 0)) return undefined
  const { ppi, ...rest } = size
  if (ppi === undefined || !(ppi >= 1 && ppi <= 10_000)) return rest
  return { ...rest, ppi: Math.abs(ppi - Math.round(ppi)) <= 0.05 ? Math.round(ppi) : ppi }
}
