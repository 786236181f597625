// Nodes that stand for something living elsewhere. Here is their form in the text; who can show them live gives an extension of the same name.
import { mergeAttributes, Node } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

const text = (name: string, attribute: string) => ({
  default: null as string | null,
  parseHTML: (element: HTMLElement) => element.getAttribute(attribute),
  renderHTML: (attributes: Record<string, unknown>) => (attributes[name] ? { [attribute]: String(attributes[name]) } : {}),
})
const number = (name: string, attribute: string) => ({
  ...text(name, attribute),
  default: null as number | null,
  parseHTML: (element: HTMLElement) => Number(element.getAttribute(attribute)) || null,
})

const embed = (name: string, marker: string, attributes: () => Record<string, object>) =>
  Node.create({
    name,
    group: 'block',
    atom: true,
    draggable: true,
    addAttributes: attributes,
    parseHTML: () => [{ tag: `div[${marker}]` }],
    renderHTML: ({ HTMLAttributes }) => ['div', mergeAttributes({ [marker]: '' }, HTMLAttributes)],
    // Markdown has no word for it: it stays as the markup it is read from.
    renderMarkdown: ({ attrs = {} }) => {
      const element = document.createElement('div')
      element.setAttribute(marker, '')
      for (const [key, { renderHTML }] of Object.entries(attributes()) as [string, ReturnType<typeof text>][]) {
        for (const [attribute, value] of Object.entries(renderHTML({ [key]: attrs[key] }))) element.setAttribute(attribute, String(value))
      }
      return element.outerHTML
    },
  })

const placed = {
  height: number('height', 'data-embed-height'),
  width: number('width', 'data-embed-width'),
  display: text('display', 'data-embed-display'),
}
/** A live work widget, a widget file or a stored document. */
export const WidgetEmbed = embed('widgetEmbed', 'data-widget-embed', () => ({ widgetId: text('widgetId', 'data-widget-embed'), ...placed }))
export const OfficeEmbed = embed('officeEmbed', 'data-office-embed', () => ({
  documentId: text('documentId', 'data-office-embed'),
  ...placed,
}))
export const SnippetEmbed = embed('snippetEmbed', 'data-snippet-embed', () => ({
  snippetId: text('snippetId', 'data-snippet-embed'),
  showChrome: {
    default: false,
    parseHTML: (element: HTMLElement) => element.getAttribute('data-snippet-chrome') === 'true',
    renderHTML: ({ showChrome }: Record<string, unknown>) => (showChrome === true ? { 'data-snippet-chrome': 'true' } : {}),
  },
}))

const json = (name: string, attribute: string) => ({
  default: [] as unknown[],
  parseHTML(element: HTMLElement) {
    try {
      const value: unknown = JSON.parse(element.getAttribute(attribute) ?? '[]')
      return Array.isArray(value) ? value : []
    } catch {
      return []
    }
  },
  renderHTML: (attributes: Record<string, unknown>) => ({ [attribute]: JSON.stringify(attributes[name] ?? []) }),
})
export const TableOfContents = embed('tableOfContents', 'data-table-of-contents', () => ({ items: json('items', 'data-items') }))

/** What is typed behind a footnote looks like the words before it. */
const wordsGoOn = new Plugin({
  appendTransaction(_transactions, _before, { selection, storedMarks, tr }) {
    const { $from, empty } = selection
    if (!empty || storedMarks || $from.nodeBefore?.type.name !== 'footnote' || $from.marks().length) return null
    const words = $from.parent.children.slice(0, $from.index()).findLast(({ isText }) => isText)
    const marks = words?.marks.filter(({ type }) => type.spec.inclusive !== false) ?? []
    return marks.length ? tr.setStoredMarks(marks) : null
  },
})

export const FootnoteNode = Node.create({
  name: 'footnote',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => ({ text: text('text', 'data-footnote') }),
  // Before raised text, which every other such element is.
  parseHTML: () => [{ tag: 'sup[data-footnote], sup.zv-footnote', priority: 60 }],
  renderHTML: ({ HTMLAttributes }) => ['sup', mergeAttributes({ class: 'zv-footnote' }, HTMLAttributes)],
  renderMarkdown: ({ attrs }) => (attrs?.text ? ` (${attrs.text})` : ''),
  addProseMirrorPlugins: () => [wordsGoOn],
})
