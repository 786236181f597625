// The name, icon and tone of each type of document.
import type { DocType } from '../../../shared/records/document.ts'

const KINDS: Partial<Record<DocType, { label: string; icon: string; tone: string }>> = {
  doc: { label: 'Document', icon: 'description', tone: 'purple' },
  sheet: { label: 'Spreadsheet', icon: 'table_chart', tone: 'cyan' },
  slides: { label: 'Slides', icon: 'slideshow', tone: 'pink' },
  design: { label: 'Design', icon: 'palette', tone: 'fuchsia' },
  draw: { label: 'Artwork', icon: 'brush', tone: 'rose' },
}
const DIAGRAM = { label: 'Diagram', icon: 'account_tree', tone: 'violet' }

export const kindOfDocument = (docType: DocType) => KINDS[docType] ?? DIAGRAM
