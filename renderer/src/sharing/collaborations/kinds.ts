// What is shared live, as lists and heads call it.
interface Kind {
  icon: string
  label: string
  tone: string
}
const KINDS: Readonly<Record<string, Kind>> = {
  canvas: { icon: 'space_dashboard', label: 'Desk', tone: 'blue' },
  room: { icon: 'meeting_room', label: 'Room', tone: 'teal' },
  folder: { icon: 'folder_shared', label: 'Folder', tone: 'amber' },
  sheet: { icon: 'table_chart', label: 'Spreadsheet', tone: 'cyan' },
  slides: { icon: 'slideshow', label: 'Slides', tone: 'pink' },
  map: { icon: 'account_tree', label: 'Diagram', tone: 'violet' },
  design: { icon: 'palette', label: 'Design', tone: 'fuchsia' },
  draw: { icon: 'brush', label: 'Artwork', tone: 'rose' },
}
const DOCUMENT: Kind = { icon: 'description', label: 'Document', tone: 'purple' }

export const collaborationKind = (docType: string): Kind => (Object.hasOwn(KINDS, docType) && KINDS[docType]) || DOCUMENT
export const untitled = (docType: string): string => `Untitled ${collaborationKind(docType).label.toLowerCase()}`

const MINUTE = 60_000
export function sharedAge(at: number, now = Date.now()): string {
  const minutes = Math.round((now - at) / MINUTE)
  if (now - at < MINUTE) return 'just now'
  if (minutes < 60) return `${minutes} min ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}
