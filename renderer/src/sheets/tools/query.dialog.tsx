import type { SheetDialog } from '../editor/parts.ts'
import { type SheetSession, sheetOf, useSheet, useSheetSession } from '../editor/session.ts'
import { QueryPanel } from './QueryPanel.tsx'
import { type QueryTable, readQuery } from './query.ts'

/** What the sheet shows, as far as anything is written. */
function capture(session: SheetSession): QueryTable {
  const { rows, columns } = session.sheet
  const height = rows.findLastIndex((row) => row.some((text) => text.trim() !== '')) + 1
  const width = rows.reduce((most, row) => Math.max(most, row.findLastIndex((text) => text.trim() !== '') + 1), 0)
  return {
    columns: columns.slice(0, width),
    rows: Array.from({ length: height }, (_, r) => Array.from({ length: width }, (__, c) => session.cellText(r, c))),
  }
}

function Connected({ onClose }: { onClose: () => void }) {
  const session = useSheetSession()
  const sheet = useSheet(({ body }) => sheetOf(body))
  return (
    <QueryPanel
      columns={sheet.columns}
      query={readQuery((sheet as { query?: unknown }).query)}
      captureSource={() => capture(session)}
      onApply={(query) => session.change((now) => ({ ...now, query }))}
      onClose={onClose}
    />
  )
}
export const dialog: SheetDialog = { id: 'query', Dialog: Connected }
