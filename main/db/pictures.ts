// Makes large pictures smaller on their way into the workspace.
import { platform } from '../platform/contract.ts'

export const MAX_EDGE = 2560
export const MIN_BYTES_TO_BOTHER = 256 * 1024
export const JPEG_QUALITY = 82
const UNSCALED_IS_FINE = 1024 * 1024

export interface Downsampled {
  bytes: Uint8Array
  changed: boolean
  width: number | null
  height: number | null
}

const PICTURES: ReadonlySet<string> = new Set(['.png', '.jpg', '.jpeg', '.webp', '.bmp', '.heic', '.heif'])
const dotted = (ext: string) => (ext && !ext.startsWith('.') ? `.${ext}` : ext).toLowerCase()

export function isDownsampleable(mimeType: string, ext: string): boolean {
  const type = mimeType.toLowerCase()
  const extension = dotted(ext)
  if (type === 'image/gif' || type.startsWith('image/svg') || extension === '.gif' || extension === '.svg') return false
  return type.startsWith('image/') || PICTURES.has(extension)
}

const textAt = (bytes: Uint8Array, from: number, length: number) => String.fromCharCode(...bytes.subarray(from, from + length))

/** Pictures that move, or let through what is behind them, lose that in a JPEG. */
function needsItsFormat(bytes: Uint8Array): boolean {
  const isWebp = textAt(bytes, 0, 4) === 'RIFF' && textAt(bytes, 8, 4) === 'WEBP'
  if (isWebp) {
    // Extended WebP tells of animation and transparency in its flags, the lossless form in its header.
    if (textAt(bytes, 12, 4) === 'VP8X') return ((bytes[20] ?? 0) & 0x12) !== 0
    return textAt(bytes, 12, 4) === 'VP8L' && ((bytes[24] ?? 0) & 0x10) !== 0
  }
  const isPng = textAt(bytes, 1, 3) === 'PNG'
  return isPng && textAt(bytes, 0, Math.min(bytes.length, 4096)).includes('acTL')
}

export async function downsampleImage(bytes: Uint8Array, mimeType: string, ext: string): Promise<Downsampled> {
  const same: Downsampled = { bytes, changed: false, width: null, height: null }
  if (!isDownsampleable(mimeType, ext) || bytes.byteLength < MIN_BYTES_TO_BOTHER || needsItsFormat(bytes)) return same
  try {
    const { pictures } = platform()
    const size = await pictures.measure(bytes)
    if (!size?.width || !size.height) return same
    const scale = Math.min(MAX_EDGE / size.width, MAX_EDGE / size.height, 1)
    if (scale === 1 && bytes.byteLength < UNSCALED_IS_FINE) return { ...same, ...size }
    const format = mimeType.toLowerCase() === 'image/png' || dotted(ext) === '.png' ? 'png' : 'jpeg'
    const scaled = { width: Math.max(1, Math.round(size.width * scale)), height: Math.max(1, Math.round(size.height * scale)) }
    const smaller = await pictures.convert(bytes, { format, quality: JPEG_QUALITY, ...(scale < 1 ? { size: scaled } : {}) })
    if (!smaller || smaller.byteLength >= bytes.byteLength) return { ...same, ...size }
    return { bytes: smaller, changed: true, ...scaled }
  } catch (error) {
    // The picture is worth more than the space it takes.
    console.warn('[files] a picture could not be made smaller:', error)
    return same
  }
}
