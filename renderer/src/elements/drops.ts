// What is dropped onto a slide: pictures, entries of Files, work widgets and kinds from the catalogue.
import type { DragEvent } from 'react'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../shared/interchange/fileDrag.ts'
import { pickBestForm } from '../../../shared/interchange/forms.ts'
import { toWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { isCatalogueDrag, resolveDroppedEmbed } from '../editorKit/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { formsOfWidget } from '../lib/pastePayload/widgetForms.ts'
import type { Point } from './canvas/canvasProps.ts'
import { addNodes, addPictures, addText } from './clipboard.ts'
import type { ElementHost } from './host.ts'
import { insertTable, placePicture, placeWidget } from './place.ts'

const isFiles = (data: DataTransfer) => data.types.includes(FILE_DRAG_TYPE)
const isTaken = (data: DataTransfer) => isFiles(data) || isCatalogueDrag(data) || data.types.includes('Files')

export function acceptDrag(host: ElementHost, event: DragEvent): void {
  if (!isTaken(event.dataTransfer)) return
  event.preventDefault()
  event.stopPropagation()
  event.dataTransfer.dropEffect = host.readOnly ? 'none' : 'copy'
}

/** An address inside the workspace says nothing to whoever sees the slide. */
const wordsOfLink = ({ href, label }: { href: string; label?: string }) => (/^https?:/i.test(href) ? href : label || href)

async function dropEntries(host: ElementHost, text: string, at: Point, alt: boolean, ownDocumentId: string) {
  const read = parseFileDragPayload(text)
  if (!read.ok) return read.reason && showNotice({ text: read.reason, icon: 'info' }, 8000)
  const { refs } = read.payload
  const widgets = alt ? [] : refs.filter((ref) => ref.docType === 'widget' && ref.docId)
  for (const { docId = '' } of widgets) await placeWidget(host, toWidgetFileRef(docId), at)
  const others = refs.filter((ref) => !widgets.includes(ref))
  if (!others.length) return
  const { applyDroppedItems } = await import('../files/index.ts')
  await applyDroppedItems(others, { ownDocumentId, readOnly: host.readOnly }, async (given, { docType, docId }) => {
    const own = docType === 'widget' && docId ? await formsOfWidget(docId) : []
    const best = pickBestForm(own.length ? own : given, ['image', 'rows', 'docNodes', 'text', 'markdown', 'link'])
    if (!best) return 'nothing'
    if (best.kind === 'image') void placePicture(host, best.value.src, best.value.alt, at)
    else if (best.kind === 'rows') insertTable(host, best.value.rows, at)
    else if (best.kind === 'docNodes') addNodes(host, best.value, at)
    else if (best.kind === 'link') addText(host, wordsOfLink(best.value), at)
    else addText(host, best.value, at)
    return true
  })
}

export function takeDrop(host: ElementHost, event: DragEvent, at: Point, ownDocumentId: string): void {
  const { dataTransfer: data, altKey } = event
  if (!isTaken(data)) return
  event.preventDefault()
  event.stopPropagation()
  if (host.readOnly) return
  if (isFiles(data)) return void dropEntries(host, data.getData(FILE_DRAG_TYPE), at, altKey, ownDocumentId)
  const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'))
  if (pictures.length) return void addPictures(host, pictures, at)
  void resolveDroppedEmbed(data).then((widgetId) => {
    if (!widgetId) return
    if (widgetId === `doc:${ownDocumentId}`) showNotice({ text: 'A document cannot be put into itself.', icon: 'info' }, 8000)
    else return placeWidget(host, widgetId, at)
  })
}
