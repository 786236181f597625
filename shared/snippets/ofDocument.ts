// A whole document as a piece of content: what is dragged out of Files into an editor, or kept in the library.
import { normalizeDesignBody } from '../design/body.ts'
import { atCorner, contentOf } from '../design/copies.ts'
import { normalizeBody } from '../diagrams/body.ts'
import { diagramPageBody, diagramPageList } from '../diagrams/pages.ts'
import { usedCells } from '../interchange/cells/fromSheet.ts'
import type { DocNode } from '../interchange/forms.ts'
import { plainTextOfNodes } from '../interchange/nodes.ts'
import { isObject, parseJson } from '../records/common.ts'
import type { Document } from '../records/document.ts'
import type { SnippetBody } from '../records/snippet.ts'
import { normalizeSheetBody } from '../sheets/body.ts'
import { migrateSlidesBody } from '../slides/deck.ts'
import { snippetBodyIsEmpty } from '../snippetBodies.ts'
import { readWidgetFileBody } from '../widgetFiles.ts'
import { startSizeFor } from '../widgetSizes.ts'
import { diagramAtCorner, elementsAtCorner } from './corner.ts'
import { drawSnippetBodyFromDoc } from './drawing.ts'

type Found = { body: SnippetBody | null; lossy: string[] }
type Source = Pick<Document, 'docType' | 'body' | 'title'>

const first = (what: string, count: number): string[] => (count > 1 ? [`Only the first ${what} comes in.`] : [])

function nodesOf(body: unknown): DocNode[] {
  const value = typeof body === 'string' ? parseJson(body) : body
  const tree = isObject(value) && isObject(value.doc) ? value.doc : value
  return isObject(tree) && Array.isArray(tree.content) ? (tree.content as DocNode[]) : []
}

function read({ docType, body, title }: Source): Found {
  const value = typeof body === 'string' && docType !== 'doc' ? parseJson(body) : body
  switch (docType) {
    case 'doc': {
      const content = nodesOf(body)
      return { body: { kind: 'doc', content, text: plainTextOfNodes(content) }, lossy: [] }
    }
    case 'sheet': {
      const { sheets } = normalizeSheetBody(value)
      return { body: sheets[0] ? usedCells(sheets[0]) : null, lossy: first('sheet', sheets.length) }
    }
    case 'slides': {
      const { slides } = migrateSlidesBody(value)
      return { body: { kind: 'slide', elements: elementsAtCorner(slides[0]?.elements ?? []) }, lossy: first('slide', slides.length) }
    }
    case 'design': {
      const design = normalizeDesignBody(value)
      const [page] = design.pages
      const elements = page?.elements ?? design.elements
      const content = atCorner(contentOf({ ...design, editingMasterId: null, activePage: 0, elements }, elements))
      return { body: { kind: 'design', ...content }, lossy: first('page', design.pages.length) }
    }
    case 'map': {
      const diagram = normalizeBody(value)
      const { nodes, edges } = diagramPageBody(diagram, 0)
      return { body: { kind: 'diagram', ...diagramAtCorner({ nodes, edges }) }, lossy: first('page', diagramPageList(diagram).length) }
    }
    case 'draw': {
      const { body: drawn, lost } = drawSnippetBodyFromDoc(value)
      return { body: drawn, lossy: lost }
    }
    case 'widget': {
      const file = readWidgetFileBody(value)
      if (!file) return { body: null, lossy: [] }
      const { kind: widgetKind, content, color } = file
      const size = startSizeFor(widgetKind) ?? { width: 360, height: 280 }
      return { body: { kind: 'widget', widgetKind, title: title ?? '', content, ...size, color }, lossy: [] }
    }
    default:
      return { body: null, lossy: [] }
  }
}

/** Never fails: a document that cannot be read gives nothing. */
export function snippetBodyFromDocument(document: Source): Found {
  try {
    const found = read(document)
    return found.body && snippetBodyIsEmpty(found.body) ? { ...found, body: null } : found
  } catch (error) {
    console.warn('[snippets] a document could not be taken as a whole', error)
    return { body: null, lossy: [] }
  }
}
