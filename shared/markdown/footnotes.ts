// Markdown with footnotes, for written documents. Pages on a desk would not show the words of a note.
import { markdownToNodes, markdownToPage } from './markdownToPage.ts'
import type { PageDocument, PageNode } from './pageText.ts'

const NOTE = /^\[\^([\w-]+)\]: *(.*)$/

/** The text without the notes at its end, and their words by name. */
function takeNotes(text: string): { text: string; notes: Map<string, string> } {
  const notes = new Map<string, string>()
  const lines = text.trimEnd().split(/\r?\n/)
  let end = lines.length
  for (let at = end - 1; at >= 0; at--) {
    const line = lines[at] ?? ''
    const [, name, first = ''] = NOTE.exec(line) ?? []
    if (name && !notes.has(name)) {
      const words = [first, ...lines.slice(at + 1, end).map((one) => one.replace(/^ {1,4}/, ''))].join('\n')
      notes.set(name, words.trimEnd().replace(/\\([!-/:-@[-`{-~])/g, '$1'))
      end = at
    } else if (line.trim() && !line.startsWith(' ')) break
  }
  return { text: lines.slice(0, end).join('\n'), notes }
}

/** The words of all footnotes, by the numbers that they have in the text. */
function numberNotes(nodes: readonly PageNode[], notes = new Map<string, string>()): Map<string, string> {
  for (const { type, attrs, content = [] } of nodes) {
    if (type === 'footnote') notes.set(`${notes.size + 1}`, String(attrs?.text ?? ''))
    numberNotes(content, notes)
  }
  return notes
}

const THING = /^(?:image|widgetEmbed|officeEmbed|snippetEmbed)$/
/** What no words stand for, wherever it is in the text: written anew, the text keeps it at its end. */
export const thingsIn = (nodes: readonly PageNode[]): PageNode[] =>
  nodes.flatMap((node) => (THING.test(node.type) ? [node] : thingsIn(node.content ?? [])))

/** Written anew, a text keeps its footnotes where it still has their signs, and the others at its end. */
export function rewrittenDocument(markdown: string, before: readonly PageNode[]): PageDocument {
  const notes = numberNotes(before)
  const { content } = markdownToDocument(markdown, notes)
  const rest = [...notes].flatMap(([name, text]) =>
    text && !markdown.includes(`[^${name}]`) ? [{ type: 'footnote', attrs: { text } }] : [],
  )
  return { type: 'doc', content: [...content, ...(rest.length ? [{ type: 'paragraph', content: rest }] : []), ...thingsIn(before)] }
}

/** `known`: notes whose words it need not repeat. */
export function markdownToDocument(markdown: string, known: ReadonlyMap<string, string> = new Map()): PageDocument {
  const { text, notes: written } = takeNotes(markdown)
  const notes = new Map([...known, ...written])
  if (!notes.size) return markdownToPage(markdown)
  const unused = new Set(written.keys())
  const signs = new RegExp(`\\[\\^(${[...notes.keys()].join('|')})\\]`)
  const withNotes = (node: PageNode): PageNode[] => {
    if (node.type === 'codeBlock' || node.marks?.some(({ type }) => type === 'code')) return [node]
    if (node.content) return [{ ...node, content: node.content.flatMap(withNotes) }]
    // Every second part is the name of a note.
    return (node.text?.split(signs) ?? []).flatMap((part, at): PageNode[] => {
      if (at % 2 === 0) return part ? [{ ...node, text: part }] : []
      unused.delete(part)
      return [{ type: 'footnote', attrs: { text: notes.get(part) } }]
    })
  }
  const content = markdownToNodes(text).flatMap(withNotes)
  const rest = [...unused].map((name) => ({ type: 'text', text: `[^${name}]: ${notes.get(name)}` }))
  return { type: 'doc', content: [...content, ...rest.map((words) => ({ type: 'paragraph', content: [words] }))] }
}
