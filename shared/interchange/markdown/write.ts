// Rich text as Markdown, without an editor.
import { type DocNode, markdownTable } from '../forms.ts'
import { extractFirstTable, nodeText } from '../nodes.ts'

/** What would read as a sign of Markdown; a lone dot or hyphen inside a line is none. */
const escapeSigns = (text: string): string => text.replace(/[\\`*_[\]<>|~]/g, '\\$&')
const escapeStart = (line: string): string =>
  line.replace(/^(\s*)(#{1,6}(?=\s)|[-+](?=\s)|\d+(?=[.)]\s))/, (_, blanks: string, sign: string) =>
    /^\d/.test(sign) ? `${blanks}${sign}\\` : `${blanks}\\${sign}`,
  )
const address = (href: string): string =>
  href.replace(/[\s()]/g, (sign) => (sign === '(' ? '%28' : sign === ')' ? '%29' : encodeURIComponent(sign)))

function codeSpan(text: string): string {
  const longest = Math.max(0, ...(text.match(/`+/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  const room = /^`|`$/.test(text) ? ' ' : ''
  return `${fence}${room}${text}${room}${fence}`
}

const WRAPS = [
  ['bold', '**'],
  ['italic', '*'],
  ['strike', '~~'],
] as const

const picture = ({ attrs = {} }: DocNode): string =>
  attrs.src ? `![${escapeSigns(String(attrs.alt ?? ''))}](${address(String(attrs.src))})` : ''

export function inlineToMarkdown(node: DocNode): string {
  const { type, text = '', marks = [], content } = node
  if (type === 'hardBreak') return '\\\n'
  if (type === 'image') return picture(node)
  if (type !== 'text') return content?.length ? content.map(inlineToMarkdown).join('') : escapeSigns(text)
  if (!marks.length) return escapeSigns(text)
  const has = new Set(marks.map((mark) => mark.type))
  // Signs that touch a blank mark nothing, so blanks stay outside.
  const words = text.trim()
  if (!words) return text
  const start = text.indexOf(words)
  const [before, after] = [text.slice(0, start), text.slice(start + words.length)]
  let written = has.has('code') ? codeSpan(words) : escapeSigns(words)
  for (const [mark, sign] of WRAPS) if (has.has(mark)) written = `${sign}${written}${sign}`
  const href = marks.find((mark) => mark.type === 'link')?.attrs?.href
  if (typeof href === 'string' && href) written = `[${written}](${address(href)})`
  return before + written + after
}

const line = ({ content = [] }: DocNode): string => content.map(inlineToMarkdown).join('')
const indented = (text: string, by: number): string => text.replace(/\n(?=.)/g, `\n${' '.repeat(by)}`)

function list(node: DocNode): string {
  const start = Number(node.attrs?.start) || 1
  return (node.content ?? [])
    .map((item, at) => {
      const sign = node.type === 'orderedList' ? `${start + at}. ` : '- '
      const task = node.type === 'taskList' ? `[${item.attrs?.checked ? 'x' : ' '}] ` : ''
      const blocks = (item.content ?? []).map(blockToMarkdown)
      const text = blocks.reduce((whole, block, index) => {
        const isList = /List$/.test(item.content?.[index]?.type ?? '')
        return index ? `${whole}${isList ? '\n' : '\n\n'}${block}` : block
      }, '')
      return sign + task + indented(text, sign.length)
    })
    .join('\n')
}

export function blockToMarkdown(node: DocNode): string {
  const { type, attrs = {}, content = [] } = node
  switch (type) {
    case 'paragraph':
      return line(node).split('\n').map(escapeStart).join('\n')
    case 'heading':
      return `${'#'.repeat(Math.max(1, Math.min(6, Number(attrs.level) || 1)))} ${line(node).replace(/\\?\n/g, ' ')}`
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return list(node)
    case 'blockquote':
      return nodesToMarkdown(content)
        .split('\n')
        .map((one) => (one ? `> ${one}` : '>'))
        .join('\n')
    case 'codeBlock': {
      const code = nodeText(node)
      const fence = code.includes('```') ? '~~~' : '```'
      return `${fence}${typeof attrs.language === 'string' ? attrs.language : ''}\n${code}\n${fence}`
    }
    case 'horizontalRule':
      return '---'
    case 'table':
      return markdownTable(extractFirstTable([node])?.rows ?? [])
    case 'image':
      return picture(node)
    default: {
      if (!content.length) return escapeSigns(node.text ?? '')
      return content.every((child) => child.type === 'text' || child.type === 'hardBreak') ? line(node) : nodesToMarkdown(content)
    }
  }
}

export const nodesToMarkdown = (nodes: readonly DocNode[]): string => nodes.map(blockToMarkdown).filter(Boolean).join('\n\n')
