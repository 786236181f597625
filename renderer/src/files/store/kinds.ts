// What an entry is to the eye: its icon, the word for its type, the order of a folder and the filter over it.

import { sizeLabel } from '../../../../shared/fileSize.ts'
import type { DocType } from '../../../../shared/records/document.ts'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { DOCUMENT_FILE_TYPES, widgetFileTypeLabel, widgetFileTypeOf } from '../../../../shared/widgetFileTypes.ts'
import { findAppOfDocument } from '../../lib/catalogue/navSections.ts'
import { formatFullDay, formatMoment } from '../../lib/dates.ts'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

/**
 * Works out what a list shows of an entry and how entries are ordered and filtered. Icon and type
 * word branch on the entry's kind first, then on the document or widget type, and end in a
 * fallback, so an unknown type still gets an answer. Sorting by type and the filter's widget
 * options use the same words, which keeps order and labels in step. The lists passed in are left
 * as they were.
 */
const BY_MIME: readonly [start: string, icon: string][] = [
  ['image/', 'image'],
  ['video/', 'movie'],
  ['audio/', 'music_note'],
  ['application/pdf', 'picture_as_pdf'],
]
/**
 * Each row unfolds into one pair per extension: 'md txt' gives md and txt, both with 'article'.
 * Keys are lower case and have no dot, so a lookup has to bring them in that form.
 */
const BY_EXTENSION: ReadonlyMap<string, string> = new Map(
  (
    [
      ['description', 'doc docx rtf odt'],
      ['table_chart', 'xls xlsx csv ods'],
      ['slideshow', 'ppt pptx key'],
      ['article', 'md txt'],
      ['code', 'html json js ts css'],
      ['folder_zip', 'zip gz tar 7z rar'],
    ] as const
  ).flatMap(([icon, extensions]) => extensions.split(' ').map((ext) => [ext, icon] as const)),
)

/** As in the sidebar and in the tabs. */
export const documentIcon = (docType: DocType): string =>
  solidIcon(findAppOfDocument(docType)?.icon ?? DOCUMENT_FILE_TYPES.get(docType)?.icon ?? 'description')

export function fileEntryIcon(entry: FileEntry): string {
  if (entry.kind === 'folder') return 'folder'
  if (entry.kind === 'doc') {
    return entry.docType === 'widget' ? (widgetFileTypeOf(entry.widgetKind ?? '')?.icon ?? 'widgets') : documentIcon(entry.docType)
  }
  const { mimeType, ext } = entry
  // The MIME type goes first and the extension only fills in. A .csv of type text/csv matches no
  // start in BY_MIME, so its extension finds 'table_chart'. Without a MIME type nothing matches
  // there either.
  return BY_MIME.find(([start]) => mimeType?.startsWith(start))?.[1] ?? BY_EXTENSION.get(ext.replace(/^\./, '')) ?? 'draft'
}

const kindLabel = (kind: string) => findWidgetKind(kind)?.label ?? widgetFileTypeLabel(kind)

export function fileTypeLabel(entry: FileEntry): string {
  if (entry.kind === 'folder') return 'Folder'
  // '.pdf' becomes 'PDF'. An entry without an extension leaves an empty string, which `||` turns
  // into 'File' and `??` would let through.
  if (entry.kind === 'file') return entry.ext.replace(/^\./, '').toUpperCase() || 'File'
  if (entry.docType === 'widget') return kindLabel(entry.widgetKind ?? '')
  return DOCUMENT_FILE_TYPES.get(entry.docType)?.label ?? 'Document'
}

export const isWidgetEntry = (entry: FileEntry): boolean => entry.kind === 'doc' && entry.docType === 'widget'

// ── size and time ────────────────────────────────────────────────────────────
export { sizeLabel }

/**
 * The calendar year decides, not the age: on 1 January yesterday's entry already gets the full
 * day.
 */
