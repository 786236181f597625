// A Markdown file as blocks that remember how they were written. What nobody changes is written back letter by letter.
import { type Editor, type JSONContent, mergeAttributes, Node } from '@tiptap/core'
import type { Node as DocNode } from '@tiptap/pm/model'
import { isReadable } from '../../lib/richText/pastedMarkdown.ts'

/** What the editor has no way to show: front matter, markup, footnotes, pictures. It stands there as it is written. */
export const SourceBlock = Node.create({
  name: 'sourceBlock',
  group: 'block',
  atom: true,
  addAttributes: () => ({ source: { default: '', rendered: false } }),
  parseHTML: () => [],
  renderHTML: ({ node, HTMLAttributes }) => [
    'pre',
    mergeAttributes(HTMLAttributes, { 'data-source': '', title: 'Kept as it is written' }),
    node.attrs.source,
  ],
  renderMarkdown: (node) => String(node.attrs?.source ?? ''),
})

interface Block {
  /** Without the blank lines behind it. */
  raw: string
  after: string
}
export interface SourceFile {
  /** As the file ends its lines. */
  lineEnd: '\n' | '\r\n'
  blocks: readonly Block[]
  /** The node of each block as it was loaded. */
  nodes: DocNode[]
}

const FRONT_MATTER = /^---\n[\s\S]*?\n(?:---|\.\.\.)[ \t]*(?:\n|$)/
const EDITABLE = new Set(['heading', 'paragraph', 'list', 'blockquote', 'code', 'hr', 'table'])
const UNSHOWN = /<\/?[a-z!][^>]*>|!\[|\[\^[^\]]+\]|^\[[^\]]+\]:/im

function splitBlock(text: string): Block {
  const raw = text.replace(/\n+$/, '')
  return { raw, after: text.slice(raw.length) }
}

/** The texts of all blocks, with what is between them, add up to the file. */
function blocksOf(editor: Editor, text: string): { block: Block; isEditable: boolean }[] {
  const front = FRONT_MATTER.exec(text)?.[0] ?? ''
  const rest = text.slice(front.length)
  const tokens = isReadable(rest)
    ? (editor.markdown?.instance.lexer(rest) ?? [])
    : rest.split(/(?<=\n)(?=\n*\S)/).map((raw) => ({ type: 'paragraph', raw }))
  const result: { block: Block; isEditable: boolean }[] = front ? [{ block: splitBlock(front), isEditable: false }] : []
  let lead = ''
  for (const { type, raw: whole } of tokens) {
    // Behind a list, the blank lines come with the next block.
    const raw = type === 'space' ? '' : whole.replace(/^\n+/, '')
    const blank = whole.slice(0, whole.length - raw.length)
    const last = result.at(-1)
    if (last) last.block.after += blank
    else lead += blank
    if (!raw) continue
    const isEditable = EDITABLE.has(type) && (type === 'code' || !UNSHOWN.test(raw)) && isReadable(raw)
    result.push({ block: splitBlock(lead + raw), isEditable })
    lead = ''
  }
  return result
}

/** Puts the file into the editor. `isStep`: with Undo, what stood there before comes back; else the first Undo would empty the file. */
export function loadSource(editor: Editor, content: string, isStep = false): SourceFile {
  const lineEnd = content.includes('\r\n') ? '\r\n' : '\n'
  const found = blocksOf(editor, content.replaceAll('\r\n', '\n'))
  const nodes = found.map(({ block, isEditable }): JSONContent => {
    const source = { type: 'sourceBlock', attrs: { source: block.raw } }
    if (!isEditable) return source
    try {
      const parsed = editor.markdown?.parse(block.raw).content ?? []
      const [only] = parsed
      if (!only || parsed.length !== 1) return source
      editor.schema.nodeFromJSON(only).check()
      return only
    } catch {
      return source
    }
  })
  editor
    .chain()
    .setMeta('addToHistory', isStep)
    .setContent({ type: 'doc', content: nodes.length ? nodes : [{ type: 'paragraph' }] }, { emitUpdate: false })
    .run()
  const { doc } = editor.state
  return { lineEnd, blocks: found.map(({ block }) => block), nodes: found.map((_, index) => doc.child(index)) }
}

const write = (editor: Editor, node: DocNode): string => {
  if (node.type.name === 'sourceBlock') return String(node.attrs.source)
  return (editor.markdown?.serialize({ type: 'doc', content: [node.toJSON()] }) ?? '').replace(/\n+$/, '')
}

/** Only the lines that differ take the editor's own way of writing. */
function patchLines(raw: string, before: string, after: string): string {
  const [own, old, next] = [raw, before, after].map((text) => text.split('\n')) as [string[], string[], string[]]
  if (own.length !== old.length) return after
  let start = 0
  while (start < old.length && start < next.length && old[start] === next[start]) start++
  let end = 0
  while (end < old.length - start && end < next.length - start && old.at(-1 - end) === next.at(-1 - end)) end++
  const marker = /^\s*(?:[*+-]|\d+[.)]|#+)?\s*/
  const middle = next.slice(start, next.length - end).map((line, index) => {
    const [mine, theirs] = [own[start + index], old[start + index]]
    if (mine === undefined || theirs === undefined || start + index >= old.length - end) return line
    const prefix = marker.exec(theirs)?.[0] ?? ''
    return line.startsWith(prefix) ? (marker.exec(mine)?.[0] ?? '') + line.slice(prefix.length) : line
  })
  return [...own.slice(0, start), ...middle, ...own.slice(own.length - end)].join('\n')
}

/** The whole file as it has to be written now. */
export function writeSource(editor: Editor, file: SourceFile): string {
  const { doc } = editor.state
  const nodes: DocNode[] = []
  doc.forEach((node) => void nodes.push(node))
  // The editor keeps an empty line at its end, which is no part of the file.
  while (nodes.length > file.nodes.length && nodes.at(-1)?.type.name === 'paragraph' && !nodes.at(-1)?.content.size) nodes.pop()

  let [first, last] = [0, 0]
  const same = (a: DocNode | undefined, b: DocNode | undefined) => !!a && !!b && (a === b || a.eq(b))
  while (first < nodes.length && same(nodes[first], file.nodes[first])) first++
  while (last < nodes.length - first && last < file.nodes.length - first && same(nodes.at(-1 - last), file.nodes.at(-1 - last))) last++
  const changed = nodes.slice(first, nodes.length - last)
  const replaced = file.nodes.slice(first, file.nodes.length - last)
  const isOneToOne = changed.length === replaced.length

  const parts: Block[] = file.blocks.slice(0, first)
  changed.forEach((node, index) => {
    const at = isOneToOne ? first + index : replaced.findIndex((old) => same(old, node)) + first
    const [block, old] = at >= first ? [file.blocks[at], file.nodes[at]] : []
    const text = write(editor, node)
    if (block && same(old, node)) parts.push(block)
    else if (block && old && isOneToOne) parts.push({ raw: patchLines(block.raw, write(editor, old), text), after: block.after })
    else parts.push({ raw: text, after: '\n\n' })
  })
  parts.push(...file.blocks.slice(file.blocks.length - last))

  const ending = file.blocks.at(-1)?.after ?? '\n'
  const text = parts
    .map(
      ({ raw, after }, index) => raw + (index === parts.length - 1 ? ending : after.length > 1 || index < first ? after || '\n\n' : '\n\n'),
    )
    .join('')
  return file.lineEnd === '\n' ? text : text.replaceAll('\n', '\r\n')
}
