// A saved piece as the document that its editor opens, and the edited document as a piece again.

import { normalizeDesignBody } from '../design/body.ts'
import { contentOf, readContent } from '../design/copies.ts'
import { normalizeBody } from '../diagrams/body.ts'
import { cellsOfSheet } from '../interchange/cells/fromSheet.ts'
import type { DocNode } from '../interchange/forms.ts'
import { plainTextOfNodes } from '../interchange/nodes.ts'
import { isObject } from '../records/common.ts'
import type { DocType } from '../records/document.ts'
import type { SnippetBody, SnippetKind } from '../records/snippet.ts'
import { columnLetters, formatRange } from '../sheets/address.ts'
import { createSheet, normalizeSheetBody, type Sheet } from '../sheets/body.ts'
import { sanitizeCellFormat, sanitizeValidationRule } from '../sheets/sanitise.ts'
import { boundsOf, moveElement } from '../slides/arrange.ts'
import { isSlideElement, migrateSlidesBody } from '../slides/deck.ts'
import { SLIDE_H, SLIDE_W } from '../slides/types.ts'
import { diagramAtCorner, elementsAtCorner } from './corner.ts'
import { drawDocFromSnippetBody, drawSnippetBodyFromDoc } from './drawing.ts'

type BodyOf<K extends SnippetKind> = Extract<SnippetBody, { kind: K }>
export interface Edited {
  body: SnippetBody
  /** What the piece cannot keep of the edit. */
  lost?: readonly string[]
}
interface Session<K extends SnippetKind> {
  docType: DocType
  open(body: BodyOf<K>, title: string): unknown
  /** `before`: as it was at the last change. */
  close(document: unknown, before: BodyOf<K>): Edited
}

function sheetOf(
  { rows, origin = { r: 0, c: 0 }, formats = {}, merges = [], validations = [], colWidths = {} }: BodyOf<'sheet'>,
  title: string,
): Sheet {
  // The block lies where its formulas expect it.
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 1)
  const columns = Math.max(6, origin.c + width)
  const sheet = createSheet(
    title
      .replace(/[[\]*?/\\:]/g, ' ')
      .trim()
      .slice(0, 31) || 'Snippet',
    columns,
    Math.max(14, origin.r + rows.length),
  )
  const placed = (key: string) => {
    const [r = 0, c = 0] = key.split(',').map(Number)
    return `${r + origin.r},${c + origin.c}`
  }
  const moved = (rect: { r1: number; c1: number; r2: number; c2: number }) => ({
    r1: rect.r1 + origin.r,
    c1: rect.c1 + origin.c,
    r2: rect.r2 + origin.r,
    c2: rect.c2 + origin.c,
  })
  return {
    ...sheet,
    columns: Array.from({ length: columns }, (_, at) => columnLetters(at)),
    rows: sheet.rows.map((row, r) => row.map((text, c) => rows[r - origin.r]?.[c - origin.c] ?? text)),
    formats: Object.fromEntries(
      Object.entries(formats).flatMap(([key, format]) => {
        const clean = sanitizeCellFormat(format)
        return clean ? [[placed(key), clean]] : []
      }),
    ),
    ...(merges.length && { merges: merges.map(moved) }),
    ...(validations.length && {
      validations: validations.flatMap(({ rule, strict, ...rect }, at) => {
        const clean = sanitizeValidationRule(rule)
        return clean
          ? [{ id: `dv-${at}`, range: formatRange(moved(rect)), rule: clean, ...(strict === true && { strict: true as const }) }]
          : []
      }),
    }),
    colWidths: Object.fromEntries(Object.entries(colWidths).map(([c, size]) => [Number(c) + origin.c, size])),
  }
}