export const dateLabel = (time: number, now = Date.now()): string =>
  new Date(time).getFullYear() === new Date(now).getFullYear() ? formatMoment(time, now) : formatFullDay(time)

/** What the panel says of an entry in one glance. */
export function secondaryLine(entry: FileEntry): string {
  if (entry.kind === 'folder') return entry.childCount === 1 ? '1 item' : `${entry.childCount} items`
  return entry.kind === 'file' ? sizeLabel(entry.sizeBytes) : fileTypeLabel(entry)
}

// ── order ────────────────────────────────────────────────────────────────────
export const SORT_KEYS = ['name', 'size', 'type', 'created', 'modified'] as const
export type SortKey = (typeof SORT_KEYS)[number]
export type SortDir = 'asc' | 'desc'

/**
 * Counts digits as numbers, so 'Plan 2' comes before 'Plan 10', and takes 'plan' and 'Plan' as
 * equal.
 */
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })
const byExactName = new Intl.Collator(undefined, { numeric: true })
/**
 * Folders and documents count as 0, so by size they tie among themselves and fall back to their
 * names.
 */
const sizeOf = (entry: FileEntry) => (entry.kind === 'file' ? entry.sizeBytes : 0)

const COMPARE: Record<SortKey, (a: FileEntry, b: FileEntry) => number> = {
  name: (a, b) => byName.compare(a.name, b.name),
  size: (a, b) => sizeOf(a) - sizeOf(b),
  type: (a, b) => byName.compare(fileTypeLabel(a), fileTypeLabel(b)),
  created: (a, b) => a.createdAt - b.createdAt,
  modified: (a, b) => a.updatedAt - b.updatedAt,
}

/** Folders first, in both directions. */
export function sortFileEntries(entries: readonly FileEntry[], key: SortKey, dir: SortDir): FileEntry[] {
  const turn = dir === 'desc' ? -1 : 1
  const compare = COMPARE[key]
  // The folder term stands outside `turn`, which is why the direction can't move folders: folder
  // against file is 0 - 1 = -1 either way. Equal entries go on to the exact name, inside `turn`,
  // so that order reverses too. `toSorted` copies, which a list held in a store needs.
  return entries.toSorted(
    (a, b) => Number(b.kind === 'folder') - Number(a.kind === 'folder') || turn * (compare(a, b) || byExactName.compare(a.name, b.name)),
  )
}

// ── filter ───────────────────────────────────────────────────────────────────
export type TypeFilter = 'all' | 'folders' | 'documents' | 'files' | 'widgets' | `widget:${string}`

export function passesTypeFilter(entry: FileEntry, filter: TypeFilter): boolean {
  if (filter === 'all') return true
  if (filter === 'folders') return entry.kind === 'folder'
  if (filter === 'files') return entry.kind === 'file'
  if (filter === 'documents') return entry.kind === 'doc' && entry.docType !== 'widget'
  // isWidgetEntry returns a plain boolean and narrows nothing, hence the second look at the kind
  // before widgetKind is read.
  return isWidgetEntry(entry) && (filter === 'widgets' || (entry.kind === 'doc' && filter === `widget:${entry.widgetKind}`))
}

export function fileTypeFilterOptions(entries: readonly FileEntry[]): { value: TypeFilter; label: string }[] {
  // Whatever isn't a widget with a kind turns into an empty array and vanishes in flatMap; the set
  // then drops repeats. Two widgets of one kind give one option.
  const kinds = new Set(entries.flatMap((entry) => (entry.kind === 'doc' && entry.docType === 'widget' && entry.widgetKind) || []))
  return [
    { value: 'all', label: 'All types' },
    { value: 'folders', label: 'Folders' },
    { value: 'documents', label: 'Documents' },
    { value: 'files', label: 'Imported files' },
    { value: 'widgets', label: 'All work widgets' },
    ...[...kinds]
      .map((kind) => ({ value: `widget:${kind}` as const, label: kindLabel(kind) }))
      .sort((a, b) => byName.compare(a.label, b.label)),
  ]
}
