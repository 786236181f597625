// Documents that begin with their headings in place.
import { markdownToPage } from '../../../../shared/markdown/markdownToPage.ts'
import { newId } from '../../../../shared/newId.ts'
import type { DocType } from '../../../../shared/records/document.ts'
import { createSheet } from '../../../../shared/sheets/body.ts'
import { findStarterSlide } from '../../../../shared/slides/starters.ts'
import { resolveTheme } from '../../../../shared/slides/themes.ts'
import type { SlideDeck } from '../../../../shared/slides/types.ts'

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
  return {
    docType: 'sheet',
    label,
    preview: rows.flatMap((row) => row.slice(0, 3).map((cell) => (cell.startsWith('=') ? '' : cell))),
    body() {
      // As large as a new spreadsheet: Tab stays in the last column, and the next word would replace what is there.
      const sheet = createSheet(label, 48, 100)
      const cells = sheet.rows.map((row, r) => row.map((cell, c) => rows[r]?.[c] ?? cell))
      return { version: 2, sheets: [{ ...sheet, rows: cells }], activeSheet: 0 }
    },
  }
}

/** Made of the slides that the editor offers one by one. */
function deck(label: string, preview: readonly string[], starters: readonly string[]): OfficeTemplate {
  return {
    docType: 'slides',
    label,
    preview,
    body(): SlideDeck {
      const theme = resolveTheme(null)
      const slides = starters.map((id) => ({
        id: newId(),
        notes: '',
        layout: 'title-content',
        elements: findStarterSlide(id)?.build(theme) ?? [],
        transition: 'none',
        background: { type: 'solid' as const, color: theme.background },
        schemaVersion: 2 as const,
      }))
      return { slides, theme: theme.id, schemaVersion: 2 }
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
  page('Letter', 'Your name  \nYour address\n\nDear reader,\n\n\n\nKind regards,\n\nYour name\n'),
  table('Budget', [
    ['Item', 'Planned', 'Spent', 'Left'],
    ['Materials', '', '', '=B2-C2'],
    ['Travel', '', '', '=B3-C3'],
    ['Other', '', '', '=B4-C4'],
    ['Total', '=SUM(B2:B4)', '=SUM(C2:C4)', '=B5-C5'],
  ]),
  table('Contact list', [['Name', 'Organisation', 'Mail', 'Phone', 'Last spoken']]),
  deck('Presentation', ['Title', 'Agenda', 'Section', 'Points'], ['cover', 'agenda', 'section', 'bullets', 'closing']),
  deck('Results', ['Title', '87%', 'Compare', 'Points'], ['cover', 'bignumber', 'comparison', 'bullets', 'closing']),
  deck('Picture story', ['Title', 'Picture', 'Picture', '“Quote”'], ['cover', 'image-caption', 'image-caption', 'quote', 'closing']),
]
