// What other editors, pages and programs hand over, as cells.
import { type ClipboardForm, type DocNode, pickBestForm } from '../../../../shared/interchange/forms.ts'
import { splitTextRows } from '../../../../shared/interchange/textRows.ts'
import type { CellsBody } from '../tools/cellsPayload.ts'

export type Arriving = { block: CellsBody } | { rows: string[][] }

function textOf({ type, text, content = [] }: DocNode): string {
  if (type === 'hardBreak') return '\n'
  return text ?? content.map(textOf).join(content.some((child) => child.type === 'paragraph') ? '\n' : '')
}

const HOLDERS = new Set(['bulletList', 'orderedList', 'taskList', 'listItem', 'taskItem', 'blockquote', 'callout'])

/** A table keeps its rows; every other line is a row of one cell. */
export function rowsOfNodes(nodes: readonly DocNode[]): string[][] {
  return nodes.flatMap((node): string[][] => {
    const { type, content = [] } = node
    if (type === 'table') return content.map((row) => (row.content ?? []).map((cell) => textOf(cell).trim()))
    if (HOLDERS.has(type)) return rowsOfNodes(content)
    const text = textOf(node).trim()
    return text ? [[text]] : []
  })
}

/** Null when there is nothing that cells could hold: pictures, and links that lead only within this window. */
export function arrivingCells(forms: readonly ClipboardForm[]): Arriving | null {
  for (const one of forms) if (one.kind === 'native' && one.value.kind === 'sheet') return { block: one.value }
  const best = pickBestForm(forms, ['rows', 'docNodes', 'text', 'markdown', 'link'])
  let rows: string[][] = []
  if (best?.kind === 'rows') rows = best.value.rows
  else if (best?.kind === 'docNodes') rows = rowsOfNodes(best.value)
  else if (best?.kind === 'link') rows = /^(?:https?|mailto):/i.test(best.value.href) ? [[best.value.href]] : []
  else if (best) rows = splitTextRows(best.value)
  return rows.length ? { rows } : null
}
