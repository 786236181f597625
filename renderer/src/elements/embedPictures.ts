// Documents that stand on slides and pages, for files and paper.
import type { ImageElement, SlideElement } from '../../../shared/slides/types.ts'
import { documentIdOfRef } from '../editorKit/index.ts'
import { pictureOfDocument } from '../lib/pastePayload/pictureOfDocument.ts'

const documentOf = (element: object): string | null =>
  'widgetId' in element && typeof element.widgetId === 'string' ? documentIdOfRef(element.widgetId) : null

/** What puts their pictures in their places. */
export async function embedsAsPictures(elements: readonly object[]): Promise<<Element extends object>(element: Element) => Element> {
  const pictures = new Map<string, Awaited<ReturnType<typeof pictureOfDocument>>>()
  for (const id of new Set(elements.map(documentOf))) if (id) pictures.set(id, await pictureOfDocument(id))
  return <Element extends object>(element: Element): Element => {
    const picture = pictures.get(documentOf(element) ?? '')
    if (!picture) return element
    const { widgetId: _, embedDisplay: __, ...place } = element as unknown as Extract<SlideElement, { type: 'widget' }>
    return { ...place, type: 'image', src: picture.src, alt: picture.title, fit: 'contain' } satisfies ImageElement as unknown as Element
  }
}
