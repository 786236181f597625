// Which columns a new pivot groups by and which one it adds up.
import { useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import { columnLetters, headerDisplayName, parseRange } from '../../../../shared/sheets/address.ts'
import { readAmount } from '../../../../shared/sheets/numbers.ts'
import { readTime } from '../../../../shared/sheets/values.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import type { SheetDialog } from '../editor/parts.ts'
import { useSheetSession } from '../editor/session.ts'
import { AGGREGATES, type PivotAggregate, type PivotSpec } from './pivot.ts'
import styles from './rules.module.css'

interface PivotDialogProps {
  range: string
  columns: readonly { rel: number; label: string; hasFigures?: boolean }[]
  onCreate: (spec: PivotSpec) => void
  onClose: () => void
}

export function PivotDialog({ range, columns, onCreate, onClose }: PivotDialogProps) {
  const [rows, setRows] = useState(String(columns[0]?.rel ?? 0))
  const [across, setAcross] = useState('')
  const [values, setValues] = useState(String((columns.findLast(({ hasFigures }) => hasFigures) ?? columns.at(-1))?.rel ?? 0))
  const [agg, setAgg] = useState<PivotAggregate>('sum')
  const options = columns.map(({ rel, label }) => ({ value: String(rel), label }))
  const create = () => {
    const id = `pv-${newId()}`
    onCreate({ id, range, rowField: Number(rows), ...(across && { colField: Number(across) }), valueField: Number(values), agg })
    onClose()
  }
  return (
    <OfficeDialog title="Pivot table" width={400} onClose={onClose}>
      <div className={styles.form}>
        <p>Summarising {range} (first row is headers).</p>
        <div className={styles.fields}>
          <SelectField label="Rows" value={rows} onChange={setRows} options={options} />
          <SelectField label="Columns" value={across} onChange={setAcross} options={[{ value: '', label: '(none)' }, ...options]} />
          <SelectField label="Values" value={values} onChange={setValues} options={options} />
          <SelectField
            label="Summarise"
            value={agg}
            onChange={(next) => setAgg(next as PivotAggregate)}
            options={AGGREGATES.map((name) => ({ value: name, label: name }))}
          />
        </div>
        <div className={styles.actions}>
          <Button tone="primary" onClick={create}>
            Create pivot
          </Button>
        </div>
      </div>
    </OfficeDialog>
  )
}

function Connected({ onClose, props }: { onClose: () => void; props: Readonly<Record<string, unknown>> }) {
  const session = useSheetSession()
  const range = String(props.range)
  const { r1 = 0, c1 = 0, c2 = 0 } = parseRange(range) ?? {}
  const columns = Array.from({ length: c2 - c1 + 1 }, (_, rel) => {
    const c = c1 + rel
    const label = session.cellText(r1, c) || headerDisplayName(session.sheet.columns[c] ?? '', c) || `Column ${columnLetters(c)}`
    const first = session.cellText(r1 + 1, c)
    // "007" is a code: nobody adds up those.
    return { rel, label, hasFigures: (readAmount(first) ?? readTime(first)) !== undefined && !/^0\d/.test(first) }
  })
  return (
    <PivotDialog
      range={range}
      columns={columns}
      onCreate={(spec) => session.change((sheet) => ({ ...sheet, pivots: [...(sheet.pivots ?? []), { ...spec }] }))}
      onClose={onClose}
    />
  )
}
export const dialog: SheetDialog = { id: 'pivot', Dialog: Connected }
