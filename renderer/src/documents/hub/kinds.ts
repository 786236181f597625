// The kinds of documents that can be begun from the hub, in its order.
import type { DocType } from '../../../../shared/records/document.ts'

export interface DocumentKind {
  type: DocType
  label: string
  icon: string
  blurb: string
  /** In a sentence: "Describe the deck you want." */
  noun: string
  /** In its own application, where a map is a diagram. */
  thing: string
  /** What one might ask of the assistant there. */
  example: string
  tone: string
}

export const DOCUMENT_KINDS: readonly DocumentKind[] = [
  {
    type: 'doc',
    label: 'Document',
    icon: 'description',
    blurb: 'Writeups, briefs, proposals',
    noun: 'document',
    thing: 'document',
    example: 'a letter to our neighbours about the building work, short and friendly.',
    tone: 'purple',
  },
  {
    type: 'sheet',
    label: 'Spreadsheet',
    icon: 'table_chart',
    blurb: 'Plans, budgets, trackers',
    noun: 'spreadsheet',
    thing: 'spreadsheet',
    example: 'a budget for a summer party, with what is planned, spent and left.',
    tone: 'cyan',
  },
  {
    type: 'slides',
    label: 'Slides',
    icon: 'slideshow',
    blurb: 'Decks and presentations',
    noun: 'deck',
    thing: 'deck',
    example: 'five slides that introduce our new prices to customers.',
    tone: 'pink',
  },
  {
    type: 'map',
    label: 'Map',
    icon: 'account_tree',
    blurb: 'Flowcharts and workflow maps',
    noun: 'map',
    thing: 'diagram',
    example: 'how an order goes from the first call to the invoice.',
    tone: 'violet',
  },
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
