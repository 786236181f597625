// Whatever arrives, as cells.
import { pickBestForm, type RowsForm } from '../forms.ts'
import { joinLosses } from '../losses.ts'
import { rowsOfNodes } from '../nodes.ts'
import { lossesInCells } from '../offers/docForms.ts'
import { splitTextRows } from '../textRows.ts'
import { explainInsertRefusal, noPicturesInCells } from './refusals.ts'
import type { Conversion, Converted } from './types.ts'

export const toSheet: Conversion<'sheet'> = ({ body, forms, verb }) => {
  const made = (rows: readonly (readonly string[])[], lossy: readonly string[], looks?: RowsForm['looks']): Converted<'sheet'> =>
    rows.length
      ? { ok: true, body: { kind: 'sheet', rows: rows.map((row) => [...row]), ...looks }, lossy: [...lossy] }
      : explainInsertRefusal(body, 'sheet', verb)
  if (body?.kind === 'sheet')
    return { ok: true, body: structuredClone(body), lossy: [...(forms.find(({ kind }) => kind === 'native')?.lossy ?? [])] }
  if (body?.kind === 'widget' && body.widgetKind === 'image') return noPicturesInCells()
  // A text with a table among its words keeps them all; a picture of shapes has nothing that cells could hold but its words.
  const best = pickBestForm(forms, ['rows', 'docNodes', 'text', 'markdown', 'link'])
  const isDrawn = body?.kind === 'diagram' || body?.kind === 'draw' || forms.some(({ kind }) => kind === 'image' || kind === 'svg')
  if (!best) return isDrawn ? noPicturesInCells() : explainInsertRefusal(body, 'sheet', verb)
  switch (best.kind) {
    case 'rows':
      return made(best.value.rows, best.lossy, best.value.looks)
    case 'docNodes': {
      const rows = rowsOfNodes(best.value)
      return !rows.length && isDrawn ? noPicturesInCells() : made(rows, joinLosses(best.lossy, lossesInCells(best.value)))
    }
    case 'link':
      return made(/^(?:https?|mailto):/i.test(best.value.href) ? [[best.value.href]] : [], best.lossy)
    default:
      return made(best.value.trim() ? splitTextRows(best.value) : [], best.lossy)
  }
}
