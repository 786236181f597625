// Rich text as the paragraphs of a text box: headings and marked words keep their weight, lists their signs.
import type { DocNode } from '../interchange/forms.ts'
import { cellsOfTable } from '../interchange/nodes.ts'
import type { ListStyle, Paragraph, SlideTheme, TextRun } from './types.ts'

const LISTS: Readonly<Record<string, ListStyle>> = { bulletList: 'bullet', taskList: 'bullet', orderedList: 'number' }
const HEADING_SCALE = [1.5, 1.25, 1.1]

interface Look {
  fontSize: number
  color: string
  bold?: boolean
}

function runsOf({ content = [] }: DocNode, look: Look): TextRun[] {
  return content.flatMap((node): TextRun[] => {
    if (node.type === 'hardBreak') return [{ ...look, text: '\n' }]
    if (node.type !== 'text') return node.content ? runsOf(node, look) : []
    const has = (name: string) => node.marks?.some(({ type }) => type === name) === true
    if (has('deletion')) return []
    return [
      {
        ...look,
        text: node.text ?? '',
        ...(has('bold') && { bold: true }),
        ...(has('italic') && { italic: true }),
        ...(has('underline') && { underline: true }),
      },
    ]
  })
}

function withNumber([first, ...rest]: readonly Paragraph[], number: string, level: number): Paragraph[] {
  if (!first) return []
  const [run, ...more] = first.runs
  const runs = run ? [{ ...run, text: number + run.text }, ...more] : []
  return [{ ...first, runs, ...(level > 0 && { bulletLevel: level }) }, ...rest]
}

export function paragraphsOfNodes(nodes: readonly DocNode[], { bodyStyle, textColor }: SlideTheme): Paragraph[] {
  const plain: Look = { fontSize: bodyStyle.fontSize, color: textColor }
  const visit = (node: DocNode, list: ListStyle | undefined, level: number): Paragraph[] => {
    const { type, content = [], attrs } = node
    if (type === 'paragraph' || type === 'heading' || type === 'codeBlock') {
      const scale = type === 'heading' ? (HEADING_SCALE[Number(attrs?.level ?? 1) - 1] ?? 1) : 1
      const look = type === 'heading' ? { ...plain, fontSize: Math.round(plain.fontSize * scale), bold: true } : plain
      const runs = runsOf(node, look)
      const align = attrs?.textAlign
      return [
        {
          runs: runs.length ? runs : [{ ...look, text: '' }],
          align: align === 'center' || align === 'right' || align === 'justify' ? align : 'left',
          ...(list && { listStyle: list, ...(level > 1 && { bulletLevel: level - 1 }) }),
        },
      ]
    }
    // Whoever copies some cells has rows without their table.
    if (type === 'table' || type === 'tableRow') {
      const textOf = (cell: DocNode) =>
        runsOf(cell, plain)
          .map((run) => run.text)
          .join('')
      return cellsOfTable(type === 'table' ? content : [node], textOf).map((cells) => ({
        runs: [{ ...plain, text: cells.join('\t') }],
        align: 'left',
      }))
    }
    const own = LISTS[type]
    const start = Number(attrs?.start ?? 1)
    // A text box counts from 1: other numbers are written out.
    if (own === 'number' && start !== 1)
      return content.flatMap((child, at) => withNumber(visit(child, undefined, level + 1), `${start + at}. `, level))
    return content.flatMap((child) => visit(child, own ?? list, own ? level + 1 : level))
  }
  return nodes.flatMap((node) => visit(node, undefined, 0))
}
