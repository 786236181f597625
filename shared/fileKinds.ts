// What a file is to the eye: a picture, a PDF, a video, a sound or anything else.

export type FileKind = 'image' | 'pdf' | 'video' | 'audio' | 'generic'

const EXTENSIONS: readonly (readonly [FileKind, readonly string[]])[] = [
  ['image', ['png', 'jpg', 'jpeg', 'gif', 'webp', 'svg', 'bmp']],
  ['pdf', ['pdf']],
  ['video', ['mp4', 'mov', 'webm', 'm4v']],
  ['audio', ['mp3', 'wav', 'm4a', 'ogg', 'flac']],
]

/** The first kind that the type or the extension names. */
export function fileKindOf(mimeType: string | null | undefined, extension: string | null | undefined): FileKind {
  const mime = mimeType ?? ''
  const ext = (extension ?? '').replace(/^\./, '').toLowerCase()
  const found = EXTENSIONS.find(
    ([kind, extensions]) => (kind === 'pdf' ? mime === 'application/pdf' : mime.startsWith(`${kind}/`)) || extensions.includes(ext),
  )
  return found?.[0] ?? 'generic'
}

/** For previews that run a file's content: a PDF only when type and extension agree. */
export function strictFileKindOf(mimeType: string | null | undefined, extension: string | null | undefined): FileKind {
  const kind = fileKindOf(mimeType, extension)
  const agrees = mimeType?.toLowerCase() === 'application/pdf' && extension?.replace(/^\./, '').toLowerCase() === 'pdf'
  return kind === 'pdf' && !agrees ? 'generic' : kind
}
