// What a cited source opens.
import type { CitedSource } from '../../../../shared/assistant/types.ts'
import { DOC_TYPES } from '../../../../shared/records/document.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

export type SourceTarget =
  | { kind: 'url'; url: string }
  | { kind: 'email'; uid: number }
  | { kind: 'knowledge' | 'desk' | 'table' | 'widget' | 'file' | 'chat' | 'meeting' | 'appointment' | 'document'; id: string }

const PLACES = {
  knowledge: 'knowledge',
  task: 'desk',
  table: 'table',
  file: 'file',
  chat: 'chat',
  meeting: 'meeting',
  // Also the name of a work widget, which is never cited.
  calendar: 'appointment',
  note: 'widget',
} as const
const isPlace = (type: string): type is keyof typeof PLACES => Object.hasOwn(PLACES, type)

export function sourceTarget({ docType, docId }: Pick<CitedSource, 'docType' | 'docId'>): SourceTarget | null {
  const type = docType.trim().toLowerCase()
  const id = docId.trim()
  if (!id) return null
  if (type === 'web') return /^https?:\/\//i.test(id) ? { kind: 'url', url: id } : null
  if (type === 'email') {
    const uid = Number(/^mail:(\d+)$/.exec(id)?.[1])
    return Number.isSafeInteger(uid) ? { kind: 'email', uid } : null
  }
  if (isPlace(type)) return { kind: PLACES[type], id }
  if ((DOC_TYPES as readonly string[]).includes(type)) return { kind: 'document', id }
  return findWidgetKind(type) ? { kind: 'widget', id } : null
}

const LOOKS: Readonly<Record<string, [icon: string, place: string]>> = {
  web: ['public', 'Web'],
  knowledge: ['menu_book', 'OmbrixBrain'],
  task: ['desk', 'Desk'],
  table: ['table_chart', 'Table'],
  file: ['draft', 'File'],
  chat: ['forum', 'Conversation'],
  meeting: ['video_call', 'Meeting'],
  calendar: ['calendar_month', 'Appointment'],
  email: ['mail', 'Email'],
  doc: ['description', 'Document'],
  sheet: ['table_chart', 'Spreadsheet'],
  slides: ['slideshow', 'Slides'],
  map: ['account_tree', 'Diagram'],
}
export function sourceLook(docType: string): { icon: string; place: string } {
  const type = docType.trim().toLowerCase()
  const known = Object.hasOwn(LOOKS, type) ? LOOKS[type] : undefined
  const kind = known ? null : findWidgetKind(type)
  return known ? { icon: known[0], place: known[1] } : { icon: kind?.icon ?? 'description', place: kind?.label ?? 'Document' }
}
