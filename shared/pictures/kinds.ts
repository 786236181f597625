// What a picture is by its first bytes, whatever its name or sender says, and which extension goes with it.

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/jpg': '.jpg',
  'image/pjpeg': '.jpg',
  'image/gif': '.gif',
  'image/webp': '.webp',
  'image/svg+xml': '.svg',
  'image/bmp': '.bmp',
  'image/x-icon': '.ico',
  'image/vnd.microsoft.icon': '.ico',
  'image/tiff': '.tiff',
  'image/avif': '.avif',
  'image/heic': '.heic',
  'image/heif': '.heif',
}
export const isPictureExtension = (ext: string): boolean => /^\.(png|jpe?g|gif|webp|svg|bmp|ico|tiff?|avif|hei[cf])$/i.test(ext)

/** "image/png; charset=x" is "image/png". */
export const plainMimeType = (type: string): string => (type.split(';')[0] ?? '').trim().toLowerCase()

export function pictureExtension(mimeType: string): string {
  const type = plainMimeType(mimeType)
  if (Object.hasOwn(EXTENSIONS, type)) return EXTENSIONS[type] ?? '.img'
  const subtype = /^image\/(?:x-)?([a-z0-9]{2,5})$/.exec(type)?.[1]
  return subtype ? `.${subtype}` : '.img'
}

/** One character a byte, past the end nothing. */
const textAt = (bytes: Uint8Array, from: number, length: number): string => String.fromCharCode(...bytes.subarray(from, from + length))

const BRANDS: Readonly<Record<string, string>> = {
  avif: 'image/avif',
  avis: 'image/avif',
  heic: 'image/heic',
  heix: 'image/heic',
  mif1: 'image/heic',
  msf1: 'image/heic',
}
const BYTE_ORDER_MARK = /^\u00ef\u00bb\u00bf/
const BEFORE_THE_ROOT = /^\s+|^<\?xml[^>]*>|^<!--[\s\S]*?-->|^<!doctype[^>]*>/i

function isSvg(bytes: Uint8Array): boolean {
  let text = textAt(bytes, 0, 1024).replace(BYTE_ORDER_MARK, '')
  for (let rest = text.replace(BEFORE_THE_ROOT, ''); rest !== text; rest = text.replace(BEFORE_THE_ROOT, '')) text = rest
  return /^<svg[\s>]/i.test(text)
}

/** The type of the picture, or null when the bytes are none. */
export function sniffPicture(bytes: Uint8Array): string | null {
  const start = textAt(bytes, 0, 8)
  if (start.startsWith('\u0089PNG\r\n') && bytes.length >= 8) return 'image/png'
  if (start.startsWith('\u00ff\u00d8\u00ff')) return 'image/jpeg'
  if (/^GIF8[79]a/.test(start)) return 'image/gif'
  if (start.startsWith('RIFF') && textAt(bytes, 8, 4) === 'WEBP') return 'image/webp'
  if (textAt(bytes, 4, 4) === 'ftyp') return BRANDS[textAt(bytes, 8, 4)] ?? null
  if (start.startsWith('BM') && bytes.length > 14) return 'image/bmp'
  if (start.startsWith('\0\0\u0001\0') && bytes.length >= 6 && (bytes[4] || bytes[5])) return 'image/x-icon'
  if (start.startsWith('II*\0') || start.startsWith('MM\0*')) return 'image/tiff'
  return isSvg(bytes) ? 'image/svg+xml' : null
}

export const looksLikeWebPage = (bytes: Uint8Array): boolean =>
  /^\s*<(?:!doctype html|html|head|body)/i.test(textAt(bytes, 0, 512).replace(BYTE_ORDER_MARK, ''))
