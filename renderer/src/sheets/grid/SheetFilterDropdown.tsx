// The values of one column, with a tick for each that shows. A column may hold a hundred thousand of them: only those in view are drawn.
import { useRef, useState } from 'react'
import { Check } from '../../lib/kit/Check.tsx'
import styles from './filter.module.css'

const ROW = 28
const HEIGHT = 280

interface SheetFilterDropdownProps {
  values: readonly string[]
  labelOf: (value: string) => string
  hidden: readonly string[]
  onApply: (hidden: string[]) => void
}

export function SheetFilterDropdown({ values, labelOf, hidden, onApply }: SheetFilterDropdownProps) {
  const list = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState(0)
  const off = new Set(hidden)
  const from = Math.max(0, Math.floor(top / ROW) - 4)
  const toggle = (value: string) => onApply(off.has(value) ? hidden.filter((one) => one !== value) : [...hidden, value])
  return (
    <div className={styles.filter}>
      <header>
        <button type="button" onClick={() => onApply([])}>
          Select all
        </button>
        <button type="button" onClick={() => onApply([...values])}>
          Clear
        </button>
      </header>
      <div
        ref={list}
        className={styles.values}
        style={{ height: Math.min(HEIGHT, values.length * ROW) }}
        onScroll={(event) => setTop(event.currentTarget.scrollTop)}
      >
        <div style={{ height: values.length * ROW }}>
          {values.slice(from, from + HEIGHT / ROW + 8).map((value, index) => (
            <div key={value} className={styles.value} style={{ top: (from + index) * ROW, height: ROW }}>
              <Check checked={!off.has(value)} onChange={() => toggle(value)} label={value ? labelOf(value) : '(blanks)'} />
            </div>
          ))}
        </div>
      </div>
    </div>
  )
}
