// The point of the selection that stays where it is, out of nine.
import { useId } from 'react'
import { REF_POINTS, type RefPoint } from '../transform/prefs.ts'
import styles from './controls.module.css'

const NAMES: Readonly<Record<RefPoint, string>> = {
  tl: 'top left',
  t: 'top',
  tr: 'top right',
  l: 'left',
  c: 'centre',
  r: 'right',
  bl: 'bottom left',
  b: 'bottom',
  br: 'bottom right',
}

interface PickerProps {
  value: RefPoint
  onChange: (point: RefPoint) => void
  disabledReason?: string | undefined
  /** Small, as in a strip. */
  compact?: boolean
}
export function ReferencePointPicker({ value, onChange, disabledReason, compact = false }: PickerProps) {
  const name = useId()
  return (
    <div role="radiogroup" aria-label="Reference point" className={compact ? styles.smallPoints : styles.points}>
      {REF_POINTS.map((point) => {
        const label = `Reference point: ${NAMES[point]}`
        return (
          <input
            key={point}
            type="radio"
            name={name}
            checked={point === value}
            aria-label={label}
            data-tip={disabledReason ? `${label} — ${disabledReason}` : label}
            disabled={disabledReason !== undefined}
            // In a strip the keys stay with the artwork.
            onMouseDown={(event) => compact && event.preventDefault()}
            onChange={() => onChange(point)}
          />
        )
      })}
    </div>
  )
}
