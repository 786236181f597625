// The forms in which copied shapes and copied drawing objects are offered to
// other editors, best first. Each says what it loses.
import { normalizeBody } from './body.ts'
import { wordsOf } from './styles.ts'
import { drawDiagram, paintDiagram } from './svg/diagram.ts'
import type { MapGraph } from './types.ts'

export const LOSS_NOTES = {
  labelsOnly: 'Only the labels of the shapes came across.',
  wordsOnly: 'Only the words of the drawing came across.',
} as const

export interface VectorPicture {
  svg: string
  width: number
  height: number
  vector: true
  /** The application it comes from, as users know it. */
  app: string
  /** The same without a background, for editors that turn it into objects. */
  importSvg?: string
}

export type ClipboardForm<Payload> =
  | { kind: 'native'; value: Payload; lossy: string[] }
  | { kind: 'svg'; value: VectorPicture; lossy: string[] }
  | { kind: 'text'; value: string; lossy: string[] }

export interface DiagramPayload extends MapGraph {
  kind: 'diagram'
}

const PICTURE_MARGIN = 24

export function diagramClipboardRepresentations(payload: DiagramPayload): ClipboardForm<DiagramPayload>[] {
  const forms: ClipboardForm<DiagramPayload>[] = [{ kind: 'native', value: payload, lossy: [] }]
  const body = normalizeBody({ nodes: payload.nodes, edges: payload.edges })
  if (!body.nodes.length) return forms
  const drawn = drawDiagram(body)
  const picture = paintDiagram(drawn, { padding: PICTURE_MARGIN })
  const importSvg = paintDiagram(drawn, { padding: PICTURE_MARGIN, background: 'none' }).svg
  forms.push({ kind: 'svg', value: { ...picture, vector: true, app: 'OmbrixDiagrams', importSvg }, lossy: [] })
  const labels = body.nodes.map((node) => wordsOf(node).trim()).filter(Boolean)
  if (labels.length) forms.push({ kind: 'text', value: labels.join('\n'), lossy: [LOSS_NOTES.labelsOnly] })
  return forms
}

export interface DrawPayload {
  kind: 'draw'
  objects: unknown
  assets?: unknown
  swatches?: unknown
}

export interface DrawingReaders<Payload> {
  drawToSvg?(payload: Payload): { svg: string; width: number; height: number } | null | undefined
  /** The words of drawing objects, line by line. */
  drawObjectWords(objects: unknown[]): string[]
}

export function drawClipboardRepresentations<Payload extends DrawPayload>(
  payload: Payload,
  { drawToSvg, drawObjectWords }: DrawingReaders<Payload>,
): ClipboardForm<Payload>[] {
  const forms: ClipboardForm<Payload>[] = [{ kind: 'native', value: payload, lossy: [] }]
  const objects = Array.isArray(payload.objects) ? payload.objects : []
  if (!objects.length) return forms
  const picture = drawToSvg?.(payload)
  if (picture) {
    const { svg, width, height } = picture
    forms.push({ kind: 'svg', value: { svg, width, height, vector: true, app: 'OmbrixDraw' }, lossy: [] })
  }
  const words = drawObjectWords(objects)
  if (words.length) forms.push({ kind: 'text', value: words.join('\n'), lossy: [LOSS_NOTES.wordsOnly] })
  return forms
}
