// How lengths, angles and percentages are written in fields, and read from them.
import type { DrawSettings } from '../../../../shared/draw/doc/types.ts'
import { convertLength, evaluateUnitExpression } from '../../../../shared/draw/ops/units.ts'

export type UnitKind = 'length' | 'deg' | 'pct'
export interface UnitWords {
  write: (value: number) => string
  /** Not a number where it cannot be read. */
  read: (text: string) => number
}
const trimmed = (value: number, digits: number): string => String(Number(value.toFixed(digits)) || 0)

/** Lengths are kept in units of the drawing and written in its unit of measure. `current` is what percentages go by. */
export function unitWords(kind: UnitKind, { dpi, units: unit = 'px' }: DrawSettings, current: number | undefined): UnitWords {
  if (kind !== 'length') {
    return {
      write: (value) => trimmed(value, 2) + (kind === 'deg' ? '°' : '%'),
      read: (text) => evaluateUnitExpression(text, { unit: kind, current }) ?? Number.NaN,
    }
  }
  const own = (value: number) => convertLength(value, 'px', unit, dpi)
  return {
    write: (value) => (unit === 'px' ? trimmed(value, Math.abs(value) < 100 ? 2 : 1) : `${trimmed(own(value), 3)} ${unit}`),
    read: (text) =>
      convertLength(
        evaluateUnitExpression(text, { unit, dpi, current: current === undefined ? undefined : own(current) }) ?? Number.NaN,
        unit,
        'px',
        dpi,
      ),
  }
}
