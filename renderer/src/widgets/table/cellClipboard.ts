// Cells on the clipboard: as text with tabs, which every spreadsheet reads, and as a table for documents and mails.
import { cellsMarkup } from '../../../../shared/interchange/cells/look.ts'
import { writeTextRows } from '../../../../shared/interchange/textRows.ts'

export const cellsAsText = writeTextRows
/** Codes such as "01067" are marked as texts: spreadsheets would make numbers of them. */
export const cellsAsHtml = (texts: string[][]): string => cellsMarkup({ rows: texts, header: false, body: { kind: 'sheet', rows: texts } })
