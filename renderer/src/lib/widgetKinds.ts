// The catalogue of widget kinds: how each is called and shown, and which pickers and keys offer it.
import { isPlaceholderWidgetFileTitle } from '../../../shared/widgetFiles.ts'
import { startSizeFor, type WIDGET_KINDS } from '../../../shared/widgetSizes.ts'
import type { Tone } from './kit/tones.ts'

export { clampToKindMin, measureTableWidgetWidth, minSizeFor, tableWidgetStartWidth } from '../../../shared/widgetSizes.ts'

export const WIDGET_CATEGORIES = ['Notes', 'Web', 'Files', 'Tools', 'Comms', 'Layout'] as const
export type WidgetCategory = (typeof WIDGET_CATEGORIES)[number]

export interface WidgetKindEntry {
  kind: string
  label: string
  icon: string
  tone: Tone
  category: WidgetCategory
  hint: string
  defaultWidth: number
  defaultHeight: number
  defaultContent: string
  hideFromPicker: boolean
}

type Row = readonly [
  label: string,
  icon: string,
  tone: Tone,
  category: WidgetCategory,
  hint: string,
  more?: { content?: string; hidden?: true },
]
const hidden = { hidden: true } as const

const ROWS: Record<(typeof WIDGET_KINDS)[number], Row> = {
  sticky: ['Sticky', 'sticky_note_2', 'amber', 'Notes', 'A quick thought on coloured paper'],
  note: ['Note', 'description', 'amber', 'Notes', 'Plain text, written at once'],
  page: ['Page', 'article', 'orange', 'Notes', 'Formatted text with headings, lists and pictures'],
  markdown: ['Markdown note', 'markdown', 'stone', 'Notes', 'Text with Markdown, shown formatted'],
  'task-list': ['Tasks', 'checklist', 'emerald', 'Notes', 'What there is to do on this desk'],
  card: ['Card', 'view_agenda', 'orange', 'Notes', 'A title, an emoji and a few words'],
  'living-doc': ['Living Doc', 'auto_awesome', 'violet', 'Notes', 'A text that keeps itself up to date'],
  scratchpad: ['Sketch', 'gesture', 'rose', 'Notes', 'Draw freely with pen or pointer'],
  webview: ['Browser', 'public', 'sky', 'Web', 'Any web page, live on the desk'],
  portal: ['Portal', 'picture_in_picture', 'indigo', 'Web', 'A live look at another desk'],
  'location-map': ['Place', 'location_on', 'red', 'Web', 'A place on the map'],
  doc: ['Document', 'description', 'violet', 'Files', 'A full document with pages'],
  sheet: ['Spreadsheet', 'table_chart', 'teal', 'Files', 'Cells and formulas'],
  slides: ['Slides', 'slideshow', 'rose', 'Files', 'A presentation'],
  map: ['Diagram', 'account_tree', 'indigo', 'Files', 'Boxes and lines that stay tidy'],
  design: ['Design', 'palette', 'purple', 'Files', 'Posters, cards and pictures for sharing'],
  draw: ['Artwork', 'brush', 'red', 'Files', 'A drawing with layers and brushes'],
  file: ['File', 'upload_file', 'stone', 'Files', 'A picture, video or any other file'],
  drive: ['Files', 'folder_open', 'sky', 'Files', 'A folder on the desk'],
  gallery: ['Gallery', 'photo_library', 'pink', 'Files', 'Several pictures side by side'],
  table: ['Table', 'table_chart', 'cyan', 'Tools', 'Rows with typed columns, also as board or calendar'],
  field: ['Field', 'edit_note', 'cyan', 'Tools', 'One value: a date, a number, a choice'],
  chart: ['Chart', 'bar_chart', 'indigo', 'Tools', 'The figures of a table as a picture'],
  'stat-card': ['Stat card', 'monitoring', 'teal', 'Tools', 'One figure, large'],
  metrics: ['Metrics', 'insights', 'teal', 'Tools', 'Several figures at a glance'],
  timer: ['Timer', 'timer', 'teal', 'Tools', 'Counts down and rings at the end'],
  calculator: ['Calculator', 'calculate', 'stone', 'Tools', 'Works out sums and keeps them'],
  color: ['Colour swatch', 'palette', 'pink', 'Tools', 'Pick a colour and copy its code'],
  mindmap: ['Mind map', 'hub', 'indigo', 'Tools', 'Ideas that branch out'],
  diagram: ['Box diagram', 'schema', 'indigo', 'Tools', 'A quick sketch of boxes and arrows'],
  shape: ['Shape', 'category', 'purple', 'Tools', 'A box, circle or arrow with words'],
  attention: ['Focus', 'notifications', 'amber', 'Tools', 'What needs you on this desk'],
  agent: ['Agent', 'smart_toy', 'violet', 'Tools', 'A helper that works on this desk'],
  'custom-block': ['Form block', 'dashboard_customize', 'cyan', 'Tools', 'A small form of your own'],
  custom: ['Custom work widget', 'auto_awesome_mosaic', 'violet', 'Tools', 'Describe a tool, and it is made'],
  streamdeck: ['TapBoard', 'apps', 'stone', 'Tools', 'Buttons that do things'],
  'image-gen': ['AI image', 'auto_awesome', 'fuchsia', 'Tools', 'A picture from a description'],
  webhook: ['Webhook', 'webhook', 'stone', 'Tools', 'Sends a message to another service'],
  'inbound-hook': ['Inbound hook', 'input', 'stone', 'Tools', 'Receives messages from another service'],
  'local-app-launcher': ['App launcher', 'desktop_windows', 'stone', 'Tools', 'Opens a program of this computer'],
  inbox: ['Inbox', 'inbox', 'rose', 'Comms', 'The mail that concerns this desk'],
  'chat-thread': ['Chat', 'forum', 'sky', 'Comms', 'A conversation on the desk'],
  calendar: ['Calendar', 'calendar_month', 'indigo', 'Comms', 'Dates, meetings and planned time'],
  contacts: ['Contacts', 'group', 'sky', 'Comms', 'The people of this desk'],
  'voice-recorder': ['Voice note', 'mic', 'red', 'Comms', 'Speak, and read it later'],
  section: ['Section', 'crop_free', 'stone', 'Layout', 'Keeps widgets together under one name'],
  'task-link': ['Desk link', 'link', 'stone', 'Layout', 'Leads to another desk'],
  'mail-thread': ['Email thread', 'mail', 'rose', 'Comms', 'One conversation by mail', hidden],
  'meeting-record': ['Meeting record', 'video_call', 'emerald', 'Comms', 'What was said and agreed', hidden],
  email: ['Email', 'mail', 'rose', 'Comms', 'A mailbox on the web', hidden],
  pdf: ['PDF', 'picture_as_pdf', 'red', 'Files', 'A PDF file', hidden],
  gdoc: ['Google Doc', 'article', 'sky', 'Web', 'An online document', hidden],
  gsheet: ['Google Sheet', 'table_chart', 'emerald', 'Web', 'An online spreadsheet', hidden],
  gslide: ['Google Slides', 'slideshow', 'amber', 'Web', 'An online presentation', hidden],
  image: ['Image', 'image', 'pink', 'Files', 'A picture', hidden],
  video: ['Video', 'movie', 'rose', 'Files', 'A video', hidden],
  minimap: ['Minimap', 'map', 'stone', 'Layout', 'The whole desk, small', hidden],
}

