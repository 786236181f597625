// How the cells of a copied table look, as far as it is meant: a page writes its own ink and paper on every cell as well.
import { isNumeric } from '../../../../shared/interchange/cells/look.ts'
import type { CellFormat } from '../../../../shared/sheets/body.ts'

/** Null for black, white and the greys between them, which are no more than the page they stood on. */
function tintOf(colour: string | null | undefined): string | null {
  const hex = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(colour ?? '')
  const rgb = /^rgb\((\d+),\s*(\d+),\s*(\d+)\)$/.exec(colour ?? '')
  const parts = hex ? hex.slice(1).map((part) => Number.parseInt(part, 16)) : rgb ? rgb.slice(1).map(Number) : []
  if (parts.length < 3 || Math.max(...parts) - Math.min(...parts) < 24) return null
  return `#${parts.map((part) => part.toString(16).padStart(2, '0')).join('')}`
}

export function looksOfCell(cell: HTMLTableCellElement): CellFormat | null {
  const words = (cell.textContent ?? '').trim()
  const within = (tags: string) => [...cell.querySelectorAll<HTMLElement>(tags)].some((one) => (one.textContent ?? '').trim() === words)
  const weight = cell.style.fontWeight
  // Figures stand on the right by themselves.
  const side = cell.style.textAlign || cell.getAttribute('align')
  const bg = tintOf(cell.style.backgroundColor || cell.getAttribute('bgcolor'))
  const color = tintOf(cell.style.color || cell.querySelector('font')?.getAttribute('color'))
  const format: CellFormat = {
    ...(words && (weight === 'bold' || Number(weight) >= 600 || within('b, strong')) && { bold: true }),
    ...(words && (cell.style.fontStyle === 'italic' || within('i, em')) && { italic: true }),
    ...(words && within('u') && { underline: true }),
    ...(bg && { bg }),
    ...(color && { color }),
    ...((side === 'center' || (side === 'right' && !isNumeric(words))) && { align: side }),
  }
  return Object.keys(format).length ? format : null
}
