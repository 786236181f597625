// Thousands of cells come into a text as a sheet of their own, which is shown where they were pasted: as a table of the text they would
// hold up every key.
import type { Editor } from '@tiptap/core'
import type { ClipboardForm } from '../../../shared/interchange/forms.ts'
import { looksTabular, splitTextRows } from '../../../shared/interchange/textRows.ts'
import { createSheet, type SheetBody } from '../../../shared/sheets/body.ts'
import { regionOf, settleBlock } from '../../../shared/sheets/typedText.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { type ClipboardInput, offerOf } from '../lib/pastePayload/clipboardForms.ts'
import { hasManyCells, MOST_CELLS, pasteLines } from '../lib/pastePayload/intoText.ts'
import { keepPlace } from '../lib/richText/keepPlace.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'

const TOLD = 'A table this large stands in the text as a sheet of its own. You find it under Documents too.'

/** Null where there are words around the cells. */
async function rowsOf(input: ClipboardInput): Promise<readonly (readonly string[])[] | null> {
  if (!input.own?.cells && looksTabular(input.text)) return splitTextRows(input.text)
  const rows = (await offerOf(input)).forms.find((one) => one.kind === 'rows')
  return rows?.value.rows ?? null
}

export function sheetOfRows(rows: readonly (readonly string[])[]): SheetBody {
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 1)
  const tab = createSheet('Sheet 1', width, 0)
  const whole = rows.map((row) => (row.length === width ? [...row] : Array.from({ length: width }, (_, c) => row[c] ?? '')))
  return { version: 2, activeSheet: 0, sheets: [{ ...tab, rows: whole }] }
}

async function putAsSheet(editor: Editor, rows: readonly (readonly string[])[], title: string): Promise<void> {
  const place = keepPlace(editor)
  try {
    const sheet = await api.documents.create({ docType: 'sheet', title, body: sheetOfRows(settleBlock(rows, regionOf())) })
    void useDocumentsStore.getState().refresh()
    if (place.insert([{ type: 'widgetEmbed', attrs: { widgetId: `doc:${sheet.id}` } }, { type: 'paragraph' }]))
      showNotice({ text: TOLD, icon: 'info' }, 8000)
  } finally {
    place.end()
  }
}

/** A text that several people write in keeps its steps elsewhere, and must not show a sheet that only one of them can open. */
const isShared = (editor: Editor) => !editor.extensionManager.extensions.some(({ name }) => name === 'undoRedo')

export function takeLargeTable(editor: Editor, input: ClipboardInput): boolean {
  if (!editor.isEditable || isShared(editor) || !hasManyCells(input)) return false
  const put = async () => {
    const rows = await rowsOf(input)
    return rows ? putAsSheet(editor, rows, 'Pasted table') : pasteLines(editor, input)
  }
  put().catch((error: unknown) => {
    console.error('[paste] a large table could not become a sheet', error)
    showNotice({ text: 'This could not be pasted.', icon: 'warning' }, 8000)
  })
  return true
}

/** The same for a file of cells. False when the text can hold them itself. */
export async function takeLargeForms(editor: Editor, forms: readonly ClipboardForm[], name: string): Promise<boolean> {
  const rows = forms.find((one) => one.kind === 'rows')?.value.rows ?? []
  // Lines of prose are rows of one cell.
  const isTable = rows.some((row) => row.length > 1)
  if (!isTable || isShared(editor) || rows.reduce((sum, row) => sum + row.length, 0) <= MOST_CELLS) return false
  await putAsSheet(editor, rows, name.replace(/\.\w+$/, ''))
  return true
}
