// The library's reader and writer of Markdown, spared what it would make anew for each word. A long text is read in sections, so that
// what each leaves behind is gone before the next begins.
import type { JSONContent, MarkdownParseHelpers } from '@tiptap/core'
import { MarkdownManager } from '@tiptap/markdown'
import { withReadableMarks } from '../../../../shared/interchange/markdown/readableMarks.ts'
import { escapeLinkWords, escapeWords } from './markdownForm.ts'

type Options = NonNullable<ConstructorParameters<typeof MarkdownManager>[0]>
type Patterns = Record<string, unknown>
interface Tokenizer {
  rules: { other: Patterns }
  def(text: string): object | undefined
}
interface Lexer {
  tokenizer: Tokenizer
}
/** What the library keeps to itself. */
interface Inner {
  createLexer(): Lexer
  createTokenizerHelpers(lexer: Lexer): object
  createParseHelpers(): MarkdownParseHelpers
  encodeTextForMarkdown(text: string, node: JSONContent, parent?: JSONContent): string
  parse(text: string): JSONContent
  serialize(content: JSONContent): string
}
const Library = MarkdownManager as unknown as new (options: Options) => Inner

const remembered = <Made>(make: (given: string | number) => Made) => {
  const made = new Map<string | number, Made>()
  return (given: string | number): Made => {
    const known = made.get(given) ?? make(given)
    made.set(given, known)
    return known
  }
}
let patterns: { from: Patterns; own: Patterns } | undefined
/** Six are made for each item of a list, and there are but a few of them. */
function rememberPatterns(from: Patterns): Patterns {
  if (patterns?.own === from) return from
  if (patterns?.from !== from) {
    const all = Object.entries(from).map(([name, one]) => [name, typeof one === 'function' ? remembered(one as () => unknown) : one])
    patterns = { from, own: Object.fromEntries(all) }
  }
  return patterns.own
}

const SECTION = 20_000
/** A blank line before words or a heading at the margin, or the first or last line of code. */
const PLACES = /[^\s]\n\n(?=#{1,6} \S|\p{L}{2,} )|^(`{3,}|~{3,})(.*)$/gmu
/** Such marks reach over blank lines or mean something in all of the text; code within a list ends with it, closed or not. */
const REACHES_FAR = /<(?:pre|script|style|textarea|[!?])|^[ \t>]*\[[^\]\n]+\]:|^(?:[ \t>]|[-+*][ \t]|\d+[.)][ \t])+(?:`{3}|~{3})/im

/** Parts that say the same read each by itself. */
export function markdownSections(written: string): string[] {
  if (written.length < 2 * SECTION || REACHES_FAR.test(written)) return [written]
  const text = written.replace(/\r\n?/g, '\n')
  const sections: string[] = []
  let from = 0
  let fence = ''
  for (const { 0: found, 1: mark, 2: behind = '', index } of text.matchAll(PLACES)) {
    if (mark) {
      if (!fence) fence = mark
      else if (mark.startsWith(fence) && !behind.trim()) fence = ''
    } else if (!fence && index - from > SECTION) {
      sections.push(text.slice(from, index + 1))
      from = index + found.length
    }
  }
  return [...sections, text.slice(from)]
}

/** Markdown has no table without a heading: an empty one would be written above the first row. */
function asWritable(node: JSONContent): JSONContent {
  const content = node.content && withReadableMarks(node.content.map(asWritable))
  const [first, ...rows] = content ?? []
  if (node.type !== 'table' || !first || first.content?.some(({ type }) => type === 'tableHeader'))
    return { ...node, ...(content && { content }) }
  const heading = { ...first, content: first.content?.map((cell) => ({ ...cell, type: 'tableHeader' })) }
  return { ...node, content: [heading, ...rows] }
}

class MarkdownReader extends Library {
  /** Signs of the text that would be read as marks. */
  escapeMarkdownSyntax = escapeWords
  #lexer: Lexer | undefined
  #ofLexer: object = {}
  #helpers: MarkdownParseHelpers | undefined

  override encodeTextForMarkdown(text: string, node: JSONContent, parent?: JSONContent): string {
    this.escapeMarkdownSyntax = node.marks?.some(({ type }) => type === 'link') ? escapeLinkWords : escapeWords
    return super.encodeTextForMarkdown(text, node, parent)
  }

  override createLexer(): Lexer {
    const lexer = super.createLexer()
    const { tokenizer } = lexer
    tokenizer.rules.other = rememberPatterns(tokenizer.rules.other)
    // "[^1]: Ibid." are the words of a footnote, and no address for a link.
    const { def } = Object.getPrototypeOf(tokenizer) as Tokenizer
    tokenizer.def = (text) => (/^ {0,3}\[\^/.test(text) ? undefined : def.call(tokenizer, text))
    return lexer
  }

  override createTokenizerHelpers(lexer: Lexer): object {
    if (this.#lexer !== lexer) {
      this.#lexer = lexer
      this.#ofLexer = super.createTokenizerHelpers(lexer)
    }
    return this.#ofLexer
  }

  override createParseHelpers(): MarkdownParseHelpers {
    this.#helpers ??= {
      ...super.createParseHelpers(),
      createNode: (type, attrs, content) =>
        attrs && Object.keys(attrs).length ? { type, attrs, content: content || undefined } : { type, content: content || undefined },
    } as MarkdownParseHelpers
    return this.#helpers
  }

  override serialize(content: JSONContent): string {
    return super.serialize(asWritable(content))
  }

  override parse(text: string): JSONContent {
    const content: JSONContent[] = []
    for (const section of markdownSections(text)) for (const node of super.parse(section).content ?? []) content.push(node)
    return { type: 'doc', content }
  }
}

export const createMarkdownReader = (options: Options): MarkdownManager => new MarkdownReader(options) as unknown as MarkdownManager
