// What is dropped onto a slide: pictures, entries of Files, work widgets and kinds from the catalogue.
import type { DragEvent } from 'react'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../shared/interchange/fileDrag.ts'
import { toWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { isCatalogueDrag, resolveDroppedEmbed } from '../editorKit/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { type InsertTarget, insertOffer } from '../lib/pastePayload/insertOffer.ts'
import type { Point } from './canvas/canvasProps.ts'
import { addPictures } from './clipboard.ts'
import type { ElementHost } from './host.ts'
import { elementsTarget } from './insertElements.ts'
import { placeWidget } from './place.ts'

const DROP_STEP = 24
const isFiles = (data: DataTransfer) => data.types.includes(FILE_DRAG_TYPE)
const isTaken = (data: DataTransfer) => isFiles(data) || isCatalogueDrag(data) || data.types.includes('Files')

export function acceptDrag(host: ElementHost, event: DragEvent): void {
  if (!isTaken(event.dataTransfer)) return
  event.preventDefault()
  event.stopPropagation()
  event.dataTransfer.dropEffect = host.readOnly ? 'none' : 'copy'
}

type TargetAt = (at: Point) => InsertTarget<'slide'> | InsertTarget<'design'>
interface Dropped {
  at: Point
  alt: boolean
  ownDocumentId: string
  targetAt: TargetAt
}

async function dropEntries(host: ElementHost, text: string, { at, alt, ownDocumentId, targetAt }: Dropped) {
  const read = parseFileDragPayload(text)
  if (!read.ok) return read.reason && showNotice({ text: read.reason, icon: 'info' }, 8000)
  const { refs } = read.payload
  const widgets = alt ? [] : refs.filter((ref) => ref.docType === 'widget' && ref.docId)
  // Each a little further, so that none lies under another.
  let count = 0
  const next = () => {
    const away = DROP_STEP * count++
    return { x: at.x + away, y: at.y + away }
  }
  for (const { docId = '' } of widgets) await placeWidget(host, toWidgetFileRef(docId), next())
  const others = refs.filter((ref) => !widgets.includes(ref))
  if (!others.length) return
  const { applyDroppedItems } = await import('../files/index.ts')
  await applyDroppedItems(others, { ownDocumentId, readOnly: host.readOnly, alt }, (forms) =>
    insertOffer({ forms }, { ...targetAt(next()), verb: 'drop' } as InsertTarget<'slide'>),
  )
}

/** `targetAt`: for a host that keeps more than elements. */
export function takeDrop(
  host: ElementHost,
  event: DragEvent,
  at: Point,
  ownDocumentId: string,
  targetAt: TargetAt = (place) => elementsTarget(host, place),
): void {
  const { dataTransfer: data, altKey } = event
  if (!isTaken(data)) return
  event.preventDefault()
  event.stopPropagation()
  if (host.readOnly) return
  // On a desk, Undo would take away the whole widget.
  host.focus()
  if (isFiles(data)) return void dropEntries(host, data.getData(FILE_DRAG_TYPE), { at, alt: altKey, ownDocumentId, targetAt })
  const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'))
  if (pictures.length) return void addPictures(host, pictures, at)
  void resolveDroppedEmbed(data).then((widgetId) => {
    if (!widgetId) return
    if (widgetId === `doc:${ownDocumentId}`) showNotice({ text: 'A document cannot be put into itself.', icon: 'info' }, 8000)
    else return placeWidget(host, widgetId, at)
  })
}
