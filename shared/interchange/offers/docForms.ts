// Rich text in the forms of other places.
import { type ClipboardForm, type DocNode, form } from '../forms.ts'
import { lossesOf } from '../losses.ts'
import { nodesToMarkdown } from '../markdown/write.ts'
import { extractFirstTable, plainTextOfNodes, rowsOfNodes, tallyDocContent } from '../nodes.ts'
import { guessHeaderRow } from '../textRows.ts'

/** Marks that Markdown has signs for. */
const WRITTEN = new Set(['bold', 'italic', 'strike', 'code', 'link'])

/** What a text without any looks does not tell, the worst first. */
export function lossesOfPlainText(nodes: readonly DocNode[]): string[] {
  const { images, tables, other, marks, headings, lists, quotes, codeBlocks } = tallyDocContent(nodes)
  return lossesOf([
    images > 0 && 'pictures',
    other.size > 0 && 'embeds',
    tables > 0 && 'tablesAsLines',
    marks.size + headings + lists + quotes + codeBlocks > 0 && 'stylesPlain',
  ])
}

/** What cells cannot hold. Colours and fonts come along with every copy from a page, and nobody misses them. */
export function lossesInCells(nodes: readonly DocNode[]): string[] {
  const { marks, headings, lists, quotes, codeBlocks, images, other } = tallyDocContent(nodes)
  const looks = [...marks].filter((mark) => mark !== 'textStyle').length + headings + lists + quotes + codeBlocks
  return lossesOf([looks > 0 && 'formatting', images > 0 && 'pictures', other.size > 0 && 'embeds'])
}

export function docForms(nodes: readonly DocNode[]): ClipboardForm[] {
  if (!nodes.length) return []
  const tally = tallyDocContent(nodes)
  const hasOther = tally.other.size > 0
  const text = plainTextOfNodes(nodes)
  const forms: ClipboardForm[] = [
    form('docNodes', [...nodes]),
    form(
      'markdown',
      nodesToMarkdown(nodes),
      lossesOf([[...tally.marks].some((mark) => !WRITTEN.has(mark)) && 'someStyles', hasOther && 'embeds']),
    ),
    form('text', text, lossesOfPlainText(nodes)),
  ]
  const table = extractFirstTable(nodes)
  if (table?.rows.length) {
    const { rows, header, spans } = table
    const isAlone = tally.tables === 1 && nodes.every((node) => node.type === 'table' || !rowsOfNodes([node]).length)
    const lossy = lossesOf(['formatting', !isAlone && 'firstTableOnly', spans && 'mergedSplit'])
    forms.push(form('rows', { rows, header: header || guessHeaderRow(rows) }, lossy))
  } else if (text) {
    const rows = rowsOfNodes(nodes)
    forms.push(form('rows', { rows, header: false }, lossesInCells(nodes)))
  }
  return forms
}
