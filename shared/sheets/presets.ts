// The number formats that the sheet's commands offer, in the order of the menu.
import type { NumberFormat } from './body.ts'

export interface NumberFormatPreset {
  id: string
  label: string
  barLabel: string
  format: NumberFormat
}

export const NUMBER_FORMAT_PRESETS: readonly NumberFormatPreset[] = [
  { id: 'sheet-numfmt-general', label: 'Number format: automatic', barLabel: 'Automatic', format: { kind: 'general' } },
  {
    id: 'sheet-numfmt-number',
    label: 'Number format: number',
    barLabel: 'Number',
    format: { kind: 'number', decimals: 2, thousands: true },
  },
  { id: 'sheet-numfmt-percent', label: 'Number format: percent', barLabel: 'Percent', format: { kind: 'percent', decimals: 0 } },
  {
    id: 'sheet-numfmt-currency',
    label: 'Number format: currency',
    barLabel: 'Currency',
    format: { kind: 'currency', decimals: 2, symbol: '$' },
  },
  { id: 'sheet-numfmt-date', label: 'Number format: date', barLabel: 'Date', format: { kind: 'date', pattern: 'YYYY-MM-DD' } },
]
