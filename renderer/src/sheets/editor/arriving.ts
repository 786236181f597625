// What other editors, pages and programs hand over, as cells.
import type { CellsBody } from '../../../../shared/interchange/cells/block.ts'
import type { ClipboardForm } from '../../../../shared/interchange/forms.ts'
import { toSheet } from '../../../../shared/interchange/paste/toSheet.ts'

export type Arriving = { block: CellsBody } | { rows: string[][] }

/** Null when there is nothing that cells could hold: pictures, and links that lead only within this window. */
export function arrivingCells(forms: readonly ClipboardForm[]): Arriving | null {
  const native = forms.find((one) => one.kind === 'native')
  const body = native?.kind === 'native' ? native.value : undefined
  const converted = toSheet({ body, forms, verb: 'drop' })
  if (!converted.ok) return null
  return body?.kind === 'sheet' ? { block: converted.body } : { rows: converted.body.rows }
}