export const WIDGET_KIND_LIST: readonly WidgetKindEntry[] = Object.entries(ROWS).map(([kind, row]) => {
  const [label, icon, tone, category, hint, more] = row
  const { width, height } = startSizeFor(kind) ?? { width: 260, height: 200 }
  return {
    kind,
    label,
    icon,
    tone,
    category,
    hint,
    defaultWidth: width,
    defaultHeight: height,
    defaultContent: more?.content ?? '',
    hideFromPicker: more?.hidden ?? false,
  }
})
const byKind = new Map(WIDGET_KIND_LIST.map((entry) => [entry.kind, entry]))

export const findWidgetKind = (kind: string): WidgetKindEntry | null => byKind.get(kind) ?? null

export function groupWidgetKindsByCategory(): Map<WidgetCategory, WidgetKindEntry[]> {
  const shown = WIDGET_KIND_LIST.filter((entry) => !entry.hideFromPicker)
  return new Map(WIDGET_CATEGORIES.map((category) => [category, shown.filter((entry) => entry.category === category)]))
}

const ADVANCED = new Set(
  (
    'note markdown card living-doc stat-card custom-block calculator color scratchpad streamdeck agent webhook inbound-hook shape ' +
    'task-link portal local-app-launcher diagram mindmap'
  ).split(' '),
)
/** Offered under "Advanced" in the desk's menu, to keep its first list short. */
export const isAdvancedWidgetKind = (kind: string) => ADVANCED.has(kind)

const CENTRED = new Set(['sticky', 'note', 'field', 'timer', 'color', 'calculator', 'task-link'])
/** Whether the widget fills a pane or keeps its size in the middle of it. */
export const paneFitOfKind = (kind: string): 'center' | 'fill' => (CENTRED.has(kind) ? 'center' : 'fill')

/** The letters that add a widget on the desk until the user chooses others. */
export const WidgetKindCode: Readonly<Record<string, string>> = {
  sticky: 'S',
  note: 'N',
  page: 'P',
  markdown: 'M',
  table: 'T',
  webview: 'B',
  field: 'F',
  calculator: 'C',
  timer: 'I',
  color: 'O',
  section: 'R',
  shape: 'G',
  card: 'D',
}

/** The drag data of a kind dragged from a picker onto a desk: its bare id. */
export const WIDGET_KIND_DRAG_TYPE = 'application/x-zv-widget-kind'

/** Empty also for the name Files gives an unnamed one, "Timer · Mar 5, 3:07 PM": when it was made is noise on a desk. */
export const givenTitle = (title: string): string => (isPlaceholderWidgetFileTitle(title) ? '' : title.trim())

/** The title a widget is called by in lists, menus and messages. */
export const widgetName = (widget: { title: string; kind: string }) =>
  givenTitle(widget.title) || (findWidgetKind(widget.kind)?.label ?? widget.kind)

/** The hint on a widget that shows the same content elsewhere too; null for one of its own. */
export function syncedCopyHint(
  widget: { id: string; taskId: string; syncGroupId: string | null },
  placements: readonly { deskId: string }[],
): { title: string; others: number | null } | null {
  const { id, syncGroupId, taskId } = widget
  if (!syncGroupId || id.startsWith('wf:')) return null
  if (!syncGroupId.startsWith('wf:'))
    return {
      title:
        'Synced copy — content, title and colour mirror across all linked copies (even in other tasks). Right-click → ‘Unlink from synced copies’ to make this one independent.',
      others: null,
    }
  const others = new Set(placements.map((place) => place.deskId).filter((desk) => desk !== taskId)).size
  if (!others) return null
  return { title: `Also on ${others} other ${others === 1 ? 'desk' : 'desks'} — a change here shows there too.`, others }
}
