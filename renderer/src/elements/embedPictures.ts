// Documents and work widgets that stand on slides and pages, for files and paper.
import type { ImageElement, SlideElement } from '../../../shared/slides/types.ts'
import { documentIdOfRef } from '../editorKit/index.ts'
import { resolveWidgetById } from '../files/index.ts'
import { type DocumentPicture, pictureOfDocument, pictureOfMarkup } from '../lib/pastePayload/pictureOfDocument.ts'
import { groundOnPaper, widgetOnPaper } from '../widgets/index.ts'

type Place = Extract<SlideElement, { type: 'widget' }>
const isPlace = (element: object): element is Place => 'widgetId' in element && typeof element.widgetId === 'string'
const keyOf = ({ widgetId, w, h }: Place) => `${widgetId} ${w} ${h}`

/** Null for what is gone, and for what has neither words nor a picture, as a timer. */
async function pictureOfWidget(place: Place): Promise<DocumentPicture | null> {
  try {
    const { widget } = (await resolveWidgetById(place.widgetId)) ?? {}
    // A table stands there without its name.
    const markup = widget && (await widgetOnPaper({ ...widget, title: widget.kind === 'table' ? '' : widget.title }, 0))
    return markup ? await pictureOfMarkup(markup, widget.title, place, groundOnPaper(widget)) : null
  } catch (error) {
    console.warn('[elements] a work widget could not be drawn', error)
    return null
  }
}

/** After saving: for those that `embedsAsPictures` has left as they were. */
export const GREY_BOX = 'A work widget that paper cannot show is a grey box in it.'

/** What puts their pictures in their places. */
export async function embedsAsPictures(elements: readonly object[]): Promise<<Element extends object>(element: Element) => Element> {
  const pictures = new Map<string, DocumentPicture | null>()
  for (const place of elements.filter(isPlace)) {
    if (pictures.has(keyOf(place))) continue
    const id = documentIdOfRef(place.widgetId)
    pictures.set(keyOf(place), await (id ? pictureOfDocument(id, place) : pictureOfWidget(place)))
  }
  return <Element extends object>(element: Element): Element => {
    const picture = isPlace(element) && pictures.get(keyOf(element))
    if (!picture) return element
    const { widgetId: _, embedDisplay: __, ...place } = element as unknown as Place
    return { ...place, type: 'image', src: picture.src, alt: picture.title, fit: 'contain' } satisfies ImageElement as unknown as Element
  }
}
