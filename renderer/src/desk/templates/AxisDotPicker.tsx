// Five dots for how much of something: one press sets the level.
import { join } from '../../lib/kit/join.ts'
import styles from './NodeDetailsDialog.module.css'

export interface AxisDotPickerProps {
  label: string
  hint?: string
  /** 1 to 5. */
  value: number
  onChange: (level: number) => void
}

export function AxisDotPicker({ label, hint, value, onChange }: AxisDotPickerProps) {
  return (
    <fieldset className={styles.axis}>
      <legend>{label}</legend>
      <div className={styles.dots}>
        {[1, 2, 3, 4, 5].map((level) => (
          <button
            key={level}
            type="button"
            aria-label={`${label} level ${level}`}
            aria-pressed={level === value}
            className={join('axis-dot', level <= value ? 'axis-dot-filled' : 'axis-dot-empty')}
            onClick={() => onChange(level)}
          />
        ))}
      </div>
      {hint && <p title={hint}>{hint}</p>}
    </fieldset>
  )
}
