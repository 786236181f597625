// Why something cannot go somewhere, and where it could.
import type { SnippetBody, SnippetKind } from '../../records/snippet.ts'
import type { Refused, Verb } from './types.ts'

const TARGETS: Readonly<Record<SnippetKind, string>> = {
  doc: 'a document',
  sheet: 'a sheet',
  slide: 'a slide',
  design: 'a design',
  diagram: 'a diagram',
  draw: 'a drawing',
  widget: 'a work widget',
}
const refuse = (reason: string): Refused => ({ ok: false, reason })

export const nothingToInsert = (verb: Verb): Refused => refuse(`There is nothing in this to ${verb === 'drop' ? 'add' : 'insert'}.`)
export const noPicturesInCells = (): Refused => refuse('Cells cannot hold pictures. Put it on a slide, in a document or on a desk instead.')
export const unsafeLink = (): Refused => refuse('This link cannot be opened safely, so it was left out.')
export const linkedPicture = (): Refused =>
  refuse('A drawing keeps its pictures inside, and this one is only linked. Save the picture and drop the file.')

const KINDS: Readonly<Record<string, string>> = {
  webview: 'browser',
  mindmap: 'mind map',
  gdoc: 'document',
  doc: 'document',
  map: 'diagram',
  draw: 'drawing',
  streamdeck: 'TapBoard',
  'image-gen': 'image maker',
}

export function unsupportedWidgetReason(kind: string, target: SnippetKind, verb: Verb): string {
  const place = TARGETS[target]
  if (kind === 'table') return `A table work widget is linked to its table and cannot be copied into ${place} yet.`
  const label = KINDS[kind] ?? kind.replaceAll('-', ' ')
  const article = /^[aeiou]/i.test(label) ? 'An' : 'A'
  return `${article} ${label} work widget cannot be placed in ${place} yet. ${verb === 'drop' ? 'Drop' : 'Insert'} it on a desk instead.`
}

const WORDS: ReadonlySet<string> = new Set(['sticky', 'note', 'markdown', 'page'])

export function explainInsertRefusal(item: SnippetBody | undefined, target: SnippetKind, verb: Verb): Refused {
  if (!item) return refuse(`${verb === 'drop' ? 'Nothing that was dropped' : 'Nothing on the clipboard'} can go in ${TARGETS[target]}.`)
  if (item.kind !== 'widget') return nothingToInsert(verb)
  if (WORDS.has(item.widgetKind) && !item.content.trim())
    return refuse(`This work widget is empty, so there is nothing to ${verb === 'drop' ? 'add' : 'insert'}.`)
  if (item.widgetKind === 'image' && !item.content.trim()) return refuse('This image work widget has no picture in it yet.')
  return WORDS.has(item.widgetKind) ? nothingToInsert(verb) : refuse(unsupportedWidgetReason(item.widgetKind, target, verb))
}
