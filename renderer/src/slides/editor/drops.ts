// What is dropped onto a slide: pictures, entries of Files, work widgets and kinds from the catalogue.
import type { DragEvent } from 'react'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { pickBestForm } from '../../../../shared/interchange/forms.ts'
import { toWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { isCatalogueDrag, resolveDroppedEmbed } from '../../editorKit/index.ts'
import type { Point } from '../../elements/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { addPictures, addText } from './clipboard.ts'
import { insertTable, placePicture, placeWidget } from './place.ts'
import type { SlidesSession } from './session.ts'

const isFiles = (data: DataTransfer) => data.types.includes(FILE_DRAG_TYPE)
const isTaken = (data: DataTransfer) => isFiles(data) || isCatalogueDrag(data) || data.types.includes('Files')

export function acceptDrag(session: SlidesSession, event: DragEvent): void {
  if (!isTaken(event.dataTransfer)) return
  event.preventDefault()
  event.stopPropagation()
  event.dataTransfer.dropEffect = session.readOnly ? 'none' : 'copy'
}

async function dropEntries(session: SlidesSession, text: string, at: Point, alt: boolean, ownDocumentId: string) {
  const read = parseFileDragPayload(text)
  if (!read.ok) return read.reason && showNotice({ text: read.reason, icon: 'info' }, 8000)
  const { refs } = read.payload
  const widgets = alt ? [] : refs.filter((ref) => ref.docType === 'widget' && ref.docId)
  for (const { docId = '' } of widgets) await placeWidget(session, toWidgetFileRef(docId), at)
  const others = refs.filter((ref) => !widgets.includes(ref))
  if (!others.length) return
  const { applyDroppedItems } = await import('../../files/index.ts')
  await applyDroppedItems(others, { ownDocumentId, readOnly: session.readOnly }, (forms) => {
    const best = pickBestForm(forms, ['image', 'rows', 'text', 'markdown', 'link'])
    if (!best) return 'nothing'
    if (best.kind === 'image') void placePicture(session, best.value.src, best.value.alt, at)
    else if (best.kind === 'rows') insertTable(session, best.value.rows, at)
    else addText(session, best.kind === 'link' ? best.value.href : best.value, at)
    return true
  })
}

export function takeDrop(session: SlidesSession, event: DragEvent, at: Point, ownDocumentId: string): void {
  const { dataTransfer: data, altKey } = event
  if (!isTaken(data)) return
  event.preventDefault()
  event.stopPropagation()
  if (session.readOnly) return
  if (isFiles(data)) return void dropEntries(session, data.getData(FILE_DRAG_TYPE), at, altKey, ownDocumentId)
  const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'))
  if (pictures.length) return void addPictures(session, pictures, at)
  void resolveDroppedEmbed(data).then((widgetId) => {
    if (!widgetId) return
    if (widgetId === `doc:${ownDocumentId}`) showNotice({ text: 'A document cannot be put into itself.', icon: 'info' }, 8000)
    else return placeWidget(session, widgetId, at)
  })
}
