// A widget that lives in Files: the reference its instances carry, its stored body, and the titles it is given.
import { isObject } from './records/common.ts'
import type { Widget } from './records/widget.ts'
import { TITLE_SOURCES, type TitleSource, type WidgetFile, type WidgetFileBody } from './records/widgetFile.ts'
import { WIDGET_FILE_TYPES, widgetFileTypeLabel } from './widgetFileTypes.ts'
import type { WidgetSize } from './widgetSizes.ts'

const PREFIX = 'wf:'

/** The sync group of the file's instances, used wherever a widget id is expected for a widget that is only a file. */
export const toWidgetFileRef = (id: string): string => PREFIX + id
/** The file that a widget gets as it comes to a desk: the same on every device. */
export const ownFileOf = (widgetId: string): string => `file-of-${widgetId}`
export const isWidgetFileRef = (text: string | null | undefined): text is string => !!text && text.startsWith(PREFIX)
/** The file's id from such a reference, also from the `syncGroupId` of an instance; else null. */
export const fromWidgetFileRef = (text: string | null | undefined): string | null =>
  isWidgetFileRef(text) ? text.slice(PREFIX.length) || null : null

const isTitleSource = (value: unknown): value is TitleSource => (TITLE_SOURCES as readonly unknown[]).includes(value)

export function readWidgetFileBody(raw: unknown): WidgetFileBody | null {
  const body = typeof raw === 'string' ? parsed(raw) : raw
  if (!isObject(body) || typeof body.kind !== 'string' || !body.kind) return null
  const { kind, content, color, titleSource } = body
  return {
    v: 1,
    kind,
    content: typeof content === 'string' ? content : content == null ? '' : JSON.stringify(content),
    color: typeof color === 'string' ? color : null,
    titleSource: isTitleSource(titleSource) ? titleSource : 'user',
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']
const PLACEHOLDER = /^(.+) · [A-Z][a-z]{2} \d{1,2}, \d{1,2}:\d{2} ?(?:AM|PM)$/
const PLACEHOLDER_LABELS = new Set(['work widget', ...Array.from(WIDGET_FILE_TYPES.values(), (type) => type.label.toLowerCase())])

/** "Sticky · Mar 5, 3:07 PM", in the user's own time. */
export function placeholderWidgetFileTitle(kind: string, at: Date): string {
  const hour = at.getHours()
  const minute = String(at.getMinutes()).padStart(2, '0')
  const time = `${hour % 12 || 12}:${minute} ${hour < 12 ? 'AM' : 'PM'}`
  return `${widgetFileTypeLabel(kind)} · ${MONTHS[at.getMonth()]} ${at.getDate()}, ${time}`
}

export function isPlaceholderWidgetFileTitle(title: string): boolean {
  return PLACEHOLDER_LABELS.has(PLACEHOLDER.exec(title.trim())?.[1]?.toLowerCase() ?? '')
}

/** The record that shows a file's body outside any desk. */
export function widgetFromWidgetFile(file: WidgetFile, size: WidgetSize = { width: 800, height: 600 }): Widget {
  const ref = toWidgetFileRef(file.id)
  return {
    id: ref,
    syncGroupId: ref,
    taskId: '',
    kind: file.kind,
    title: file.title,
    content: file.content,
    color: file.color,
    createdAt: file.createdAt,
    updatedAt: file.updatedAt,
    x: 0,
    y: 0,
    width: size.width,
    height: size.height,
    zIndex: 1,
    status: null,
    pinned: false,
    pinnedScreenX: null,
    pinnedScreenY: null,
    pinnedZone: null,
    parentSectionId: null,
    layout: file.layout ?? null,
    sourceAppId: null,
    mode: null,
    livingQuery: null,
    livingGeneratedAt: null,
    livingPaused: false,
    archived: false,
  }
}
