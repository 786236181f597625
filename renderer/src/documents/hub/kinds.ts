// The kinds of documents that can be begun from the hub, in its order.
import type { DocType } from '../../../../shared/records/document.ts'

export interface DocumentKind {
  type: DocType
  label: string
  icon: string
  blurb: string
  /** In a sentence: "Describe the deck you want." */
  noun: string
  tone: string
}

export const DOCUMENT_KINDS: readonly DocumentKind[] = [
  { type: 'doc', label: 'Document', icon: 'description', blurb: 'Writeups, briefs, proposals', noun: 'document', tone: 'purple' },
  { type: 'sheet', label: 'Spreadsheet', icon: 'table_chart', blurb: 'Plans, budgets, trackers', noun: 'spreadsheet', tone: 'cyan' },
  { type: 'slides', label: 'Slides', icon: 'slideshow', blurb: 'Decks and presentations', noun: 'deck', tone: 'pink' },
  { type: 'map', label: 'Map', icon: 'account_tree', blurb: 'Flowcharts and workflow maps', noun: 'map', tone: 'violet' },
]
const OTHERS: Partial<Record<DocType, { icon: string; tone: string }>> = {
  design: { icon: 'palette', tone: 'fuchsia' },
  draw: { icon: 'brush', tone: 'rose' },
  widget: { icon: 'widgets', tone: 'sky' },
}

export const faceOf = (type: DocType): { icon: string; tone: string } =>
  DOCUMENT_KINDS.find((kind) => kind.type === type) ?? OTHERS[type] ?? { icon: 'description', tone: 'stone' }

/** "Edited 2 min ago" */
export function editedAgo(time: number, now = Date.now()): string {
  const minutes = Math.round((now - time) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes} min ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}
