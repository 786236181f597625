// What is dropped onto the cells: files of the computer, entries of Files, work widgets, kinds from the catalogue.
import type { DragEvent } from 'react'
import { decodeText } from '../../../../shared/decodeText.ts'
import { usedCells } from '../../../../shared/interchange/cells/fromSheet.ts'
import { FILE_DRAG_TYPE, type FileRef, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { splitTextRows } from '../../../../shared/interchange/textRows.ts'
import { newId } from '../../../../shared/newId.ts'
import { officeDocType } from '../../../../shared/officeFiles.ts'
import type { PlacedWidget } from '../../../../shared/sheets/body.ts'
import { regionOf, settleBlock } from '../../../../shared/sheets/typedText.ts'
import { toWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { fitEmbedSize, isCatalogueDrag, resolveDroppedEmbed } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { tellNotKept } from '../../lib/documents/imported.ts'
import { officeSourceOf } from '../../lib/documents/officeFiles.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { COLUMN_HEADER, ROW_HEADER } from '../grid/axis.ts'
import { scaleOf } from '../grid/gridPointer.ts'
import type { Cell } from '../grid/types.ts'
import { writeBlockAt } from '../tools/cells.ts'
import { insertCellsPayload } from '../tools/cellsPayload.ts'
import { type Arriving, arrivingCells } from './arriving.ts'
import { bodyOfFile } from './files.ts'
import { cellAt } from './PlacedWidgets.tsx'
import type { SheetSession } from './session.ts'

const SIZE = { w: 360, h: 240, maxH: 480 }
/** Rows from one dropped widget to the next. */
const APART = 10

const isFiles = (data: DataTransfer) => data.types.includes(FILE_DRAG_TYPE)
/** A picture dragged from a page comes as a file too, beside the markup that is meant. */
const isFromComputer = ({ types }: DataTransfer) => types.includes('Files') && !types.includes('text/html')
const isTaken = (data: DataTransfer) => isFiles(data) || isCatalogueDrag(data) || isFromComputer(data)

export function acceptDrag(session: SheetSession, event: DragEvent): void {
  const data = event.dataTransfer
  if (!isTaken(data)) return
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

const holdsNoCells = (name: string) => `“${name}” has no lines or tables that cells could hold.`

/** Into the sheet as it is now: it may have changed while the file was read. Gives the cell below; null when the sheet is gone. */
function putCells(session: SheetSession, sheetId: string, arriving: Arriving, at: Cell): { below: Cell } | { declined: string } | null {
  const { body } = session.state
  const index = body.sheets.findIndex(({ id }) => id === sheetId)
  const sheet = body.sheets[index]
  if (!sheet) return null
  const rows = 'block' in arriving ? arriving.block.rows : settleBlock(arriving.rows, regionOf())
  const written =
    'block' in arriving ? insertCellsPayload(sheet, { body: arriving.block }, at) : { sheet: writeBlockAt(sheet, at.r, at.c, rows) }
  if ('declined' in written) return written
  session.changeBody({ ...body, sheets: body.sheets.with(index, written.sheet) })
  return { below: { r: at.r + rows.length + 1, c: at.c } }
}

const MOST_TEXT = 2 * 1024 * 1024
/** The cells of a file of the computer, and what else there is to say of it; or why it has none. */
async function cellsOfFile(file: File): Promise<{ arriving: Arriving; told: string } | { declined: string }> {
  const { name } = file
  if (officeDocType(name) !== 'sheet') {
    const isText = file.type.startsWith('text/') || /\.(?:tsv|txt|log|md|markdown)$/i.test(name)
    if (!isText || file.size > MOST_TEXT) return { declined: holdsNoCells(name) }
    return { arriving: { rows: splitTextRows(decodeText(new Uint8Array(await file.arrayBuffer()))) }, told: '' }
  }
  const read = await api.office.read({ ...(await officeSourceOf(file)), region: regionOf() })
  if (!read.ok) return { declined: read.error }
  if (read.docType !== 'sheet') return { declined: holdsNoCells(name) }
  const { sheets, activeSheet } = bodyOfFile(read.body, read.fileName, read.isSettled === true)
  const blocks = sheets.map(usedCells)
  const block = blocks[activeSheet] ?? blocks.find(Boolean)
  if (!block) return { declined: `“${name}” is empty.` }
  const isOneOfSeveral = blocks.filter(Boolean).length > 1
  const others = isOneOfSeveral ? ` “${name}” has more sheets: dropped onto the list of documents, it opens with all of them.` : ''
  return { arriving: { block }, told: `${others}${tellNotKept(read.notKept)}`.trim() }
}

async function dropFromComputer(session: SheetSession, files: readonly File[], from: Cell) {
  const { id: sheetId } = session.sheet
  let at = from
  const told: string[] = []
  for (const file of files) {
    const read = await cellsOfFile(file).catch((fault: unknown) => {
      console.error('[sheets] a dropped file could not be read', fault)
      return { declined: `“${file.name}” could not be read.` }
    })
    const put = 'declined' in read ? read : putCells(session, sheetId, read.arriving, at)
    if (!put) return
    if ('declined' in put) told.push(put.declined)
    else at = put.below
    if ('told' in read && read.told) told.push(read.told)
  }
  if (told.length) showNotice({ text: told.slice(0, 3).join(' '), icon: 'info' }, 10_000)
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
    if (!arriving) return { ok: false, reason: holdsNoCells(ref.name) }
    const put = putCells(session, sheetId, arriving, at)
    if (!put) return 'nothing'
    if ('declined' in put) return { ok: false, reason: put.declined }
    at = put.below
    return { ok: true, ...('block' in arriving && { taken: 'native' as const }) }
  })
}

export function takeDrop(session: SheetSession, event: DragEvent, ownDocumentId: string): void {
  const { dataTransfer: data, clientX, clientY, altKey } = event
  const scroller = session.scroller.current
  if (!scroller || !isTaken(data)) return
  event.preventDefault()
  event.stopPropagation()
  if (session.readOnly) return
  // On a desk, Undo would take away the whole widget.
  session.focus()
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
  if (!isCatalogueDrag(data)) {
    void dropFromComputer(session, [...data.files], cell ?? { r, c })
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
