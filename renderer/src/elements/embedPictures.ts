// Documents that stand on slides and pages, for files and paper.
import type { ImageElement, SlideElement } from '../../../shared/slides/types.ts'
import { documentIdOfRef } from '../editorKit/index.ts'
import { pictureOfDocument } from '../lib/pastePayload/pictureOfDocument.ts'

type Place = Extract<SlideElement, { type: 'widget' }>
const documentOf = (element: object): string | null =>
  'widgetId' in element && typeof element.widgetId === 'string' ? documentIdOfRef(element.widgetId) : null
const keyOf = (element: object) => `${documentOf(element)} ${(element as Place).w} ${(element as Place).h}`

/** What puts their pictures in their places. */
export async function embedsAsPictures(elements: readonly object[]): Promise<<Element extends object>(element: Element) => Element> {
  const pictures = new Map<string, Awaited<ReturnType<typeof pictureOfDocument>>>()
  for (const element of elements) {
    const id = documentOf(element)
    if (id && !pictures.has(keyOf(element))) pictures.set(keyOf(element), await pictureOfDocument(id, element as Place))
  }
  return <Element extends object>(element: Element): Element => {
    const picture = pictures.get(keyOf(element))
    if (!picture) return element
    const { widgetId: _, embedDisplay: __, ...place } = element as unknown as Place
    return { ...place, type: 'image', src: picture.src, alt: picture.title, fit: 'contain' } satisfies ImageElement as unknown as Element
  }
}
