// What is dropped onto the cells from elsewhere in the window: entries of Files, work widgets, kinds from the catalogue.
import type { DragEvent } from 'react'
import { FILE_DRAG_TYPE, type FileRef, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { newId } from '../../../../shared/newId.ts'
import type { PlacedWidget } from '../../../../shared/sheets/body.ts'
import { regionOf, settleBlock } from '../../../../shared/sheets/typedText.ts'
import { toWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { fitEmbedSize, isCatalogueDrag, resolveDroppedEmbed } from '../../editorKit/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { COLUMN_HEADER, ROW_HEADER } from '../grid/axis.ts'
import { scaleOf } from '../grid/gridPointer.ts'
import type { Cell } from '../grid/types.ts'
import { writeBlockAt } from '../tools/cells.ts'
import { insertCellsPayload } from '../tools/cellsPayload.ts'
import { arrivingCells } from './arriving.ts'
import { cellAt } from './PlacedWidgets.tsx'
import type { SheetSession } from './session.ts'

const SIZE = { w: 360, h: 240, maxH: 480 }
/** Rows from one dropped widget to the next. */
const APART = 10

const isFiles = (data: DataTransfer) => data.types.includes(FILE_DRAG_TYPE)

export function acceptDrag(session: SheetSession, event: DragEvent): void {
  const data = event.dataTransfer
  if (!isFiles(data) && !isCatalogueDrag(data)) return
  event.preventDefault()
  event.stopPropagation()
  data.dropEffect = session.readOnly ? 'none' : 'copy'
}

async function place(
  session: SheetSession,
  sheetId: string,
  widget: Pick<PlacedWidget, 'id' | 'widgetId' | 'mode' | 'r' | 'c' | 'x' | 'y'>,
) {
  const { w, h } = await fitEmbedSize(widget.widgetId, SIZE)
  // The sheet may have changed meanwhile, and another tab be open.
  const { body } = session.state
  const sheets = body.sheets.map((sheet) =>
    sheet.id === sheetId ? { ...sheet, widgets: [...(sheet.widgets ?? []), { ...widget, w, h }] } : sheet,
  )
  session.changeBody({ ...body, sheets })
}

async function dropFiles(session: SheetSession, refs: readonly FileRef[], from: Cell, alt: boolean, ownDocumentId: string) {
  const { id: sheetId } = session.sheet
  let at = from
  const widgets = alt ? [] : refs.filter((ref) => ref.docType === 'widget' && ref.docId)
  for (const { docId = '' } of widgets) {
    const id = `sw-${newId()}`
    await place(session, sheetId, { id, widgetId: toWidgetFileRef(docId), mode: 'cell', ...at, x: 0, y: 0 })
    at = { r: at.r + APART, c: at.c }
  }
  const others = refs.filter((ref) => !widgets.includes(ref))
  if (!others.length) return
  const { applyDroppedItems } = await import('../../files/index.ts')
  await applyDroppedItems(others, { ownDocumentId, readOnly: session.readOnly, alt }, (forms, ref) => {
    const arriving = arrivingCells(forms)
    if (!arriving) return { ok: false, reason: `“${ref.name}” has no lines or tables that cells could hold.` }
    const { body } = session.state
    const index = body.sheets.findIndex(({ id }) => id === sheetId)
    const sheet = body.sheets[index]
    if (!sheet) return 'nothing'
    const rows = 'block' in arriving ? arriving.block.rows : settleBlock(arriving.rows, regionOf())
    const written =
      'block' in arriving ? insertCellsPayload(sheet, { body: arriving.block }, at) : { sheet: writeBlockAt(sheet, at.r, at.c, rows) }
    if ('declined' in written) return { ok: false, reason: written.declined }
    at = { r: at.r + rows.length + 1, c: at.c }
    session.changeBody({ ...body, sheets: body.sheets.with(index, written.sheet) })
    return { ok: true, ...('block' in arriving && { taken: 'native' as const }) }
  })
}

export function takeDrop(session: SheetSession, event: DragEvent, ownDocumentId: string): void {
  const { dataTransfer: data, clientX, clientY, altKey } = event
  const scroller = session.scroller.current
  if (!scroller || (!isFiles(data) && !isCatalogueDrag(data))) return
  event.preventDefault()
  event.stopPropagation()
  if (session.readOnly) return
  const box = scroller.getBoundingClientRect()
  const scale = scaleOf(scroller)
  const x = Math.max(ROW_HEADER, Math.round((clientX - box.left) / scale + scroller.scrollLeft))
  const y = Math.max(COLUMN_HEADER, Math.round((clientY - box.top) / scale + scroller.scrollTop))
  const cell = cellAt(session, x, y)
  const { r0: r, c0: c } = session.selection
  if (isFiles(data)) {
    const read = parseFileDragPayload(data.getData(FILE_DRAG_TYPE))
    if (read.ok) void dropFiles(session, read.payload.refs, cell ?? { r, c }, altKey, ownDocumentId)
    else if (read.reason) showNotice({ text: read.reason, icon: 'info' }, 8000)
    return
  }
  const { id: sheetId } = session.sheet
  void resolveDroppedEmbed(data).then((widgetId) => {
    if (!widgetId) return
    if (widgetId === `doc:${ownDocumentId}`) {
      showNotice({ text: 'A document cannot be put into itself.', icon: 'info' }, 8000)
      return
    }
    const id = `sw-${newId()}`
    return place(session, sheetId, { id, widgetId, x, y, ...(cell ?? { r: 0, c: 0 }), mode: cell ? 'cell' : 'float' })
  })
}
