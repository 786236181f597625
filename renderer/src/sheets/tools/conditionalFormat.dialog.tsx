// Rules that paint cells by what they show.
import { useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import type { ConditionalRule } from '../../../../shared/sheets/body.ts'
import { regionOf, settleTyped } from '../../../../shared/sheets/typedText.ts'
import { OfficeDialog } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import type { SheetDialog } from '../editor/parts.ts'
import { sheetOf, useSheet, useSheetSession } from '../editor/session.ts'
import { HIGH_COLOUR, LOW_COLOUR } from '../grid/colours.ts'
import { RuleList } from './RuleList.tsx'
import styles from './rules.module.css'
import { submitTo } from './submitTo.ts'

type Style = 'compare' | 'colorScale' | 'dataBar' | 'iconSet'
const STYLES: readonly { value: Style; label: string }[] = [
  { value: 'compare', label: 'Compare' },
  { value: 'colorScale', label: 'Colour scale' },
  { value: 'dataBar', label: 'Data bar' },
  { value: 'iconSet', label: 'Icons' },
]
export const OPERATORS: Readonly<Record<ConditionalRule['op'], string>> = {
  gt: 'Greater than',
  lt: 'Less than',
  ge: 'At least',
  le: 'At most',
  eq: 'Equal to',
  ne: 'Not equal to',
  between: 'Between',
  contains: 'Contains',
  notEmpty: 'Not empty',
}
const FILLS = ['#fecaca', '#fed7aa', '#fde68a', '#bbf7d0', '#a5f3fc', '#bfdbfe', '#ddd6fe', '#fbcfe8'] as const
const ICONS: readonly { value: NonNullable<ConditionalRule['iconSet']>; label: string }[] = [
  { value: 'arrows', label: '↑ → ↓' },
  { value: 'traffic', label: '● ● ●' },
  { value: 'triangles', label: '▲ ◆ ▼' },
]

function describe(rule: ConditionalRule): string {
  if (rule.kind === 'colorScale') return 'Colour scale'
  if (rule.kind === 'dataBar') return 'Data bar'
  if (rule.kind === 'iconSet') return `Icon set (${rule.iconSet ?? 'arrows'})`
  return OPERATORS[rule.op] + (rule.value ? ` ${rule.value}` : '') + (rule.value2 ? ` – ${rule.value2}` : '')
}
function swatchOf({ kind, minColor = LOW_COLOUR, maxColor = HIGH_COLOUR, barColor, bg }: ConditionalRule): string | undefined {
  if (kind === 'colorScale') return `linear-gradient(to right, ${minColor}, ${maxColor})`
  return kind === 'dataBar' ? barColor : bg
}

interface ConditionalFormatDialogProps {
  range: string
  rules: readonly ConditionalRule[]
  onAdd: (rule: ConditionalRule) => void
  onRemove: (id: string) => void
  onClose: () => void
}

export function ConditionalFormatDialog({ range, rules, onAdd, onRemove, onClose }: ConditionalFormatDialogProps) {
  const [style, setStyle] = useState<Style>('compare')
  const [op, setOp] = useState<ConditionalRule['op']>('gt')
  const [value, setValue] = useState('')
  const [value2, setValue2] = useState('')
  const [bg, setBg] = useState<string>(FILLS[0])
  const [bold, setBold] = useState(false)
  const [low, setLow] = useState(LOW_COLOUR)
  const [middle, setMiddle] = useState('#ffeb84')
  const [high, setHigh] = useState(HIGH_COLOUR)
  const [three, setThree] = useState(false)
  const [barColor, setBarColor] = useState(HIGH_COLOUR)
  const [iconSet, setIconSet] = useState<NonNullable<ConditionalRule['iconSet']>>('arrows')

  // Blank cells can be equal to nothing; no other comparison with it ever holds here, and in a workbook each number is less.
  const needed = op === 'notEmpty' || op === 'eq' || op === 'ne' ? [] : op === 'between' ? [value, value2] : [value]
  const isReady = style !== 'compare' || needed.every((text) => text.trim())

  const add = () => {
    const base = { id: `cf-${newId()}`, range }
    const rule: ConditionalRule = {
      compare: () => ({
        ...base,
        op,
        // As cells keep it: the rule is read by people of other regions too.
        ...(op !== 'notEmpty' && { value: settleTyped(value, regionOf()) }),
        ...(op === 'between' && { value2: settleTyped(value2, regionOf()) }),
        bg,
        ...(bold && { bold }),
      }),
      colorScale: () => ({
        ...base,
        kind: 'colorScale' as const,
        op: 'notEmpty' as const,
        minColor: low,
        maxColor: high,
        ...(three && { midColor: middle }),
      }),
      dataBar: () => ({ ...base, kind: 'dataBar' as const, op: 'notEmpty' as const, barColor }),
      iconSet: () => ({ ...base, kind: 'iconSet' as const, op: 'notEmpty' as const, iconSet }),
    }[style]()
    onAdd(rule)
    setValue('')
    setValue2('')
  }
  const colour = (label: string, now: string, change: (colour: string) => void) => (
    <label>
      {label}
      <input type="color" value={now} onChange={(event) => change(event.target.value)} />
    </label>
  )

  return (
    <OfficeDialog title="Conditional formatting" width={460} onClose={onClose}>
      <form className={styles.form} onSubmit={submitTo(add)}>
        <p>Applies to {range}. Cells whose value matches the rule are painted.</p>
        <Segmented label="Style" value={style} options={STYLES} onChange={setStyle} />
        {style === 'compare' && (
          <>
            <div className={styles.row}>
              <select className="zv-field" aria-label="Condition" value={op} onChange={(event) => setOp(event.target.value as typeof op)}>
                {Object.entries(OPERATORS).map(([code, label]) => (
                  <option key={code} value={code}>
                    {label}
                  </option>
                ))}
              </select>
              {op !== 'notEmpty' && (
                <input
                  type="text"
                  className="zv-field"
                  aria-label="Value"
                  placeholder="value"
                  value={value}
                  onChange={(event) => setValue(event.target.value)}
                />
              )}
              {op === 'between' && (
                <input
                  type="text"
                  className="zv-field"
                  aria-label="Second value"
                  placeholder="and"
                  value={value2}
                  onChange={(event) => setValue2(event.target.value)}
                />
              )}
            </div>
            <div className={styles.row}>
              Fill
              <span className={styles.swatches}>
                {FILLS.map((fill) => (
                  <button
                    key={fill}
                    type="button"
                    aria-label={`Fill ${fill}`}
                    aria-pressed={fill === bg}
                    style={{ background: fill }}
                    onClick={() => setBg(fill)}
                  />
                ))}
              </span>
              <Check label="Bold" checked={bold} onChange={setBold} />
            </div>
          </>
        )}
        {style === 'colorScale' && (
          <div className={styles.row}>
            {colour('Low ', low, setLow)}
            {three && colour('Mid ', middle, setMiddle)}
            {colour('High ', high, setHigh)}
            <Check label=" 3-colour" checked={three} onChange={setThree} />
          </div>
        )}
        {style === 'dataBar' && <div className={styles.row}>{colour('Bar colour', barColor, setBarColor)}</div>}
        {style === 'iconSet' && <Segmented label="Icons" value={iconSet} options={ICONS} onChange={setIconSet} />}
        <div className={styles.actions}>
          <Button tone="primary" disabled={!isReady} type="submit">
            Add rule
          </Button>
        </div>
        <RuleList
          rules={rules.map((rule) => ({ id: rule.id, range: rule.range, words: describe(rule), swatch: swatchOf(rule) }))}
          onRemove={onRemove}
        />
      </form>
    </OfficeDialog>
  )
}

function Connected({ onClose, props }: { onClose: () => void; props: Readonly<Record<string, unknown>> }) {
  const session = useSheetSession()
  const rules = useSheet(({ body }) => sheetOf(body).condRules)
  return (
    <ConditionalFormatDialog
      range={String(props.range)}
      rules={rules ?? []}
      onAdd={(rule) => session.change((sheet) => ({ ...sheet, condRules: [...(sheet.condRules ?? []), rule] }))}
      onRemove={(id) => session.change((sheet) => ({ ...sheet, condRules: (sheet.condRules ?? []).filter((rule) => rule.id !== id) }))}
      onClose={onClose}
    />
  )
}
export const dialog: SheetDialog = { id: 'conditionalFormat', Dialog: Connected }
