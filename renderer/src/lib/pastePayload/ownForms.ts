// What our own editors put on the clipboard beside the plain forms. Everything is read anew: any page can write such a form.
// Loads the editors' models: import it only when there is such a form.
import { readContent } from '../../../../shared/design/copies.ts'
import { normalizeBody } from '../../../../shared/diagrams/body.ts'
import { parseCellsPayload } from '../../../../shared/interchange/cells/block.ts'
import { readDrawingClipboardBody } from '../../../../shared/interchange/drawing.ts'
import type { ClipboardOffer } from '../../../../shared/interchange/forms.ts'
import { cellForms } from '../../../../shared/interchange/offers/cellForms.ts'
import { EDITOR_NAMES } from '../../../../shared/interchange/offers/formsOfBody.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { isSlideElement } from '../../../../shared/slides/deck.ts'
import { diagramAtCorner } from '../../../../shared/snippets/corner.ts'
import { offerOfBody } from './offerOfBody.ts'
import type { OwnTexts } from './ownTypes.ts'

const objectOf = (text: string | undefined): Record<string, unknown> | null => {
  const value = text ? parseJson(text) : null
  return isObject(value) ? value : null
}

/** Null when none of them can be read; the plain forms count then. */
export async function readOwnOffer({ drawing, design, elements, diagram, cells, widgets }: OwnTexts): Promise<ClipboardOffer | null> {
  const drawn = drawing ? readDrawingClipboardBody(drawing) : null
  if (drawn && 'refused' in drawn) return { forms: [], source: EDITOR_NAMES.draw, kind: 'draw', refused: drawn.refused }
  if (drawn) return offerOfBody(drawn.body, drawn.lossy)
  const page = objectOf(design)
  if (page && Array.isArray(page.elements)) {
    const content = readContent(page as Parameters<typeof readContent>[0])
    if (content.elements.length) return offerOfBody({ kind: 'design', ...content })
  }
  const slide = objectOf(elements)
  const own = slide && Array.isArray(slide.elements) ? slide.elements.filter(isSlideElement) : []
  if (own.length) return offerOfBody({ kind: 'slide', elements: own })
  const graph = objectOf(diagram)
  if (graph && Array.isArray(graph.nodes) && Array.isArray(graph.edges)) {
    const { nodes, edges } = normalizeBody({ nodes: graph.nodes, edges: graph.edges })
    if (nodes.length) return offerOfBody({ kind: 'diagram', ...diagramAtCorner({ nodes, edges }) })
  }
  if (widgets) return (await import('./widgetOffer.ts')).offerOfWidgets(widgets)
  const block = cells ? parseCellsPayload(cells) : null
  if (!block) return null
  if ('refused' in block) return { forms: [], source: EDITOR_NAMES.sheet, kind: 'sheet', refused: block.refused }
  return { forms: cellForms(block.body, block.values), source: EDITOR_NAMES.sheet, kind: 'sheet' }
}
