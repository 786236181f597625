// Fields of the panels: a short name before, a number or a choice behind it.
import { type ReactNode, useEffect, useState } from 'react'
import { evaluateUnitExpression } from '../../../../shared/draw/ops/units.ts'
import { undoBesideWork, useTypedFigure } from '../../editorKit/index.ts'
import styles from './panels.module.css'

interface NumberFieldProps {
  label: string
  value: number
  min?: number
  max?: number
  step?: number
  disabled?: boolean
  /** What an empty field means. */
  empty?: number
  /** It is a length: "3mm" can be typed too. */
  pixelsPerInch?: number
  onChange: (value: number) => void
}

export function NumberField({
  label,
  value,
  min = 0,
  max = 10_000,
  step = 1,
  disabled,
  empty = 0,
  pixelsPerInch,
  onChange,
}: NumberFieldProps) {
  const shown = String(Math.round(value * 100) / 100)
  const [text, setText] = useState(shown)
  useEffect(() => setText(shown), [shown])
  const commit = () => {
    const words = text.trim()
    const typed =
      pixelsPerInch === undefined
        ? Number(words.replace(',', '.'))
        : evaluateUnitExpression(words, { unit: 'px', dpi: pixelsPerInch, current: value })
    // What cannot be read changes nothing.
    const read = typed !== undefined && Number.isFinite(typed) ? Math.min(max, Math.max(min, Math.round(typed * 100) / 100)) : value
    const next = words ? read : empty
    setText(String(next))
    if (next !== value) onChange(next)
  }
  const field = useTypedFigure(commit, () => setText(shown))
  return (
    <label className={styles.number}>
      {label}
      <input
        {...field}
        className="zv-field"
        inputMode="decimal"
        value={text}
        disabled={disabled}
        onChange={(event) => setText(event.target.value)}
        onFocus={(event) => event.target.select()}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (text === shown && undoBesideWork(event.nativeEvent, true)) return
          const by = { ArrowUp: step, ArrowDown: -step }[event.key]
          if (event.key === 'Enter') commit()
          else if (by) {
            event.preventDefault()
            onChange(Math.min(max, Math.max(min, Math.round((value + by) * 100) / 100)))
          }
        }}
      />
    </label>
  )
}

export const Part = ({ title, action, children }: { title: string; action?: ReactNode; children: ReactNode }) => (
  <section className={styles.part} aria-label={title}>
    <header>
      <h3>{title}</h3>
      {action}
    </header>
    {children}
  </section>
)
