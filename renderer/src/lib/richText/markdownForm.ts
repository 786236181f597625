// How parts of a text are written as Markdown, where the library's own way would not bring them back.
import type { AnyExtension, JSONContent, MarkdownParseHelpers, MarkdownParseResult, MarkdownToken } from '@tiptap/core'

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

const inTag = (tag: string) => ({
  renderMarkdown: (node: JSONContent, helpers: { renderChildren(node: JSONContent): string }) =>
    `<${tag}>${helpers.renderChildren(node)}</${tag}>`,
})

/** The mark of an item that begins with a picture needs something behind it on its line. */
const item = {
  renderMarkdown(this: Own<Render>, node: JSONContent, ...more: never[]) {
    const written = this.parent?.(node, ...more) ?? ''
    const second = node.content?.[1]
    return second?.type === 'image' && !second.attrs?.width ? written.replace(/^(\S+ (?:\[[ x]\] )?)(?=\n)/, '$1&nbsp;') : written
  },
}

const changes: Record<string, Record<string, unknown>> = {
  paragraph: {
    renderMarkdown(this: Own<Render>, ...given: Parameters<Render>) {
      return asWords(this.parent?.(...given) ?? '')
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
  listItem: item,
  taskItem: item,
  subscript: inTag('sub'),
  superscript: inTag('sup'),
}

/** The library cuts all that follows into lines at every block, only to see that no list begins there. */
const FIRST_LINE: Readonly<Record<string, RegExp>> = { taskList: /^\s*[-+*]\s+\[[ xX]\]\s/, orderedList: /^\s*\w+[.)]\s/ }
function readsOnlyLists(extension: AnyExtension): AnyExtension {
  const first = FIRST_LINE[extension.name]
  const own = extension.config.markdownTokenizer
  if (!first || !own) return extension
  const tokenize: typeof own.tokenize = (text, ...more) => (first.test(text) ? own.tokenize(text, ...more) : undefined)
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
  return readsOnlyTables(readsOnlyLists(change ? extension.extend(change) : extension))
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
    .replace(/(https?:\/\/[^\s<]+|(?<=[\p{L}\p{N}])_(?=[\p{L}\p{N}]))|[\\`*_[\]~]/gu, (found, kept?: string) =>
      kept ? kept.replaceAll('&amp;', '&') : `\\${found}`,
    )
