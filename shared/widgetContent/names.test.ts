import { expect, test } from 'vitest'
import { type KnownWidgetKind, WIDGET_KINDS } from '../widgetSizes.ts'
import { type ContentNames, filesInCells, namesInContent, withOtherIds } from './names.ts'

const [TABLE, DOCUMENT, FILE, PICTURE] = ['a', 'b', 'c', 'd'].map((sign) => `0190${sign.repeat(4)}-0000-7000-8000-000000000000`) as [
  string,
  string,
  string,
  string,
]
const WORDS = `Look: ![kiln](zv-file://${PICTURE})`
const bound = { source: { kind: 'table', tableId: TABLE }, agg: 'count' }
const field = (type: string, value: unknown, config = {}) => ({ def: { id: 'f1', type, label: '', config }, value })

/** Of every other kind only the pictures in its text are named. */
const NAMING: Partial<Record<KnownWidgetKind | 'audio', [content: unknown, names: Partial<ContentNames>][]>> = {
  table: [[` ${TABLE}\n`, { tables: [TABLE] }]],
  chart: [[{ tableId: TABLE, series: [] }, { tables: [TABLE] }]],
  'stat-card': [[{ binding: bound, series: [] }, { tables: [TABLE] }]],
  metrics: [[{ cells: [{ label: 'A', binding: bound }, { label: 'B' }] }, { tables: [TABLE] }]],
  doc: [[DOCUMENT, { documents: [DOCUMENT] }]],
  sheet: [[DOCUMENT, { documents: [DOCUMENT] }]],
  slides: [[DOCUMENT, { documents: [DOCUMENT] }]],
  map: [[DOCUMENT, { documents: [DOCUMENT] }]],
  design: [[DOCUMENT, { documents: [DOCUMENT] }]],
  draw: [[DOCUMENT, { documents: [DOCUMENT] }]],
  file: [
    [FILE, { files: [FILE] }],
    ['https://kiln.example/a.pdf', {}],
  ],
  image: [[`zv-file://${FILE}?v=2`, { files: [FILE] }]],
  video: [[{ fileId: FILE }, { files: [FILE] }]],
  pdf: [[FILE, { files: [FILE] }]],
  audio: [[FILE, { files: [FILE] }]],
  gallery: [
    [{ fileIds: [FILE, PICTURE] }, { files: [FILE, PICTURE] }],
    [[FILE], { files: [FILE] }],
  ],
  'image-gen': [[{ prompt: 'A kiln', fileId: FILE }, { files: [FILE] }]],
  'voice-recorder': [[{ fileId: FILE, transcript: '' }, { files: [FILE] }]],
  field: [
    [field('attachment', [FILE]), { files: [FILE] }],
    [field('doc-ref', [DOCUMENT]), { documents: [DOCUMENT] }],
    [field('relation', ['row'], { tableId: TABLE }), { tables: [TABLE] }],
    [field('text-short', FILE), {}],
  ],
}
const asText = (content: unknown) => (typeof content === 'string' ? content : JSON.stringify(content))
const nothing: ContentNames = { tables: [], documents: [], files: [] }

test.each(Object.entries(NAMING).flatMap(([kind, cases]) => cases.map(([content, names]) => ({ kind, content: asText(content), names }))))(
  'what a $kind names in $content, and the same with other ids',
  ({ kind, content, names }) => {
    expect(namesInContent(kind, content)).toEqual({ ...nothing, ...names })
    const others = new Map([TABLE, DOCUMENT, FILE, PICTURE].map((id) => [id, id.replace('0190', 'copy')]))
    const copied = (ids: string[] = []) => ids.map((id) => others.get(id))
    const { tables, documents, files } = names
    expect(namesInContent(kind, withOtherIds(content, others))).toEqual({
      tables: copied(tables),
      documents: copied(documents),
      files: copied(files),
    })
  },
)

test.each(WIDGET_KINDS.filter((kind) => !NAMING[kind]))('a %s names the pictures in its text', (kind) => {
  expect([namesInContent(kind, WORDS), namesInContent(kind, TABLE)]).toEqual([{ ...nothing, files: [PICTURE] }, nothing])
})

test('a row names its attachments and the pictures of its texts, not what deleted columns held', () => {
  const columns = [
    { id: 'a', type: 'attachment' },
    { id: 'b', type: 'text-rich' },
    { id: 'c', type: 'text-short' },
  ] as const
  expect(filesInCells(columns, { a: [FILE], b: WORDS, c: FILE, gone: [DOCUMENT] })).toEqual([FILE, PICTURE])
})
