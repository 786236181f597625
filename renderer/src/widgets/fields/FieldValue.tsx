// A value at rest. Tables draw hundreds of them, so there is no field in it, and no effect where none is needed.

import { formatDateCell } from '../../../../shared/cells/cellDates.ts'
import { numberInWords } from '../../../../shared/cells/cellText.ts'
import { recordText } from '../../../../shared/cells/recordText.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { AttachmentChip } from './AttachmentEditor.tsx'
import { DocumentChip } from './documents.tsx'
import { OptionChip } from './options.tsx'
import { RecordChip, useRelatedTable } from './relations.tsx'

const region = regionOf()
const ids = (value: unknown) => (Array.isArray(value) ? value.map(String) : [])

function Relations({ config: { tableId, displayColumnId }, value }: { config: TableColumn['config']; value: string[] }) {
  const { table, rows } = useRelatedTable(tableId)
  if (!table) return null
  return rows
    .filter(({ id }) => value.includes(id))
    .map((row) => <RecordChip key={row.id} text={recordText(table, row, displayColumnId)} />)
}

/** Texts, figures and dates as bare text, which the element around it cuts; everything else as chips. Check boxes and buttons are live wherever they stand: draw their editors. */
export function FieldValue({ def, value }: { def: TableColumn; value: unknown }) {
  const { type, config = {} } = def
  if (value == null || value === '') return null
  switch (type) {
    case 'number':
      return numberInWords(value, config, region)
    case 'date':
      return formatDateCell(def, value)
    case 'single-select':
    case 'multi-select':
      return config.options
        ?.filter(({ id }) => (type === 'multi-select' ? ids(value).includes(id) : id === value))
        .map((option) => <OptionChip key={option.id} option={option} />)
    case 'attachment':
      return ids(value).map((id) => <AttachmentChip key={id} id={id} />)
    case 'relation':
      return ids(value).length ? <Relations config={config} value={ids(value)} /> : null
    case 'doc-ref':
      return ids(value).map((id) => <DocumentChip key={id} id={id} />)
    default:
      return typeof value === 'object' ? null : String(value)
  }
}
