// Formatted text for places that hold plain text: lists keep their marks, bold words their stars, a grid becomes a table of Markdown.
import { type ClipboardForm, type DocNode, markdownTable, normaliseLines, pickBestForm } from '../../../../shared/interchange/forms.ts'
import { isStruckOut, readNodes } from '../../../../shared/interchange/nodes.ts'
import { type ClipboardInput, formsOf, isDrawnCopy, preferRowsForms } from './clipboardForms.ts'

const NOT_KEPT = {
  someStyles: 'Some formatting is not kept in plain text.',
  pictures: 'Pictures cannot stand in plain text.',
  embeds: 'What was embedded is only kept as text.',
} as const
type Lost = Set<keyof typeof NOT_KEPT>

const INDENT = '  '

function inline(nodes: readonly DocNode[] = [], lost: Lost): string {
  return nodes
    .map((node) => {
      if (isStruckOut(node)) return ''
      if (node.type === 'hardBreak') return '\n'
      if (node.type === 'image') {
        lost.add('pictures')
        return ''
      }
      const text = node.text ?? inline(node.content, lost)
      if (node.type !== 'text') lost.add('embeds')
      const marks = node.marks?.map(({ type }) => type) ?? []
      if (marks.some((mark) => mark !== 'bold')) lost.add('someStyles')
      return marks.includes('bold') && text.trim() ? `**${text}**` : text
    })
    .join('')
}

function markOf(list: DocNode, item: DocNode, at: number): string {
  if (list.type === 'taskList') return item.attrs?.checked ? '[x] ' : '[ ] '
  return list.type === 'orderedList' ? `${(Number(list.attrs?.start) || 1) + at}. ` : '- '
}

const cellText = (cell: DocNode, lost: Lost): string => (cell.content ?? []).map((block) => inline(block.content, lost)).join(' ')

function block(node: DocNode, level: number, mark: string, lost: Lost): string[] {
  const indent = INDENT.repeat(level)
  const { type, content = [] } = node
  if (type === 'paragraph') {
    return inline(content, lost)
      .split('\n')
      .map((line, at) => `${indent}${at ? '' : mark}${line}`)
  }
  if (type === 'heading') {
    lost.add('someStyles')
    const text = inline(content, lost).replaceAll('\n', ' ').replaceAll('**', '').trim()
    return [text && `${indent}**${text}**`]
  }
  if (type === 'bulletList' || type === 'orderedList' || type === 'taskList') {
    const items = content.filter((item) => !isStruckOut(item))
    return items.flatMap((item, at) => {
      const [first, ...rest] = item.content ?? []
      const isMarked = first?.type === 'paragraph'
      const lead = first ? block(first, isMarked ? level : level + 1, isMarked ? markOf(node, item, at) : '', lost) : []
      return [...lead, ...rest.flatMap((child) => block(child, level + 1, '', lost))]
    })
  }
  if (type === 'table') {
    const rows = content.map((row) => (row.content ?? []).map((cell) => cellText(cell, lost)))
    return ['', ...markdownTable(rows).split('\n'), '']
  }
  if (type === 'horizontalRule') return ['']
  if (type === 'image') {
    lost.add('pictures')
    return []
  }
  if (type === 'codeBlock') {
    lost.add('someStyles')
    return inline(content, lost)
      .split('\n')
      .map((line) => indent + line)
  }
  lost.add(type === 'blockquote' ? 'someStyles' : 'embeds')
  return content.length ? content.flatMap((child) => block(child, level, '', lost)) : node.text ? [indent + node.text] : []
}

export function docNodesToPlainText(nodes: readonly DocNode[]): { text: string; lossy: string[] } {
  const lost: Lost = new Set()
  const lines = readNodes(nodes).flatMap((node) => block(node, 0, '', lost))
  while (lines.length && !lines.at(-1)?.trim()) lines.pop()
  while (lines.length && !lines[0]?.trim()) lines.shift()
  return { text: lines.join('\n'), lossy: [...lost].map((what) => NOT_KEPT[what]) }
}

/** Empty when nothing of it can stand in a text. */
export function payloadToText(forms: readonly ClipboardForm[]): { text: string; lossy: readonly string[] } {
  const best = pickBestForm(forms, ['rows', 'docNodes', 'markdown', 'text', 'link'])
  if (!best) return { text: '', lossy: [] }
  switch (best.kind) {
    case 'rows': {
      const { rows } = best.value
      const text = rows.some((row) => row.length > 1) ? markdownTable(rows) : rows.map(([cell = '']) => cell).join('\n')
      return { text, lossy: best.lossy }
    }
    case 'docNodes': {
      const { text, lossy } = docNodesToPlainText(best.value)
      return { text, lossy: [...best.lossy, ...lossy] }
    }
    case 'link':
      return { text: best.value.label ? `${best.value.label}\n${best.value.href}` : best.value.href, lossy: best.lossy }
    default:
      return { text: normaliseLines(best.value).trim(), lossy: best.lossy }
  }
}

const STRUCTURE = /<(?:li|table|strong|b|h[1-6]|input)[\s>]/i
/** Whether the clipboard's own plain text would lose marks that plain text can have. */
export const hasTextStructure = ({ text, html, own }: Omit<ClipboardInput, 'pictures'>): boolean =>
  STRUCTURE.test(html) || /\t/.test(text) || isDrawnCopy(own)

export const plainTextFrom = async (given: Omit<ClipboardInput, 'pictures'>): Promise<{ text: string; lossy: readonly string[] }> =>
  payloadToText(preferRowsForms(await formsOf({ ...given, pictures: [] })))

/** Lines as they were shown where they were copied: the plain text of cells holds their formulas. */
export async function shownText(input: ClipboardInput): Promise<string> {
  const forms = await formsOf(input)
  const isTable = forms.find(({ kind }) => kind !== 'native')?.kind === 'rows'
  const lines = isTable && forms.find((one) => one.kind === 'text')
  return lines ? lines.value : payloadToText(forms).text || input.text
}
