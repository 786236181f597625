// The icon and the type of an entry of the Files tree.
import type { DocType } from '../../../shared/records/document.ts'
import type { FileEntry } from '../../../shared/records/file.ts'

const BY_MIME: readonly [start: string, icon: string][] = [
  ['image/', 'image'],
  ['video/', 'movie'],
  ['audio/', 'music_note'],
  ['application/pdf', 'picture_as_pdf'],
]
const BY_EXTENSION: Readonly<Record<string, string>> = {
  ...Object.fromEntries(['doc', 'docx', 'rtf', 'odt'].map((ext) => [ext, 'description'])),
  ...Object.fromEntries(['xls', 'xlsx', 'csv', 'ods'].map((ext) => [ext, 'table_chart'])),
  ...Object.fromEntries(['ppt', 'pptx', 'key'].map((ext) => [ext, 'slideshow'])),
}
const plainExtension = (ext: string) => ext.replace(/^\./, '').toLowerCase()

export function fileKindIcon(entry: FileEntry): string {
  if (entry.kind === 'folder') return 'folder'
  if (entry.kind === 'doc') return { sheet: 'table_chart', slides: 'slideshow' }[entry.docType as string] ?? 'description'
  const { mimeType, ext } = entry
  return BY_MIME.find(([start]) => mimeType?.startsWith(start))?.[1] ?? BY_EXTENSION[plainExtension(ext)] ?? 'draft'
}

const DOCUMENTS: Readonly<Record<DocType, string>> = {
  doc: 'Document',
  sheet: 'Sheet',
  slides: 'Slides',
  map: 'Diagram',
  design: 'Design',
  draw: 'Artwork',
  widget: 'Widget',
}
export function fileTypeLabel(entry: FileEntry): string {
  if (entry.kind === 'folder') return 'Folder'
  if (entry.kind === 'doc') return DOCUMENTS[entry.docType]
  return plainExtension(entry.ext).toUpperCase() || 'File'
}
