// Which widgets and documents can be files of their own, and the extension and type id under which each leaves the workspace.
import type { DocType } from './records/document.ts'

export interface WidgetFileType {
  typeId: string
  /** With its leading dot. */
  ext: string
  label: string
  icon: string
}

type Row = readonly [kind: string, typeId: string, ext: string, label: string, icon: string]

const tableOf = (family: string, rows: readonly Row[]): ReadonlyMap<string, WidgetFileType> =>
  new Map(rows.map(([kind, id, ext, label, icon]) => [kind, { typeId: `ombrix.${family}.${id}`, ext: `.ombrix-${ext}`, label, icon }]))

/** Kinds that can exist in Files on their own. */
export const WIDGET_FILE_TYPES = tableOf('widget', [
  ['table', 'table', 'table', 'Table', 'table_chart'],
  ['task-list', 'task-list', 'tasks', 'Task list', 'task_alt'],
  ['mindmap', 'mindmap', 'mindmap', 'Mind map', 'account_tree'],
  ['sticky', 'sticky', 'sticky', 'Sticky', 'sticky_note_2'],
  ['note', 'note', 'note', 'Note', 'description'],
  ['markdown', 'markdown', 'markdown', 'Markdown note', 'subject'],
  ['page', 'page', 'page', 'Page', 'description'],
  ['card', 'card', 'card', 'Card', 'view_agenda'],
  ['chart', 'chart', 'chart', 'Chart', 'bar_chart'],
  ['stat-card', 'stat-card', 'stat', 'Stat card', 'monitoring'],
  ['metrics', 'metrics', 'metrics', 'Metrics', 'insights'],
  ['field', 'field', 'field', 'Field', 'edit_note'],
  ['timer', 'timer', 'timer', 'Timer', 'timer'],
  ['calculator', 'calculator', 'calc', 'Calculator', 'calculate'],
  ['color', 'color', 'color', 'Colour swatch', 'palette'],
  ['voice-recorder', 'voice-note', 'voice', 'Voice note', 'mic'],
  ['diagram', 'diagram', 'diagram', 'Diagram', 'schema'],
  ['scratchpad', 'scratchpad', 'sketch', 'Sketch', 'draw'],
  ['shape', 'shape', 'shape', 'Shape', 'category'],
  ['custom-block', 'custom-block', 'block', 'Form block', 'dashboard_customize'],
  ['custom', 'custom', 'custom', 'Custom work widget', 'auto_awesome_mosaic'],
  ['image-gen', 'image-gen', 'image', 'AI image', 'auto_awesome'],
  ['gallery', 'gallery', 'gallery', 'Gallery', 'photo_library'],
  ['location-map', 'location', 'place', 'Place', 'location_on'],
  ['streamdeck', 'tapboard', 'tapboard', 'TapBoard', 'apps'],
])

/** Embeds and tools: they can be files too, but are not made as one. */
export const EMBED_TOOL_FILE_TYPES = tableOf('widget', [
  ['contacts', 'contacts', 'contacts', 'Contacts', 'group'],
  ['inbox', 'inbox', 'inbox', 'Inbox', 'inbox'],
  ['calendar', 'calendar', 'calendar', 'Calendar', 'calendar_month'],
  ['attention', 'focus', 'focus', 'Focus', 'notifications'],
  ['local-app-launcher', 'app-launcher', 'app-launcher', 'App launcher', 'desktop_mac'],
  ['file', 'file-link', 'file-link', 'File or link', 'upload_file'],
  ['drive', 'drive', 'drive', 'Drive folder', 'folder_open'],
  ['task-link', 'desk-link', 'desk-link', 'Desk link', 'link'],
  ['webview', 'browser', 'browser', 'Browser', 'public'],
  ['pdf', 'pdf', 'pdf', 'PDF', 'picture_as_pdf'],
  ['gdoc', 'gdoc', 'gdoc', 'Google Doc', 'article'],
  ['gsheet', 'gsheet', 'gsheet', 'Google Sheet', 'table_chart'],
  ['gslide', 'gslides', 'gslides', 'Google Slides', 'slideshow'],
  ['mail-thread', 'mail-thread', 'mail-thread', 'Email thread', 'mail'],
  ['chat-thread', 'chat-thread', 'chat-thread', 'Chat', 'forum'],
  ['email', 'email', 'email', 'Email', 'mail'],
  ['image', 'picture', 'picture', 'Image', 'image'],
  ['video', 'video', 'video', 'Video', 'movie'],
  ['portal', 'portal', 'portal', 'Portal', 'picture_in_picture'],
  ['living-doc', 'living-doc', 'living-doc', 'Living Doc', 'auto_awesome'],
])

export const ALL_FILE_TYPES: ReadonlyMap<string, WidgetFileType> = new Map([...WIDGET_FILE_TYPES, ...EMBED_TOOL_FILE_TYPES])

export const DOCUMENT_FILE_TYPES = tableOf('document', [
  ['doc', 'doc', 'doc', 'Document', 'description'],
  ['sheet', 'sheet', 'sheet', 'Spreadsheet', 'table_chart'],
  ['slides', 'slides', 'slides', 'Slides', 'slideshow'],
  ['map', 'map', 'map', 'Diagram', 'account_tree'],
  ['design', 'design', 'design', 'Design', 'palette'],
  ['draw', 'draw', 'draw', 'Artwork', 'draw'],
])

export const isWidgetFileKind = (kind: string): boolean => ALL_FILE_TYPES.has(kind)
export const isStandaloneWidgetKind = (kind: string): boolean => WIDGET_FILE_TYPES.has(kind)
export const widgetFileTypeOf = (kind: string): WidgetFileType | null => ALL_FILE_TYPES.get(kind) ?? null
export const widgetFileTypeLabel = (kind: string): string => widgetFileTypeOf(kind)?.label ?? 'Work widget'

function find(types: ReadonlyMap<string, WidgetFileType>, extOrTypeId: string): string | null {
  const wanted = extOrTypeId.trim().toLowerCase()
  const ext = wanted.startsWith('.') ? wanted : `.${wanted}`
  for (const [kind, type] of types) if (type.typeId === wanted || type.ext === ext) return kind
  return null
}

export const kindForWidgetFileType = (extOrTypeId: string): string | null => find(ALL_FILE_TYPES, extOrTypeId)
export const docTypeForDocumentFileType = (extOrTypeId: string): DocType | null => find(DOCUMENT_FILE_TYPES, extOrTypeId) as DocType | null

const ending = (name: string) => /\.ombrix-[a-z-]+$/i.exec(name.trim())?.[0] ?? null
const endsIn = (types: ReadonlyMap<string, WidgetFileType>, name: string) => {
  const ext = ending(name)
  return ext !== null && find(types, ext) !== null
}

export const isWidgetFileName = (name: string): boolean => endsIn(ALL_FILE_TYPES, name)
export const isDocumentFileName = (name: string): boolean => endsIn(DOCUMENT_FILE_TYPES, name)
export const hasWidgetFileExtension = (name: string): boolean => isWidgetFileName(name) || isDocumentFileName(name)
