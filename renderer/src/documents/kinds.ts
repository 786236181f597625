// The name, icon and tone of each type of document.
import type { DocType } from '../../../shared/records/document.ts'

interface Kind {
  label: string
  /** Several of them. */
  all: string
  icon: string
  tone: string
}
const KINDS: Partial<Record<DocType, Kind>> = {
  doc: { label: 'Document', all: 'Documents', icon: 'description', tone: 'purple' },
  sheet: { label: 'Spreadsheet', all: 'Spreadsheets', icon: 'table_chart', tone: 'cyan' },
  slides: { label: 'Slides', all: 'Slides', icon: 'slideshow', tone: 'pink' },
  design: { label: 'Design', all: 'Designs', icon: 'palette', tone: 'fuchsia' },
  draw: { label: 'Artwork', all: 'Artworks', icon: 'brush', tone: 'rose' },
}
const DIAGRAM: Kind = { label: 'Diagram', all: 'Diagrams', icon: 'account_tree', tone: 'violet' }

export const kindOfDocument = (docType: DocType) => KINDS[docType] ?? DIAGRAM
