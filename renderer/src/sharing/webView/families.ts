// How each kind of widget appears on a public page.

export type Family =
  | 'text'
  | 'doc'
  | 'table'
  | 'slides'
  | 'image'
  | 'media'
  | 'pdf'
  | 'link'
  | 'section'
  | 'timer'
  | 'diagram'
  | 'color'
  | 'field'
  | 'task-link'
  | 'file'
  | 'figures'
  | 'art'
  /** As the desktop draws it. */
  | 'capture'

const FAMILIES: Readonly<Record<string, Family>> = {
  sticky: 'text',
  note: 'text',
  markdown: 'text',
  card: 'text',
  'custom-block': 'text',
  page: 'doc',
  doc: 'doc',
  'living-doc': 'doc',
  table: 'table',
  sheet: 'table',
  slides: 'slides',
  image: 'image',
  video: 'media',
  audio: 'media',
  'voice-recorder': 'media',
  pdf: 'pdf',
  file: 'file',
  webview: 'link',
  gdoc: 'link',
  gsheet: 'link',
  gslide: 'link',
  section: 'section',
  timer: 'timer',
  mindmap: 'diagram',
  map: 'diagram',
  diagram: 'diagram',
  color: 'color',
  field: 'field',
  'task-link': 'task-link',
  'task-list': 'text',
  chart: 'figures',
  'stat-card': 'figures',
  metrics: 'figures',
  design: 'art',
  draw: 'art',
  gallery: 'capture',
  'image-gen': 'capture',
  shape: 'capture',
  scratchpad: 'capture',
}
export const familyOf = (kind: string): Family | null => (Object.hasOwn(FAMILIES, kind) ? (FAMILIES[kind] ?? null) : null)

export const ASSET_FAMILIES: ReadonlySet<Family | null> = new Set<Family | null>(['image', 'media', 'pdf', 'file'])
