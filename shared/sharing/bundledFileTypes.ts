// Which files a bundle may bring along, and under which names: never a page or a program that would run when it is opened.

const word = 'application/vnd.openxmlformats-officedocument'
const open = 'application/vnd.oasis.opendocument'
/** The first type is the extension's own. */
const BUNDLE_FILE_TYPES: Readonly<Record<string, readonly [string, ...string[]]>> = {
  '.png': ['image/png'],
  '.jpg': ['image/jpeg', 'image/jpg'],
  '.jpeg': ['image/jpeg', 'image/jpg'],
  '.gif': ['image/gif'],
  '.webp': ['image/webp'],
  '.svg': ['image/svg+xml'],
  '.bmp': ['image/bmp', 'image/x-ms-bmp'],
  '.heic': ['image/heic', 'image/heif'],
  '.avif': ['image/avif'],
  '.pdf': ['application/pdf'],
  '.mp4': ['video/mp4'],
  '.mov': ['video/quicktime'],
  '.webm': ['video/webm', 'audio/webm'],
  '.m4v': ['video/x-m4v', 'video/mp4'],
  '.mp3': ['audio/mpeg', 'audio/mp3'],
  '.wav': ['audio/wav', 'audio/x-wav', 'audio/wave'],
  '.m4a': ['audio/mp4', 'audio/x-m4a'],
  '.ogg': ['audio/ogg', 'video/ogg'],
  '.opus': ['audio/opus', 'audio/ogg'],
  '.flac': ['audio/flac', 'audio/x-flac'],
  '.txt': ['text/plain'],
  '.md': ['text/markdown', 'text/plain'],
  '.json': ['application/json'],
  '.csv': ['text/csv', 'text/plain'],
  '.ics': ['text/calendar'],
  '.rtf': ['application/rtf', 'text/rtf'],
  '.zip': ['application/zip', 'application/x-zip-compressed'],
  '.docx': [`${word}.wordprocessingml.document`],
  '.xlsx': [`${word}.spreadsheetml.sheet`],
  '.pptx': [`${word}.presentationml.presentation`],
  '.odt': [`${open}.text`],
  '.ods': [`${open}.spreadsheet`],
  '.odp': [`${open}.presentation`],
}
const FALLBACK_FILE_EXT = '.bin'
export const FALLBACK_FILE_TYPE = 'application/octet-stream'

const entries = Object.entries(BUNDLE_FILE_TYPES)
const EXT_FOR_TYPE = new Map<string, string>()
for (const [ext, [own]] of entries) if (!EXT_FOR_TYPE.has(own)) EXT_FOR_TYPE.set(own, ext)
for (const [ext, types] of entries) for (const type of types) if (!EXT_FOR_TYPE.has(type)) EXT_FOR_TYPE.set(type, ext)

export function safeBundledFileType(givenExt: unknown, givenType: unknown): { ext: string; mimeType: string } {
  const ext = typeof givenExt === 'string' ? givenExt.trim().toLowerCase() : ''
  const type = typeof givenType === 'string' ? (givenType.split(';')[0] ?? '').trim().toLowerCase() : ''
  const known = Object.hasOwn(BUNDLE_FILE_TYPES, ext) ? BUNDLE_FILE_TYPES[ext] : undefined
  if (known) return { ext, mimeType: known.includes(type) ? type : known[0] }
  const extOfType = EXT_FOR_TYPE.get(type)
  if (extOfType) return { ext: extOfType, mimeType: type }
  if (!ext) return { ext: '', mimeType: type ? FALLBACK_FILE_TYPE : '' }
  return { ext: FALLBACK_FILE_EXT, mimeType: FALLBACK_FILE_TYPE }
}

const SAFE_FILE_ID = /^[\w-]{1,200}$/
export const isSafeFileId = (id: unknown): id is string => typeof id === 'string' && SAFE_FILE_ID.test(id)
/** Null for an id that could name another place. */
export function safeFileRow(row: Readonly<Record<string, unknown>>): Record<string, unknown> | null {
  if (!isSafeFileId(row.id)) return null
  const { ext, mimeType } = safeBundledFileType(row.ext, row.mime_type)
  return { ...row, ext, mime_type: mimeType }
}
