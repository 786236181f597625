// References to what is shown live inside another document, and how large it starts.

import type { Widget } from '../../../../shared/records/widget.ts'
import { isWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../../lib/api/index.ts'

export type EmbedDisplay = 'data' | 'object'
export const readEmbedDisplay = (value: unknown): EmbedDisplay => (value === 'object' ? 'object' : 'data')

const DOCUMENT = 'doc:'
export const isDocumentRef = (reference: string): boolean => reference.startsWith(DOCUMENT)
export const documentIdOfRef = (reference: string): string | null => (isDocumentRef(reference) ? reference.slice(DOCUMENT.length) : null)

const PICTURED = new Set(['scratchpad', 'card', 'file', 'image', 'markdown', 'note', 'page', 'shape', 'sticky', 'table', 'timer'])
/** Whether there is a view of it to look at only. */
export const hasEmbedOutput = (widget: Pick<Widget, 'id' | 'kind'>): boolean => isDocumentRef(widget.id) || PICTURED.has(widget.kind)

/** Of the kinds with a fixed page; written documents and sheets take the room they are given. */
export function documentNaturalAspect(docType: string, body: unknown): number | null {
  const { width, height, page } = (body ?? {}) as { width?: unknown; height?: unknown; page?: { width?: unknown; height?: unknown } }
  const [w, h] = [Number(page?.width ?? width), Number(page?.height ?? height)]
  if (w > 0 && h > 0) return h / w
  return docType === 'slides' ? 9 / 16 : null
}

/** Height divided by width; null when it has none. */
export async function naturalEmbedAspect(reference: string): Promise<number | null> {
  try {
    const documentId = documentIdOfRef(reference)
    if (documentId) {
      const document = await api.documents.get(documentId)
      return document && documentNaturalAspect(document.docType, document.body)
    }
    if (isWidgetFileRef(reference)) return null
    const widget = await api.widgets.get(reference)
    return widget && widget.width > 0 && widget.height > 0 ? widget.height / widget.width : null
  } catch {
    return null
  }
}

export async function fitEmbedSize(reference: string, { w, h, maxH }: { w: number; h: number; maxH: number }) {
  const natural = await naturalEmbedAspect(reference)
  if (natural === null || !Number.isFinite(natural)) return { w, h }
  const aspect = Math.min(4, Math.max(0.1, natural))
  if (w * aspect <= maxH) return { w: Math.round(w), h: Math.round(w * aspect) }
  return { w: Math.round(maxH / aspect), h: Math.round(maxH) }
}
