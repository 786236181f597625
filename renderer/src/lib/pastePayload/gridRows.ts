// What a grid of plain texts takes from a copy: cells as they were shown, and each line of a text in a row of its own.
import { convertOfferTo } from '../../../../shared/interchange/paste/convert.ts'
import { looksTabular, splitTextRows } from '../../../../shared/interchange/textRows.ts'
import { type ClipboardInput, offerOf } from './clipboardForms.ts'
import { tellInsert } from './insertOffer.ts'

/** Empty when nothing of it fits, which the user has been told. */
export async function gridRowsOf(input: ClipboardInput): Promise<string[][]> {
  const { text, html, own = {} } = input
  const isOwn = Object.values(own).some(Boolean)
  // Text wins: it is what the user sees copied, and a page wraps it into tables of its own.
  const isFormatted = !!html && text.trim().includes('\n') && !looksTabular(text)
  if (!isOwn && text && !isFormatted) return splitTextRows(text)
  const offer = await offerOf(input)
  // The cells themselves hold formulas, which only a sheet works out.
  const converted = convertOfferTo(
    { ...offer, forms: offer.forms.filter((one) => one.kind !== 'native' || one.value.kind === 'widget') },
    'sheet',
  )
  tellInsert(converted.ok ? { ok: true, lossy: converted.lossy } : converted)
  return converted.ok ? converted.body.rows.map((row) => row.map(String)) : []
}
