// The one table of what our own content offers to other places. An editor joins with a file of its own and a row here.
import { readContent } from '../../design/copies.ts'
import { toSlideElements } from '../../design/interchange.ts'
import { diagramClipboardRepresentations, drawClipboardRepresentations } from '../../diagrams/clipboard.ts'
import type { MapGraph } from '../../diagrams/types.ts'
import { drawObjectWords } from '../../draw/doc/words.ts'
import { drawToSvg } from '../../draw/render/objectsSvg.ts'
import type { SnippetBody, SnippetKind } from '../../records/snippet.ts'
import { isSlideElement } from '../../slides/deck.ts'
import { type ClipboardForm, type DocNode, form } from '../forms.ts'
import { cellForms } from './cellForms.ts'
import { docForms } from './docForms.ts'
import { elementForms } from './elementForms.ts'
import { widgetTextForms } from './widgetForms.ts'

type BodyOf<K extends SnippetKind> = Extract<SnippetBody, { kind: K }>
type Offers = { readonly [K in SnippetKind]: (body: BodyOf<K>) => readonly ClipboardForm[] }

const OFFERS: Offers = {
  doc: (body) => [form('native', body), ...docForms(body.content as DocNode[])],
  widget: (body) => [form('native', body), ...widgetTextForms(body)],
  sheet: (body) => cellForms(body),
  slide: (body) => elementForms(body.elements.filter(isSlideElement), form('native', body), 'OmbrixDeck'),
  design: (body) => elementForms(toSlideElements(readContent(body)), form('native', body), 'OmbrixDesign'),
  diagram: (body) => diagramClipboardRepresentations(body as MapGraph & { kind: 'diagram' }) as unknown as ClipboardForm[],
  draw: (body) => drawClipboardRepresentations(body, { drawToSvg, drawObjectWords }) as ClipboardForm[],
}

/** The richest first, the content as it is before all others. */
export const formsForBody = (body: SnippetBody): readonly ClipboardForm[] =>
  (OFFERS[body.kind] as (body: SnippetBody) => readonly ClipboardForm[])(body)

/** The names under which users know the editors. */
export const EDITOR_NAMES: Readonly<Record<SnippetKind, string>> = {
  doc: 'OmbrixWrite',
  widget: 'the desk',
  sheet: 'OmbrixCells',
  slide: 'OmbrixDeck',
  design: 'OmbrixDesign',
  diagram: 'OmbrixDiagrams',
  draw: 'OmbrixDraw',
}
