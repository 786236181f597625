// How the types of documents are called and pictured on cards.
import type { Tone } from '../../lib/kit/tones.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'

interface DocumentLook {
  icon: string
  tone: Tone
  label: string
}
const LOOKS: Readonly<Record<string, DocumentLook>> = {
  doc: { icon: 'description', tone: 'purple', label: 'Document' },
  sheet: { icon: 'table_chart', tone: 'cyan', label: 'Spreadsheet' },
  slides: { icon: 'slideshow', tone: 'pink', label: 'Slides' },
  map: { icon: 'account_tree', tone: 'violet', label: 'Diagram' },
  design: { icon: 'palette', tone: 'fuchsia', label: 'Design' },
  draw: { icon: 'brush', tone: 'rose', label: 'Artwork' },
  widget: { icon: 'widgets', tone: 'emerald', label: 'Work widget' },
}
const FILE: DocumentLook = { icon: 'draft', tone: 'stone', label: 'File' }

/** A work widget looks as it does on its desk. */
export function documentLook(type: string | null | undefined, widgetKind?: string | null): DocumentLook {
  const kind = widgetKind ? findWidgetKind(widgetKind) : null
  if (kind) return { icon: kind.icon, tone: kind.tone, label: kind.label }
  return LOOKS[type ?? ''] ?? FILE
}
