// One of our own pieces with all forms in which it can go elsewhere.
import type { ClipboardOffer } from '../../../../shared/interchange/forms.ts'
import { EDITOR_NAMES, formsForBody } from '../../../../shared/interchange/offers/formsOfBody.ts'
import { withLosses } from '../../../../shared/interchange/offers/widgetForms.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { SnippetBody } from '../../../../shared/records/snippet.ts'
import { pictureInside, withOwnFonts } from './drawMarkup.ts'

/** A picture of several elements has to hold their pictures: from inside it nothing can be fetched. */
async function withPicturesInside(elements: readonly unknown[]): Promise<unknown[]> {
  return Promise.all(
    elements.map(async (element) => {
      if (!isObject(element) || element.type !== 'image' || typeof element.src !== 'string') return element
      return { ...element, src: (await pictureInside(element.src)) ?? element.src }
    }),
  )
}

export async function offerOfBody(body: SnippetBody, lossy: readonly string[] = []): Promise<ClipboardOffer> {
  const { kind } = body
  // One picture alone stays the stored file that it is.
  const isGroup = (kind === 'slide' || kind === 'design') && body.elements.length > 1
  const whole = isGroup ? ({ ...body, elements: await withPicturesInside(body.elements) } as SnippetBody) : body
  const forms = formsForBody(whole).map((one) => (one.kind === 'native' ? { ...one, value: body } : one))
  for (const one of forms)
    if (one.kind === 'svg' && one.value.svg.includes('<text')) one.value = { ...one.value, svg: await withOwnFonts(one.value.svg) }
  return { forms: withLosses(forms, lossy), source: EDITOR_NAMES[kind], kind }
}
