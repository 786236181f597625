// Markdown as the tree of a formatted text, for notes at rest: near enough to the editor's own reading that little moves when it comes alive.
import { splitNoteBlocks } from './noteText.ts'

export interface TextPart {
  type: string
  attrs?: Record<string, unknown>
  content?: TextPart[]
  marks?: { type: string }[]
  text?: string
}

const INLINE =
  /(?<!\\)(?:(`+)(.+?)\1|!\[([^\]]*)\]\(([^)\s]+)[^)]*\)|\[([^\]]+)\]\([^)\s]+[^)]*\)|(\*\*|__)(?=\S)(.+?)(?<!\\)\6|~~(?=\S)(.+?)~~|(?<![\w*])([*_])(?=\S)(.+?)(?<!\\)\9(?!\w))/
const PICTURE = /<img\s([^>]*)>/i
const TAG = /<\/?(?:u|em|strong|sub|sup|b|i|s|mark|span|br)\b[^>]*>/gi
const CHARACTERS: Readonly<Record<string, string>> = { lt: '<', gt: '>', quot: '"', nbsp: '\u00a0', amp: '&' }

/** As it reads: without tags, and without what keeps a character from marking something. */
const readable = (text: string) =>
  text
    .replace(/<br>(?: *\n)?/g, '\n')
    .replace(TAG, '')
    .replace(/&(lt|gt|quot|nbsp|amp);/g, (_, name: string) => CHARACTERS[name] ?? '')
    .replace(/\\([!-/:-@[-`{-~])/g, '$1')

const ITEM = /^(\s*)(?:[-*+]|(\d+)[.)])\s+(?:\[([ xX])\]\s+)?(.*)$/
const FENCE = /^\s*(?:```|~~~)/

function inline(text: string, marks: readonly string[] = []): TextPart[] {
  const plain = (piece: string): TextPart[] =>
    piece ? [{ type: 'text', text: readable(piece), marks: marks.map((type) => ({ type })) }] : []
  const picture = PICTURE.exec(text)
  if (picture) {
    const attribute = (name: string) => new RegExp(`\\b${name}="([^"]*)"`).exec(picture[1] ?? '')?.[1]
    const attrs = { src: attribute('src'), alt: attribute('alt'), width: attribute('width') }
    return [
      ...inline(text.slice(0, picture.index), marks),
      { type: 'image', attrs },
      ...inline(text.slice(picture.index + picture[0].length), marks),
    ]
  }
  const found = INLINE.exec(text)
  if (!found) return plain(text)
  const [whole, , code, alt, src, link, , bold, strike, , italic] = found
  const marked = (inner: string, mark: string) => inline(inner, [...marks, mark])
  const middle =
    code !== undefined
      ? [{ type: 'text', text: code.trim(), marks: [{ type: 'code' }] }]
      : src !== undefined
        ? [{ type: 'image', attrs: { src, alt } }]
        : link !== undefined
          ? marked(link, 'link')
          : bold !== undefined
            ? marked(bold, 'bold')
            : strike !== undefined
              ? marked(strike, 'strike')
              : marked(italic ?? '', 'italic')
  return [...plain(text.slice(0, found.index)), ...middle, ...inline(text.slice(found.index + whole.length), marks)]
}
const paragraph = (text: string): TextPart => ({ type: 'paragraph', content: inline(text) })

/** Lists that are open, the innermost last. */
type OpenLists = { indent: number; list: TextPart }[]

function addItem(top: TextPart[], open: OpenLists, [, blanks = '', number, mark, text = '']: RegExpExecArray) {
  const indent = blanks.replaceAll('\t', '    ').length
  while (open.length > 1 && indent < (open.at(-1)?.indent ?? 0)) open.pop()
  const type = mark !== undefined ? 'taskList' : number !== undefined ? 'orderedList' : 'bulletList'
  let own = open.at(-1)
  if (!own || indent > own.indent + 1 || own.list.type !== type) {
    const isInner = !!own && indent > own.indent + 1
    if (!isInner) open.pop()
    const holder = open.at(-1)?.list.content?.at(-1)?.content ?? top
    own = { indent, list: { type, attrs: { start: Number(number) || 1 }, content: [] } }
    holder.push(own.list)
    open.push(own)
  }
  const attrs = mark === undefined ? {} : { checked: mark !== ' ' }
  own.list.content?.push({ type: mark === undefined ? 'listItem' : 'taskItem', attrs, content: [paragraph(text)] })
}

export function markdownTree(markdown: string): TextPart {
  const content: TextPart[] = []
  const open: OpenLists = []
  let words: string[] = []
  let quoted: string[] = []
  let code: string[] | null = null
  const finish = () => {
    if (words.length) content.push(paragraph(words.join('\n')))
    if (quoted.length) content.push({ type: 'blockquote', content: markdownTree(quoted.join('\n')).content })
    words = []
    quoted = []
  }
  const add = (part: TextPart) => {
    finish()
    open.length = 0
    content.push(part)
  }
  for (const block of splitNoteBlocks(markdown)) {
    if (block.type === 'table') {
      const cells = (type: string, row: readonly string[]) => ({
        type: 'tableRow',
        content: block.headers.map((_, at) => ({ type, content: [paragraph(row[at] ?? '')] })),
      })
      add({ type: 'table', content: [cells('tableHeader', block.headers), ...block.rows.map((row) => cells('tableCell', row))] })
      continue
    }
    const { text } = block
    if (code) {
      if (!FENCE.test(text)) code.push(text)
      else {
        add({ type: 'codeBlock', content: [{ type: 'text', text: code.join('\n') }] })
        code = null
      }
      continue
    }
    const heading = /^\s{0,3}(#{1,6})\s+(.*?)\s*#*$/.exec(text)
    const item = ITEM.exec(text)
    if (FENCE.test(text)) code = []
    else if (heading) add({ type: 'heading', attrs: { level: heading[1]?.length }, content: inline(heading[2] ?? '') })
    else if (/^\s{0,3}(?:-{3,}|\*{3,}|_{3,})\s*$/.test(text)) add({ type: 'horizontalRule' })
    else if (/^\s{0,3}>/.test(text)) {
      if (words.length) finish()
      quoted.push(text.replace(/^\s*>\s?/, ''))
    } else if (item) {
      finish()
      addItem(content, open, item)
    } else if (!text.trim()) finish()
    else {
      if (quoted.length || !/^\s/.test(text)) open.length = 0
      if (quoted.length) finish()
      words.push(text.trim())
    }
  }
  if (code) add({ type: 'codeBlock', content: [{ type: 'text', text: code.join('\n') }] })
  finish()
  return { type: 'doc', content }
}