function cellsFrom(document: unknown, { origin = { r: 0, c: 0 } }: BodyOf<'sheet'>): BodyOf<'sheet'> {
  const [sheet] = normalizeSheetBody(document).sheets
  const r2 = sheet?.rows.findLastIndex((row) => row.some((text) => text !== '')) ?? -1
  if (!sheet || r2 < 0) return { kind: 'sheet', rows: [] }
  const c2 = sheet.rows.reduce(
    (last, row) =>
      Math.max(
        last,
        row.findLastIndex((text) => text !== ''),
      ),
    0,
  )
  // Rows written above or left of the block belong to it now.
  const r1 = Math.min(
    origin.r,
    Math.max(
      0,
      sheet.rows.findIndex((row) => row.some((text) => text !== '')),
    ),
    r2,
  )
  const c1 = Math.min(
    origin.c,
    c2,
    ...sheet.rows.slice(r1, r2 + 1).flatMap(
      (row) =>
        Math.max(
          0,
          row.findIndex((text) => text !== ''),
        ) || (row[0] ? [0] : []),
    ),
  )
  const body = cellsOfSheet(sheet, { r1, c1, r2, c2 }) ?? { kind: 'sheet' as const, rows: [] }
  const widths = Object.entries(sheet.colWidths ?? {}).flatMap(([c, size]) =>
    Number(c) >= c1 && Number(c) <= c2 && size > 0 ? [[Number(c) - c1, size]] : [],
  )
  return { ...body, ...(widths.length && { colWidths: Object.fromEntries(widths) as Record<string, number> }) }
}

const MARGIN = 48
const pageSide = (end: number, usual: number, least: number) => (end > 0 ? Math.max(least, Math.round(end + MARGIN)) : usual)

const SESSIONS: { readonly [K in Exclude<SnippetKind, 'widget'>]: Session<K> } = {
  doc: {
    docType: 'doc',
    open: ({ content }) => ({ type: 'doc', content: structuredClone(content) }),
    close(document) {
      const tree = isObject(document) && isObject(document.doc) ? document.doc : document
      const content = isObject(tree) && Array.isArray(tree.content) ? (tree.content as DocNode[]) : []
      return { body: { kind: 'doc', content, text: plainTextOfNodes(content) } }
    },
  },
  sheet: {
    docType: 'sheet',
    open: (body, title) => ({ version: 2, sheets: [sheetOf(body, title)], activeSheet: 0 }),
    close: (document, before) => ({ body: cellsFrom(document, before) }),
  },
  slide: {
    docType: 'slides',
    open({ elements }) {
      const own = structuredClone(elements.filter(isSlideElement))
      const bounds = boundsOf(own) ?? { x: 0, y: 0, w: 0, h: 0 }
      const by = (side: number, size: number, at: number) => Math.max(0, Math.round((side - size) / 2)) - at
      const placed = own.map((element) => moveElement(element, by(SLIDE_W, bounds.w, bounds.x), by(SLIDE_H, bounds.h, bounds.y)))
      const slide = {
        id: 'snippet-session-slide',
        notes: '',
        layout: 'blank',
        schemaVersion: 2,
        elements: placed,
        background: { type: 'solid', color: '#ffffff' },
      }
      return migrateSlidesBody({ schemaVersion: 2, slides: [slide], size: { w: SLIDE_W, h: SLIDE_H } })
    },
    close: (document) => ({ body: { kind: 'slide', elements: elementsAtCorner(migrateSlidesBody(document).slides[0]?.elements ?? []) } }),
  },
  design: {
    docType: 'design',
    open(body) {
      const content = readContent(structuredClone(body))
      const ends = content.elements.map(({ x, y, w, h }) => ({ x: x + w || 0, y: y + h || 0 }))
      const width = pageSide(Math.max(0, ...ends.map(({ x }) => x)), 800, 320)
      const height = pageSide(Math.max(0, ...ends.map(({ y }) => y)), 600, 240)
      return normalizeDesignBody({ width, height, ...content })
    },
    close(document) {
      const design = normalizeDesignBody(document)
      const elements = design.pages[design.activePage]?.elements ?? design.elements
      const content = contentOf(design, elements)
      const locked = (design.swatches ?? []).filter((swatch) => swatch.locked && !content.swatches?.some(({ id }) => id === swatch.id))
      const swatches = [...(content.swatches ?? []), ...locked]
      return { body: { kind: 'design', ...content, ...(swatches.length && { swatches }) } }
    },
  },
  diagram: {
    docType: 'map',
    open: ({ nodes, edges }) => normalizeBody({ nodes, edges }),
    close(document) {
      const { nodes, edges } = normalizeBody(document)
      return { body: { kind: 'diagram', ...diagramAtCorner({ nodes, edges }) } }
    },
  },
  draw: {
    docType: 'draw',
    open: drawDocFromSnippetBody,
    close: drawSnippetBodyFromDoc,
  },
}

export const sessionOf = (kind: SnippetKind): Session<SnippetKind> | null =>
  kind === 'widget' ? null : (SESSIONS[kind] as unknown as Session<SnippetKind>)
