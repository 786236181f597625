// A block of cells in the forms of other places: what it shows, under its number formats.
import { regionOf, writeRows } from '../../sheets/region.ts'
import type { CellsBody } from '../cells/block.ts'
import { evaluatePastedBlock } from '../cells/evaluateBlock.ts'
import { cellsTable, filledCells, shownRows } from '../cells/look.ts'
import { renderCellsSvg } from '../cells/picture.ts'
import { type ClipboardForm, form, markdownTableOfTexts } from '../forms.ts'
import { joinLosses, lossesOf, outsideFormulas } from '../losses.ts'
import { guessHeaderRow, writeTextRows } from '../textRows.ts'

/** `values`: what the cells showed where they were copied. */
export function cellForms(body: CellsBody, values?: readonly (readonly string[])[]): ClipboardForm[] {
  // The native form comes first and names no losses; the rest are added behind it.
  const forms: ClipboardForm[] = [form('native', body)]
  const hasFormulas = body.rows.some((row) => row.some((text) => text.trimStart().startsWith('=')))
  // Formulas are worked out only when the caller has no values from the place of copying.
  const computed = !values && hasFormulas ? evaluatePastedBlock(body) : null
  const shown = filledCells(shownRows(body, values ?? computed?.values ?? body.rows))
  // Rows that are no part of a sheet are as people wrote them.
  const rows = body.origin ? writeRows(shown, regionOf()) : shown
  // Without a cell in the first row there is nothing to show, and the native form stands alone.
  if (!rows[0]?.length) return forms
  const header = guessHeaderRow(rows)
  // A number format is no look to lose, since the shown texts already carry it. Any other key
  // counts.
  const hasLooks = Object.values(body.formats ?? {}).some(
    (format) => typeof format === 'object' && format !== null && Object.keys(format).some((key) => key !== 'numFmt'),
  )
  const asValues = lossesOf([hasFormulas && 'formulasValues'])
  const outside = computed?.outside ? [outsideFormulas(computed.outside)] : []
  // For the forms that hold bare texts. The table of nodes is built with the body at hand and
  // names only the losses about formulas.
  const plain = joinLosses(
    asValues,
    outside,
    lossesOf([hasLooks && 'cellFormatting', !!body.merges?.length && 'mergedSplit', !!body.validations?.length && 'validation']),
  )
  forms.push(
    form('rows', { rows, header }, plain),
    form('docNodes', [cellsTable({ rows, header, body })], joinLosses(asValues, outside)),
    form('markdown', markdownTableOfTexts(rows), plain),
  )
  // There may be no picture; if there is one, it brings its own losses.
  const picture = renderCellsSvg(rows, body)
  if (picture) forms.push(form('svg', picture.value, joinLosses(asValues, outside, picture.lossy)))
  forms.push(form('text', writeTextRows(rows), plain))
  return forms
}
