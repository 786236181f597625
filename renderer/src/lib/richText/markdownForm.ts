// How parts of a text are written as Markdown, where the library's own way would not bring them back.
import type { AnyExtension, JSONContent, MarkdownParseHelpers, MarkdownParseResult, MarkdownToken, MarkdownTokenizer } from '@tiptap/core'
import { areOrderedListMarkersSequential } from '@tiptap/extension-list'

type Render = (node: JSONContent, ...more: never[]) => string
type Parse = (token: MarkdownToken, helpers: MarkdownParseHelpers) => MarkdownParseResult
/** Methods of an extension find the one they stand in for here. */
interface Own<Method> {
  parent?: Method
}

/** Words that would begin a list, a quote, a heading or a line across the page, if they were not marked as words. */
const asWords = (text: string) =>
  text
    .replace(/^( {0,3})(?=>|[-+](?:\s|$)|#{1,6}(?:\s|$)|(?:- *){3,}$|=+ *$)/gm, '$1\\')
    .replace(/^( {0,3}\d{1,9})(?=[.)](?:\s|$))/gm, '$1\\')
    .replace(/^(?: {4,}|\t)/gm, (blanks) => '\u00a0'.repeat(blanks.length))

/** Words between tags are Markdown too: read as markup, each sign in them would come back as two. */
function inTag(name: string, tag: string) {
  const whole = new RegExp(`^<${tag}>((?:\\\\[\\s\\S]|(?!</${tag}>)[\\s\\S])+)</${tag}>`)
  const tokenizer: MarkdownTokenizer = {
    name,
    level: 'inline',
    start: (text) => text.indexOf(`<${tag}>`),
    tokenize(text, _tokens, lexer) {
      const [raw, words] = whole.exec(text) ?? []
      return raw && words ? { type: name, raw, text: words, tokens: lexer.inlineTokens(words) } : undefined
    },
  }
  return {
    renderMarkdown: (node: JSONContent, helpers: { renderChildren(node: JSONContent): string }) =>
      `<${tag}>${helpers.renderChildren(node)}</${tag}>`,
    markdownTokenName: name,
    parseMarkdown: (token: MarkdownToken, helpers: MarkdownParseHelpers) =>
      helpers.applyMark(name, helpers.parseInline(token.tokens ?? [])),
    markdownTokenizer: tokenizer,
  }
}

const marked = inTag('highlight', 'mark')
/** "==E=mc²==" is no mark: its signs hold none of their own kind. */
function marksFormulas(extension: AnyExtension): AnyExtension {
  const own = extension.name === 'highlight' ? extension.config.markdownTokenizer : undefined
  if (!own) return extension
  const starts = ['==', '<mark>']
  const tokenizer: MarkdownTokenizer = {
    ...own,
    start: (text) => Math.min(...starts.map((sign) => text.indexOf(sign)).filter((at) => at >= 0)),
    tokenize: (text, ...more) => (text.startsWith('<') ? marked.markdownTokenizer : own).tokenize(text, ...more),
  }
  return extension.extend({
    markdownTokenizer: tokenizer,
    renderMarkdown(node: JSONContent, helpers: Parameters<typeof marked.renderMarkdown>[1], { meta }: { meta?: { markText?: string } }) {
      return meta?.markText?.includes('=') ? marked.renderMarkdown(node, helpers) : `==${helpers.renderChildren(node)}==`
    },
  })
}

const FILLER = '&nbsp;'
/** What stands in an empty item, so that it is read as one, are no words. */
function withoutFiller(result: MarkdownParseResult | undefined): MarkdownParseResult {
  const [first, ...rest] = result && 'type' in result ? (result.content ?? []) : []
  const isFilled = first?.content?.length === 1 && first.content[0]?.text === FILLER
  return isFilled ? { ...result, content: [{ ...first, content: [] }, ...rest] } : (result ?? [])
}
/** The library takes further paragraphs for loose words, which no item can hold. */
const asParagraphs = (tokens: readonly MarkdownToken[] | undefined) =>
  tokens?.map((one) => (one.type === 'text' ? { ...one, type: 'paragraph' } : one))

/** The mark of an inner task, or of an item that begins with a picture, needs something behind it on its line. */
const item = {
  renderMarkdown(this: Own<Render>, node: JSONContent, ...more: never[]) {
    const written = this.parent?.(node, ...more) ?? ''
    const second = node.content?.[1]
    const { level } = more[1] as unknown as { level: number }
    const needsFiller = (node.type === 'taskItem' && level > 1) || (second?.type === 'image' && !second.attrs?.width)
    const whole = needsFiller ? written.replace(/^(\S+ (?:\[[ x]\] )?)(?=\n|$)/, `$1${FILLER}`) : written
    // A second line that begins with a sign would leave the list.
    return whole.replace(/( {2}\n) ?(?=\S)/g, `$1${' '.repeat(whole.indexOf(' ') + 1)}`)
  },
}

const changes: Record<string, Record<string, unknown>> = {
  paragraph: {
    renderMarkdown(this: Own<Render>, ...given: Parameters<Render>) {
      // Two line feeds would end the paragraph.
      return asWords((this.parent?.(...given) ?? '').replace(/ {2}\n(?= *(?:\n|$))/g, '<br>'))
    },
  },
  // Bold code and links to code are usual; the library would refuse the whole text for them.
  code: { excludes: 'code' },
  link: {
    /** A picture cannot be a link here: its address follows it. */
    parseMarkdown(this: Own<Parse>, token: MarkdownToken, helpers: MarkdownParseHelpers) {
      const result = this.parent?.(token, helpers)
      if (!result || !('mark' in result) || !Array.isArray(result.content)) return result
      const content = (result.content as JSONContent[]).flatMap((node) =>
        node.type === 'image' ? [node, { type: 'text', text: String(node.attrs?.alt || token.href) }] : [node],
      )
      return { ...result, content }
    },
  },
  codeBlock: {
    /** Longer than any row of such signs in the code, which would end it. */
    renderMarkdown(this: Own<Render>, node: JSONContent, ...more: never[]) {
      const written = this.parent?.(node, ...more) ?? ''
      const longest = Math.max(2, ...(written.slice(3, -3).match(/`+/g) ?? []).map(({ length }) => length))
      const longer = '`'.repeat(longest - 2)
      return longer + written + longer
    },
  },
  heading: {
    /** It is one line of the text, and signs at its end would belong to those at its start. */
    renderMarkdown(this: Own<Render>, ...given: Parameters<Render>) {
      const written = this.parent?.(...given) ?? ''
      return written.replace(/ *\n/g, '<br>').replace(/( )(#+ *)$/, '$1\\$2')
    },
  },
  listItem: {
    ...item,
    parseMarkdown(this: Own<Parse>, token: MarkdownToken, helpers: MarkdownParseHelpers) {
      const isTight = (token.tokens ?? []).filter(({ type }) => type === 'text' || type === 'paragraph').length < 2
      const tokens = isTight ? token.tokens : asParagraphs(token.tokens)
      return withoutFiller(this.parent?.({ ...token, tokens }, helpers))
    },
  },
  taskItem: {
    ...item,
    parseMarkdown(this: Own<Parse>, token: MarkdownToken, helpers: MarkdownParseHelpers) {
      return withoutFiller(this.parent?.({ ...token, nestedTokens: asParagraphs(token.nestedTokens) }, helpers))
    },
  },
  orderedList: {
    /** Its items are read as those of every list. The library's own way leaves signs in their words and blanks in their code. */
    parseMarkdown(this: Own<Parse>, token: MarkdownToken, helpers: MarkdownParseHelpers) {
      const list = this.parent?.({ ...token, items: [] }, helpers)
      return list && 'type' in list ? { ...list, content: helpers.parseChildren(token.items ?? []) } : list
    },
  },
  subscript: inTag('subscript', 'sub'),
  superscript: inTag('superscript', 'sup'),
}

/** "A. Smith" is no list: letters number one only where they follow each other. */
function hasInitials(list: string): boolean {
  const runs: string[][] = []
  const open = new Map<number, string[]>()
  for (const [, { length: depth } = '', mark = ''] of list.matchAll(/^( *)(\w+)[.)][ \t]/gm)) {
    for (const deeper of open.keys()) if (deeper > depth) open.delete(deeper)
    const run = open.get(depth) ?? []
    if (!run.length) runs.push(run)
    run.push(mark)
    open.set(depth, run)
  }
  return runs.some((marks) => marks.some((mark) => /[a-z]/i.test(mark)) && (marks.length < 2 || !areOrderedListMarkersSequential(marks)))
}

type Tokenize = MarkdownTokenizer['tokenize']
/** The library cuts all that follows into lines at every block, only to see that no list begins there. */
const onlyAt =
  (first: RegExp, tokenize: Tokenize): Tokenize =>
  (text, ...more) =>
    first.test(text) ? tokenize(text, ...more) : undefined

const LOOKED_THROUGH = 2000
/** Tells most initials at once: the library reads up to the end of what may be a list. */
function beginsWithInitial(text: string): boolean {
  const items = text.slice(0, LOOKED_THROUGH).matchAll(/^([ \t]*)([a-z]+)[.)][ \t]/gim)
  const [first, ...more] = items
  const next = more.find(([, blanks]) => blanks === first?.[1])
  return !first?.[2] || !next?.[2] || !areOrderedListMarkersSequential([first[2], next[2]])
}

/** Each depth would be read twice, and the next one four times. */
let isInside = false

type Reader = Parameters<Tokenize>[2]
/** Enough to learn how far a list reaches. */
const READS_NOTHING = { inlineTokens: () => [], blockTokens: () => [] } as unknown as Reader

/**
 * The library finds the lists, also those whose inner items stand too far to the left. But it leaves a blank before each line of code
 * in them, so that what is written as it should be is read as every other list.
 */
const readNumbers =
  (tokenize: Tokenize): Tokenize =>
  (text, tokens, lexer) => {
    const isNumbered = /^\s*\d/.test(text)
    if (isNumbered ? isInside : beginsWithInitial(text)) return undefined
    const raw = tokenize(text, tokens, READS_NOTHING)?.raw
    if (!raw || hasInitials(raw)) return undefined
    if (!isNumbered) return tokenize(text, tokens, lexer)
    isInside = true
    try {
      const [same, ...rest] = lexer.blockTokens(raw)
      const isWhole = same?.type === 'list' && rest.every(({ type }) => type === 'space')
      return isWhole ? { ...same, raw } : tokenize(text, tokens, lexer)
    } finally {
      isInside = false
    }
  }

function readsOnlyLists(extension: AnyExtension): AnyExtension {
  const own = extension.config.markdownTokenizer
  if (!own) return extension
  if (extension.name === 'taskList') {
    const tokenize = onlyAt(/^\s*[-+*]\s+\[[ xX]\]\s/, own.tokenize)
    return extension.extend({ markdownTokenizer: { ...own, tokenize } })
  }
  if (extension.name !== 'orderedList') return extension
  const tokenize = onlyAt(/^\s*\w+[.)]\s/, readNumbers(own.tokenize))
  return extension.extend({ markdownTokenizer: { ...own, tokenize } })
}

/** The same to find a table, which its first two lines tell. */
function readsOnlyTables(extension: AnyExtension): AnyExtension {
  const own = extension.config.markdownTokenizer
  const start = extension.name === 'table' ? own?.start : undefined
  if (!own || typeof start !== 'function') return extension
  const firstLines = (text: string) => {
    const end = text.indexOf('\n', text.indexOf('\n') + 1)
    return end < 0 ? text : text.slice(0, end)
  }
  return extension.extend({ markdownTokenizer: { ...own, start: (text: string) => start(firstLines(text)) } })
}

export function withMarkdownForm(extension: AnyExtension): AnyExtension {
  const change = changes[extension.name]
  return marksFormulas(readsOnlyTables(readsOnlyLists(change ? extension.extend(change) : extension)))
}

/**
 * Gets words whose "<", ">" and "&" are written as characters of markup, and leaves that only where they would be read as such.
 * Addresses stay as they are, and so do names_with_underscores: between letters they mark nothing.
 */
export const escapeWords = (text: string) =>
  text
    .replace(/&lt;(?![a-z!?/])/gi, '<')
    .replaceAll('&gt;', '>')
    .replace(/&amp;(?!#?\w+;)/g, '&')
    .replace(/(https?:\/\/[^\s<]+|(?<=[\p{L}\p{N}])_(?=[\p{L}\p{N}]))|[\\`*_[\]~]|=(?==[^\s=][^=]*(?<!\s)==)/gu, (found, kept?: string) =>
      kept ? kept.replaceAll('&amp;', '&') : `\\${found}`,
    )

/** An address that is the text of a link is text like any other. */
export const escapeLinkWords = (text: string) =>
  escapeWords(text).replace(/(https?:\/\/)([^\s<]+)/g, (_, start: string, rest: string) => start + escapeWords(rest))
