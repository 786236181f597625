// The axis of a mirror or a slant: level, upright, or at an angle.
import type { DrawSettings } from '../../../../shared/draw/doc/types.ts'
import type { AxisChoice } from '../transform/prefs.ts'
import styles from './dialogs.module.css'
import { RadioRow } from './RadioRow.tsx'
import { UnitInput } from './UnitInput.tsx'

const AXES = [
  ['horizontal', 'Horizontal'],
  ['vertical', 'Vertical'],
  ['angle', 'Angle'],
] as const
export function axisAngle(axis: AxisChoice, angle: number): number {
  if (axis === 'horizontal') return 0
  return axis === 'vertical' ? 90 : angle
}

interface AxisFieldsProps {
  axis: AxisChoice
  angle: number
  settings: DrawSettings
  /** It is what the dialog is about. */
  isFirst?: boolean
  onAxis: (axis: AxisChoice) => void
  onAngle: (angle: number) => void
}
export function AxisFields({ axis, angle, settings, isFirst = false, onAxis, onAngle }: AxisFieldsProps) {
  return (
    <fieldset className={styles.axis}>
      <legend>Axis</legend>
      <RadioRow name="Axis" value={axis} options={AXES} onChange={onAxis} takesFocus={isFirst} />
      <UnitInput label="Axis angle" kind="deg" settings={settings} value={axisAngle(axis, angle)} onCommit={onAngle} />
    </fieldset>
  )
}
