// The one table of what our own content offers to other places. An editor joins with a file of its own and a row here.
import { readContent } from '../../design/copies.ts'
import { toSlideElements } from '../../design/interchange.ts'
import { diagramClipboardRepresentations, drawClipboardRepresentations } from '../../diagrams/clipboard.ts'
import type { MapGraph, MapNode } from '../../diagrams/types.ts'
import { drawObjectWords } from '../../draw/doc/words.ts'
import { drawToSvg } from '../../draw/render/objectsSvg.ts'
import type { SnippetBody, SnippetKind } from '../../records/snippet.ts'
import { isSlideElement } from '../../slides/deck.ts'
import { type ClipboardForm, type DocNode, form, tableNode } from '../forms.ts'
import { guessHeaderRow } from '../textRows.ts'
import { cellForms } from './cellForms.ts'
import { docForms } from './docForms.ts'
import { elementForms } from './elementForms.ts'
import { widgetTextForms } from './widgetForms.ts'

type BodyOf<K extends SnippetKind> = Extract<SnippetBody, { kind: K }>
/** A table that stands alone is a table everywhere; all other shapes are a picture. */
function diagramForms(body: BodyOf<'diagram'>): readonly ClipboardForm[] {
  const [native, ...others] = diagramClipboardRepresentations(body as MapGraph & { kind: 'diagram' }) as unknown as ClipboardForm[]
  const [only, ...more] = body.nodes as MapNode[]
  const rows = more.length ? undefined : only?.cells
  if (!native || !rows?.length) return native ? [native, ...others] : others
  const table = { rows: rows.map((row) => [...row]), header: only?.shape === 'table-header' || guessHeaderRow(rows) }
  return [native, form('rows', table), form('docNodes', [tableNode(table)]), ...others]
}

type Offers = { readonly [K in SnippetKind]: (body: BodyOf<K>) => readonly ClipboardForm[] }

const OFFERS: Offers = {
  doc: (body) => [form('native', body), ...docForms(body.content as DocNode[])],
  widget: (body) => [form('native', body), ...widgetTextForms(body)],
  sheet: (body) => cellForms(body),
  slide: (body) => elementForms(body.elements.filter(isSlideElement), form('native', body), 'OmbrixDeck'),
  design: (body) => elementForms(toSlideElements(readContent(body)), form('native', body), 'OmbrixDesign'),
  diagram: diagramForms,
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
