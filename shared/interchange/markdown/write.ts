// Rich text as Markdown, without an editor.
import { type DocNode, markdownTable } from '../forms.ts'
import { cellsOfTable, isStruckOut, nodeText } from '../nodes.ts'
import { withReadableMarks } from './readableMarks.ts'
import { escapeAll, escapeSigns } from './signs.ts'

/**
 * Handles signs that matter only where a line begins, which the escaping of words leaves alone. "-
 * a" becomes "\- a" and "1. a" becomes "1\. a". Four leading blanks or a tab would start a block
 * of code, so they turn into no-break spaces.
 */
const escapeStart = (line: string): string =>
  line
    .replace(/^( {0,3})(?=>|#{1,6}(?:\s|$)|[-+](?:\s|$)|-{3,}$|=+$)/, '$1\\')
    .replace(/^( {0,3}\d{1,9})(?=[.)](?:\s|$))/, '$1\\')
    .replace(/^(?: {4,}|\t)/, (blanks) => '\u00a0'.repeat(blanks.length))
/**
 * A blank or a bracket could end the address early. encodeURIComponent leaves round brackets as
 * they are, so these are spelled out: "a (1).png" becomes "a%20%281%29.png".
 */
const address = (href: string): string =>
  href.replace(/[\s()]/g, (sign) => (sign === '(' ? '%28' : sign === ')' ? '%29' : encodeURIComponent(sign)))

function codeSpan(given: string): string {
  const text = given.trim()
  if (!text) return given
  // The fence has to be longer than each run of backticks inside: "a``b" has a run of two and gets
  // a fence of three. The 0 covers text without backticks.
  const longest = Math.max(0, ...(text.match(/`+/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  // A backtick at the edge would melt into the fence. Readers take off one blank on both sides
  // again.
  const room = /^`|`$/.test(text) ? ' ' : ''
  // The replacement is a function because "$&" and the like in the code would otherwise be read as
  // patterns. Blanks around the words stay outside the fence.
  return given.replace(text, () => `${fence}${room}${text}${room}${fence}`)
}

const picture = ({ attrs = {} }: DocNode): string =>
  attrs.src ? `![${escapeAll(String(attrs.alt ?? ''))}](${address(String(attrs.src))})` : ''

/** The outermost first. */
const MARKS = [
  ['link', ''],
  ['bold', '**'],
  ['italic', '*'],
  ['strike', '~~'],
] as const
type Mark = (typeof MARKS)[number]

/**
 * An empty string means no link, so a link mark without an address is written as plain words.
 */
const linkOf = ({ marks = [] }: DocNode): string => String(marks.find(({ type }) => type === 'link')?.attrs?.href ?? '')
const has = (node: DocNode, type: string): boolean =>
  type === 'link' ? linkOf(node) !== '' : !!node.marks?.some((mark) => mark.type === type)

function pieceToMarkdown(node: DocNode): string {
  const { type, text = '', content } = node
  if (isStruckOut(node)) return ''
  if (type === 'hardBreak') return '\\\n'
  if (type === 'image') return picture(node)
  if (type === 'footnote') return node.attrs?.number ? `[^${String(node.attrs.number)}]` : ''
  if (type !== 'text' && content?.length) return inlineToMarkdown(content)
  // Comes before any escaping, since a backslash inside a code span would show as itself.
  if (has(node, 'code')) return codeSpan(text)
  return linkOf(node) ? escapeAll(text) : escapeSigns(text)
}

const isNote = (node?: DocNode) => node?.type === 'footnote'
/** With a bracket right behind it, its sign would be a link. */
const wordsBehindNote = (node: DocNode): string => pieceToMarkdown(node).replace(/^\(/, '\\(')

/** Pieces side by side that share a mark stand between one pair of signs. */
function inlineToMarkdown(nodes: readonly DocNode[], marks: readonly Mark[] = MARKS): string {
  // Each call deals with one mark and hands its runs to a call for the marks that remain; with
  // none left, the pieces themselves are written. Bold "a" beside bold and italic "b" is one bold
  // run holding two italic runs, which gives "**a*b***".
  const [mark, ...inner] = marks
  if (!mark) return nodes.map((node, at) => (isNote(nodes[at - 1]) ? wordsBehindNote(node) : pieceToMarkdown(node))).join('')
  const [type, sign] = mark
  let written = ''
  for (let at = 0, end = 0; at < nodes.length; at = end) {
    const first = nodes[at] as DocNode
    // Neighbouring links with different addresses have to stay two links.
    const isSame = (node: DocNode) => has(node, type) === has(first, type) && (type !== 'link' || linkOf(node) === linkOf(first))
    end = at + 1
    while (end < nodes.length && isSame(nodes[end] as DocNode)) end++
    const words = inlineToMarkdown(nodes.slice(at, end), inner)
    written += has(first, type) ? marked(words, sign, linkOf(first)) : words
  }
  return written
}

/** Signs that touch a blank mark nothing, so blanks stay outside. */
function marked(text: string, sign: string, href: string): string {
  // The last group takes hard breaks as well as blanks, so the closing sign lands right behind the
  // last word: " a " in bold becomes " **a** ".
  const [, before = '', words = '', after = ''] = /^(\s*)([\s\S]*?)((?:\\\n|\s)*)$/.exec(text) ?? []
  if (!words) return text
  return before + (sign ? sign + words + sign : `[${words}](${address(href)})`) + after
}

/** A break with nothing behind it would be read as a sign. */
const line = ({ content = [] }: DocNode): string => inlineToMarkdown(withReadableMarks(content)).replace(/(?:\\\n\s*)+$/, '')
/** One line, in which a sign between cells is escaped by the table. */
const cellToMarkdown = ({ content = [] }: DocNode): string =>
  content
    .map((block) => (block.type === 'paragraph' ? line(block) : escapeSigns(nodeText(block))))
    .join('\n')
    .trim()
    .replace(/\\?\n/g, '<br>')
    .replaceAll('\\|', '|')
const indented = (text: string, by: number): string => text.replace(/\n(?=.)/g, `\n${' '.repeat(by)}`)

function list(node: DocNode): string {
  const start = Number(node.attrs?.start) || 1
  return (node.content ?? [])
    .filter((item) => !isStruckOut(item))
    .map((item, at) => {
      // Counts after the struck-out items are gone, so the numbers have no gap.
      const sign = node.type === 'orderedList' ? `${start + at}. ` : '- '
      const task = node.type === 'taskList' ? `[${item.attrs?.checked ? 'x' : ' '}] ` : ''
      const blocks = (item.content ?? []).map(blockToMarkdown)
      // An inner list may follow on the next line, but other blocks need a blank line or they
      // would run into the text before. The index is also used on the item's content, so no block
      // may be dropped before this step.
      const text = blocks.reduce((whole, block, index) => {
        const isList = /List$/.test(item.content?.[index]?.type ?? '')
        return index ? `${whole}${isList ? '\n' : '\n\n'}${block}` : block
      }, '')
      // Further lines line up behind the sign: two blanks for "- ", four for "10. ". The box of a
      // task belongs to the words and does not count.
      return sign + task + indented(text, sign.length)
    })
    .join('\n')
}

function blockToMarkdown(node: DocNode): string {
  const { type, attrs = {}, content = [] } = node
  switch (type) {
    case 'paragraph':
      // A hard break begins a new line of Markdown, so each line needs its own look at the start.
      return line(node).split('\n').map(escapeStart).join('\n')
    case 'heading':
      return `${'#'.repeat(Math.max(1, Math.min(6, Number(attrs.level) || 1)))} ${line(node).replace(/\\?\n/g, ' ')}`
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return list(node)
    case 'blockquote':
      // Blank lines between the blocks get a bare ">", which keeps the quote in one piece.
      return blocksToMarkdown(content)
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
      return markdownTable(cellsOfTable(content, cellToMarkdown))
    case 'image':
      return picture(node)
    default: {
      if (!content.length) return escapeSigns(node.text ?? '')
      return content.every((child) => child.type === 'text' || child.type === 'hardBreak') ? line(node) : blocksToMarkdown(content)
    }
  }
}

const blocksToMarkdown = (nodes: readonly DocNode[]): string =>
  nodes
    .filter((node) => !isStruckOut(node))
    .map(blockToMarkdown)
    .filter(Boolean)
    .join('\n\n')

/** The words of footnotes stand at the end. */
export function nodesToMarkdown(nodes: readonly DocNode[]): string {
  const notes: string[] = []
  // Walks in reading order and returns changed copies, leaving the given nodes alone. The number
  // goes into the attributes for the later writing, and a note without words gets none.
  const numbered = (node: DocNode): DocNode => {
    const { type, attrs, content } = node
    const words = type === 'footnote' && !isStruckOut(node) ? String(attrs?.text ?? '').trim() : ''
    if (words) {
      const number = notes.length + 1
      notes.push(`[^${number}]: ${indented(escapeSigns(words), 4)}`)
      return { ...node, attrs: { number } }
    }
    return content ? { ...node, content: content.map(numbered) } : node
  }
  // The numbering has to be done before `notes` is looked at below.
  const text = blocksToMarkdown(nodes.map(numbered))
  return notes.length ? `${text}\n\n${notes.join('\n')}` : text
}
