// The bodies of documents that agents write.
import { normalizeMapBody } from '../../../shared/diagrams/body.ts'
import { blankDrawBody, type DrawSizePreset } from '../../../shared/draw/doc/olderBody.ts'
import type { DocType } from '../../../shared/records/document.ts'
import { normalizeSheetBody } from '../../../shared/sheets/body.ts'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { fieldsOf, filledTexts, listOf, str, textsOf } from './arguments.ts'
import { listArgument, record, string } from './defineTool.ts'
import type { ArgumentSchema, Arguments } from './types.ts'

export const CREATABLE_DOC_TYPES = ['doc', 'sheet', 'slides', 'map', 'design', 'draw'] as const satisfies readonly DocType[]
export type CreatableDocType = (typeof CREATABLE_DOC_TYPES)[number]

export const bodyArguments = {
  slide: record({ title: string(), bullets: listArgument(string()), notes: string() }),
  edge: record({ from: string(), to: string(), label: string() }),
  row: listArgument(string()),
} satisfies Record<string, ArgumentSchema>

const NODE = { left: 120, top: 120, wide: 240, high: 170, inRow: 4, color: '#2563eb' } as const
const DRAWING: DrawSizePreset = { id: 'square', label: 'Square', category: 'screen', w: 1080, h: 1080, transparent: true }

function sheetBody({ columns, rows, tabName }: Arguments) {
  const headings = textsOf(columns)
  if (!headings.length) return { error: 'A sheet needs "columns": an array of column headings.' }
  const cells = listOf(rows).map((row) => (Array.isArray(row) ? textsOf(row) : [str(row)]))
  return {
    body: normalizeSheetBody({ version: 2, sheets: [{ id: 's1', name: str(tabName) || 'Sheet 1', columns: headings, rows: cells }] }),
  }
}

function slidesBody({ slides }: Arguments) {
  const given = listOf(slides)
  if (!given.length) return { error: 'Slides need "slides": an array of { title, bullets?, notes? }.' }
  const read = given.map(fieldsOf).map(({ title, bullets, notes }, at) => {
    return { id: `sl${at + 1}`, title: str(title), bullets: filledTexts(bullets), notes: str(notes) }
  })
  return { body: migrateSlidesBody({ slides: read }) }
}

function mapBody({ nodes, edges }: Arguments) {
  const shapes = filledTexts(nodes).map((label, at) => ({
    id: `n${at + 1}`,
    x: NODE.left + (at % NODE.inRow) * NODE.wide,
    y: NODE.top + Math.floor(at / NODE.inRow) * NODE.high,
    label,
    shape: 'process',
    color: NODE.color,
  }))
  const byLabel = new Map(shapes.map(({ label, id }) => [label, id]))
  const lines = listOf(edges)
    .map(fieldsOf)
    .flatMap(({ from, to, label }, at) => {
      const source = byLabel.get(str(from))
      const target = byLabel.get(str(to))
      return source && target ? [{ id: `e${at + 1}`, source, target, ...(str(label) && { label: str(label) }) }] : []
    })
  return { body: normalizeMapBody({ version: 1, nodes: shapes, edges: lines }) }
}

/** Designs begin as the blank one that people begin with: no body. */
export function docBodyFor(
  docType: string,
  args: Arguments,
  markdownToDoc: WorkspaceDeps['markdownToDoc'],
): { body: unknown } | { error: string } {
  switch (docType) {
    case 'doc':
      return { body: markdownToDoc(typeof args.markdown === 'string' ? args.markdown : '') }
    case 'sheet':
      return sheetBody(args)
    case 'slides':
      return slidesBody(args)
    case 'map':
      return mapBody(args)
    case 'draw':
      return { body: blankDrawBody(DRAWING) }
    default:
      return { body: undefined }
  }
}
