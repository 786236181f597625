// Copied work widgets as something for the editors: their words, their rows, their picture.
import { withWrittenNumbers } from '../../../../shared/cellValues.ts'
import type { ClipboardOffer, DocNode } from '../../../../shared/interchange/forms.ts'
import { lossesOf } from '../../../../shared/interchange/losses.ts'
import { docForms } from '../../../../shared/interchange/offers/docForms.ts'
import { markdownToNodes } from '../../../../shared/markdown/markdownToPage.ts'
import type { SnippetBody } from '../../../../shared/records/snippet.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { snippetBodyFromDocument } from '../../../../shared/snippets/ofDocument.ts'
import { fileIdFromContent } from '../../../../shared/widgetContent/names.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'
import { api } from '../api/index.ts'
import { docTypeOfKind } from '../widgetFrame/bodyHelpers.ts'
import { type CopiedWidget, readCopiedTexts, readCopiedWidgets } from './copiedWidgets.ts'

type Source = Pick<Widget, 'kind' | 'title' | 'content' | 'width' | 'height' | 'color'>

/** What an office widget shows is its document; of all others the widget itself is kept. */
export async function bodyOfWidget(widget: Source): Promise<{ body: SnippetBody | null; lossy: readonly string[] }> {
  const { kind, title, content, width, height, color } = widget
  if (!docTypeOfKind(kind))
    return { body: { kind: 'widget', widgetKind: kind, title: title ?? '', content, width, height, color }, lossy: [] }
  const document = content.trim() ? await api.documents.get(content.trim()) : null
  return document ? snippetBodyFromDocument(document) : { body: null, lossy: [] }
}

async function rowsOfTable(id: string): Promise<SnippetBody | null> {
  const [table, rows] = await Promise.all([api.tables.get(id), api.tables.inWords(id)])
  const [names, ...others] = rows ?? []
  return table && names?.length ? { kind: 'sheet', rows: [names, ...withWrittenNumbers(others, table.schema.columns, regionOf())] } : null
}

/** A list that shows the tasks of its desk holds none itself. */
function tasksAsMarkdown(content: string, text: string): string {
  const own = ownTaskItems(content)
  const lines = own
    ? own.map(({ title, done }) => `- [${done ? 'x' : ' '}] ${title}`)
    : text.split('\n').filter((line) => /^- \[/.test(line))
  return lines.join('\n')
}

/** A photo that was dropped onto the desk is a file there, and shown as a picture. */
async function asPicture(widget: CopiedWidget): Promise<CopiedWidget> {
  const id = widget.kind === 'file' ? fileIdFromContent(widget.content) : null
  const file = id ? await api.files.get(id).catch(() => null) : null
  return file?.mimeType?.startsWith('image/') ? { ...widget, kind: 'image', content: `zv-file://${id}` } : widget
}

/** `text`: what the widget shows, as words. */
async function offerOfWidget(given: CopiedWidget, text: string): Promise<ClipboardOffer> {
  const widget = await asPicture(given)
  const { offerOfBody } = await import('./offerOfBody.ts')
  const { body, lossy } = await bodyOfWidget(widget)
  const rows = widget.kind === 'table' && widget.content ? await rowsOfTable(widget.content) : null
  if (rows) return offerOfBody(rows)
  const offer = body && (await offerOfBody(body, lossy))
  if (offer && offer.forms.length > 1) return offer
  const words = widget.kind === 'task-list' ? tasksAsMarkdown(widget.content, text) : text
  return words.trim() ? { forms: docForms(markdownToNodes(words) as DocNode[]) } : (offer ?? { forms: [] })
}

function nodesOf({ forms }: ClipboardOffer): DocNode[] {
  for (const one of forms) {
    if (one.kind === 'docNodes') return one.value
    if (one.kind === 'image') return [{ type: 'image', attrs: { src: one.value.src, alt: one.value.alt ?? '' } }]
  }
  return []
}

/** Several come one below the other. */
export async function offerOfWidgets(json: string): Promise<ClipboardOffer | null> {
  const widgets = readCopiedWidgets(json)
  if (!widgets) return null
  const texts = readCopiedTexts(json)
  const offers = await Promise.all(widgets.map((widget, at) => offerOfWidget(widget, texts[at] ?? '')))
  const [only, ...others] = offers
  if (only && !others.length) return only
  const parts = offers.map(nodesOf)
  const lossy = lossesOf([parts.some((part) => !part.length) && 'embeds'])
  return { forms: docForms(parts.flat()).map((one) => ({ ...one, lossy: [...lossy, ...one.lossy] })) }
}
