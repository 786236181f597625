// Documents that begin with their headings in place.
import { markdownToPage } from '../../../../shared/markdown/markdownToPage.ts'
import type { DocType } from '../../../../shared/records/document.ts'
import { createSheet } from '../../../../shared/sheets/body.ts'

export interface OfficeTemplate {
  docType: DocType
  label: string
  /** What its picture shows. */
  preview: readonly string[]
  body: () => unknown
}

const page = (label: string, text: string): OfficeTemplate => ({
  docType: 'doc',
  label,
  preview: text.split('\n').flatMap((line) => line.replace(/^#+ |^- (\[ \] ?)?/, '').trim() || []),
  body: () => markdownToPage(text),
})

function table(label: string, rows: readonly (readonly string[])[]): OfficeTemplate {
  const columns = Math.max(...rows.map((row) => row.length))
  return {
    docType: 'sheet',
    label,
    preview: rows.flatMap((row) => row.slice(0, 3).map((cell) => (cell.startsWith('=') ? '' : cell))),
    body() {
      const sheet = createSheet(label, columns, 24)
      const cells = sheet.rows.map((row, r) => row.map((cell, c) => rows[r]?.[c] ?? cell))
      return { version: 2, sheets: [{ ...sheet, rows: cells }], activeSheet: 0 }
    },
  }
}

export const OFFICE_TEMPLATES: readonly OfficeTemplate[] = [
  page(
    'Meeting notes',
    '## What it is about\n\n\n## What was said\n\n- \n\n## Decided\n\n- \n\n## Next steps\n\n- [ ] Who does what, until when\n',
  ),
  page(
    'Project brief',
    '## What we want to reach\n\n\n## For whom\n\n\n## What belongs to it, and what does not\n\n- \n\n## Milestones\n\n- [ ] The first one\n\n## Risks\n\n- \n',
  ),
  page('Weekly review', '## What went well\n\n- \n\n## What is still open\n\n- [ ] \n\n## The one thing for next week\n\n'),
  page('Letter', 'Your name\nYour address\n\nDear reader,\n\n\n\nKind regards,\n\nYour name\n'),
  table('Budget', [
    ['Item', 'Planned', 'Spent', 'Left'],
    ['Materials', '', '', '=B2-C2'],
    ['Travel', '', '', '=B3-C3'],
    ['Other', '', '', '=B4-C4'],
    ['Total', '=SUM(B2:B4)', '=SUM(C2:C4)', '=B5-C5'],
  ]),
  table('Contact list', [['Name', 'Organisation', 'Mail', 'Phone', 'Last spoken']]),
]
