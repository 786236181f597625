// Rules for what may stand in cells.
import { useState } from 'react'
import { readNumber } from '../../../../shared/cellValues.ts'
import { newId } from '../../../../shared/newId.ts'
import type { ValidationRule } from '../../../../shared/sheets/body.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { OfficeDialog, useDocumentAround } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import type { SheetDialog } from '../editor/parts.ts'
import { sheetOf, useSheet, useSheetSession } from '../editor/session.ts'
import { OPERATORS } from './conditionalFormat.dialog.tsx'
import { RuleList } from './RuleList.tsx'
import styles from './rules.module.css'
import { submitTo } from './submitTo.ts'

type Rule = ValidationRule['rule']
type NumberOp = Extract<Rule, { kind: 'number' }>['op']
const NUMBER_OPS: readonly NumberOp[] = ['between', 'gt', 'lt', 'ge', 'le', 'eq']
const KINDS: readonly { kind: Rule['kind']; label: string }[] = [
  { kind: 'list', label: 'List of items (dropdown)' },
  { kind: 'number', label: 'Number' },
  { kind: 'textNotEmpty', label: 'Text, not empty' },
]

function describe({ rule, strict }: ValidationRule): string {
  const words =
    rule.kind === 'list'
      ? `List: ${rule.values.join(', ')}`
      : rule.kind === 'textNotEmpty'
        ? 'Must not be empty'
        : `Number ${(OPERATORS[rule.op] ?? rule.op).toLowerCase()} ${rule.value}${rule.value2 === undefined ? '' : ` – ${rule.value2}`}`
  return strict ? `${words} (strict)` : words
}

interface DataValidationDialogProps {
  range: string
  validations: readonly ValidationRule[]
  onAdd: (rule: ValidationRule) => void
  onRemove: (id: string) => void
  onClose: () => void
}

export function DataValidationDialog({ range, validations, onAdd, onRemove, onClose }: DataValidationDialogProps) {
  const [kind, setKind] = useState<Rule['kind']>('list')
  const [items, setItems] = useKeptWords(`items for ${range} ${useDocumentAround()}`, '')
  const [op, setOp] = useState<NumberOp>('between')
  const [value, setValue] = useState('')
  const [value2, setValue2] = useState('')
  const [strict, setStrict] = useState(true)

  const build = (): Rule | null => {
    if (kind === 'textNotEmpty') return { kind }
    if (kind === 'list') {
      const values = items
        .split(',')
        .map((item) => item.trim())
        .filter(Boolean)
      return values.length ? { kind, values } : null
    }
    const [first, second] = [value, value2].map((text) => readNumber(text, regionOf()))
    const hasSecond = op === 'between' && value2.trim() !== ''
    if (typeof first !== 'number' || (hasSecond && typeof second !== 'number')) return null
    return { kind: 'number', op, value: first, ...(hasSecond && typeof second === 'number' && { value2: second }) }
  }
  const add = () => {
    const rule = build()
    if (!rule) return
    onAdd({ id: `dv-${newId()}`, range, rule, ...(strict && { strict: true }) })
    setItems('')
    setValue('')
    setValue2('')
  }
  const field = (label: string, placeholder: string, now: string, change: (text: string) => void) => (
    <input
      type="text"
      className="zv-field"
      aria-label={label}
      placeholder={placeholder}
      value={now}
      onChange={(event) => change(event.target.value)}
    />
  )
  return (
    <OfficeDialog title="Data validation" width={460} onClose={onClose}>
      <form className={styles.form} onSubmit={submitTo(add)}>
        <p>Applies to {range}.</p>
        <select className="zv-field" aria-label="Kind" value={kind} onChange={(event) => setKind(event.target.value as Rule['kind'])}>
          {KINDS.map((one) => (
            <option key={one.kind} value={one.kind}>
              {one.label}
            </option>
          ))}
        </select>
        {kind === 'list' && field('Items', 'Comma-separated, e.g. Open, In progress, Done', items, setItems)}
        {kind === 'number' && (
          <div className={styles.row}>
            <select className="zv-field" aria-label="Condition" value={op} onChange={(event) => setOp(event.target.value as NumberOp)}>
              {NUMBER_OPS.map((code) => (
                <option key={code} value={code}>
                  {OPERATORS[code]}
                </option>
              ))}
            </select>
            {field('Value', 'value', value, setValue)}
            {op === 'between' && field('Second value', 'and', value2, setValue2)}
          </div>
        )}
        <div className={styles.row}>
          <Check label="Reject invalid entries" checked={strict} onChange={setStrict} />
        </div>
        <div className={styles.actions}>
          <Button tone="primary" disabled={!build()} type="submit">
            Add rule
          </Button>
        </div>
        <RuleList rules={validations.map((one) => ({ id: one.id, range: one.range, words: describe(one) }))} onRemove={onRemove} />
      </form>
    </OfficeDialog>
  )
}

function Connected({ onClose, props }: { onClose: () => void; props: Readonly<Record<string, unknown>> }) {
  const session = useSheetSession()
  const validations = useSheet(({ body }) => sheetOf(body).validations)
  return (
    <DataValidationDialog
      range={String(props.range)}
      validations={validations ?? []}
      onAdd={(rule) => session.change((sheet) => ({ ...sheet, validations: [...(sheet.validations ?? []), rule] }))}
      onRemove={(id) => session.change((sheet) => ({ ...sheet, validations: (sheet.validations ?? []).filter((rule) => rule.id !== id) }))}
      onClose={onClose}
    />
  )
}
export const dialog: SheetDialog = { id: 'dataValidation', Dialog: Connected }
