// The one table of conversions: into each kind of content from whatever was copied, dropped or saved. An editor joins with a file of its
// own and a row here.
import type { SnippetBody, SnippetKind } from '../../records/snippet.ts'
import type { ClipboardOffer } from '../forms.ts'
import { formsForBody } from '../offers/formsOfBody.ts'
import { explainInsertRefusal } from './refusals.ts'
import { toDesign } from './toDesign.ts'
import { toDiagram } from './toDiagram.ts'
import { toDoc } from './toDoc.ts'
import { toDraw } from './toDraw.ts'
import { toSheet } from './toSheet.ts'
import { toSlide } from './toSlide.ts'
import { toWidget } from './toWidget.ts'
import type { Conversion, Converted, Incoming } from './types.ts'

const CONVERSIONS: { readonly [K in SnippetKind]: Conversion<K> } = {
  doc: toDoc,
  widget: toWidget,
  sheet: toSheet,
  slide: toSlide,
  design: toDesign,
  diagram: toDiagram,
  draw: toDraw,
}
export type ConvertOptions = Pick<Incoming, 'size' | 'theme'> & { verb?: Incoming['verb'] }

export function convertOfferTo<K extends SnippetKind>(
  offer: ClipboardOffer,
  target: K,
  { verb = 'paste', ...more }: ConvertOptions = {},
): Converted<K> {
  if (offer.refused) return { ok: false, reason: offer.refused }
  const native = offer.forms.find((one) => one.kind === 'native')
  const body = native?.kind === 'native' ? native.value : undefined
  if (!offer.forms.length) return explainInsertRefusal(body, target, verb)
  return (CONVERSIONS[target] as Conversion<K>)({ ...more, body, forms: offer.forms, verb })
}

/** A saved piece for an editor of another kind. */
export const convertBodyTo = <K extends SnippetKind>(body: SnippetBody, target: K, options?: ConvertOptions): Converted<K> =>
  convertOfferTo({ forms: formsForBody(body), kind: body.kind }, target, options)
