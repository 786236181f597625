// Small questions that many widget bodies ask.

/** The text field or editable text around a place. */
export const fieldAround = (target: Element) =>
  target.closest<HTMLElement>('input, textarea, select, [contenteditable=""], [contenteditable="true"], [contenteditable="plaintext-only"]')

/** Inside a text field or editable text, where a right-click keeps the platform's own menu. */
export const isEditableTarget = (target: EventTarget | null): boolean => target instanceof Element && fieldAround(target) !== null

export type PreviewKind = 'image' | 'pdf' | 'video' | 'audio' | 'generic'

const byExtension: Record<string, PreviewKind> = Object.fromEntries(
  (
    [
      ['image', 'png jpg jpeg gif webp svg bmp'],
      ['pdf', 'pdf'],
      ['video', 'mp4 mov webm m4v'],
      ['audio', 'mp3 wav m4a ogg flac'],
    ] as const
  ).flatMap(([kind, list]) => list.split(' ').map((extension) => [extension, kind])),
)

export function previewKindOf(mimeType: string | null | undefined, extension: string | null | undefined): PreviewKind {
  const mime = (mimeType ?? '').toLowerCase()
  const known = byExtension[(extension ?? '').replace(/^\./, '').toLowerCase()]
  if (mime.startsWith('image/') || known === 'image') return 'image'
  if (known === 'pdf') return mime === 'application/pdf' ? 'pdf' : 'generic'
  if (mime.startsWith('video/') || known === 'video') return 'video'
  return mime.startsWith('audio/') || known === 'audio' ? 'audio' : 'generic'
}

const OFFICE = ['doc', 'sheet', 'slides', 'map', 'design', 'draw'] as const
export type OfficeKind = (typeof OFFICE)[number]
export const docTypeOfKind = (kind: string): OfficeKind | null => OFFICE.find((type) => type === kind) ?? null
