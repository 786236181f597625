// Comments and tracked changes as they lie in the text. Their tools belong to the document editor.
import { Extension, Mark, mergeAttributes } from '@tiptap/core'

const fromData = (name: string) => (element: HTMLElement) => element.getAttribute(`data-${name}`)

export const CommentMark = Mark.create({
  name: 'comment',
  // What people said is no formatting, and stays when that is cleared.
  clearable: false,
  inclusive: false,
  excludes: '',
  addAttributes: () => ({
    commentId: {
      default: null,
      parseHTML: fromData('comment-id'),
      renderHTML: ({ commentId }) => (commentId ? { 'data-comment-id': commentId } : {}),
    },
  }),
  parseHTML: () => [{ tag: 'span[data-comment-id]' }],
  renderHTML: ({ HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { class: 'zv-comment' }), 0],
  renderMarkdown: (node, helpers) => helpers.renderChildren(node),
})

/** Only what is a colour may get into a style. */
const colourStyle = (color: unknown) =>
  typeof color === 'string' && globalThis.CSS?.supports('color', color) ? { style: `--tc-color: ${color}` } : {}

function changeMark(name: 'insertion' | 'deletion', tag: 'ins' | 'del', className: string) {
  return Mark.create({
    name,
    clearable: false,
    // What is typed beside a suggestion is no part of it.
    inclusive: false,
    addAttributes: () => ({
      author: { default: null, parseHTML: fromData('author'), renderHTML: ({ author }) => (author ? { 'data-author': author } : {}) },
      color: {
        default: null,
        parseHTML: fromData('color'),
        renderHTML: ({ color }) => (color ? { 'data-color': color, ...colourStyle(color) } : {}),
      },
      ts: {
        default: null,
        parseHTML: (element: HTMLElement) => Number(element.getAttribute('data-ts')) || null,
        renderHTML: ({ ts }) => (ts ? { 'data-ts': ts } : {}),
      },
      // Older texts drew their changes with lines of their own, which go with them.
      legacyStyle: { default: null, rendered: false, parseHTML: (element: HTMLElement) => element.localName === 'span' || null },
    }),
    parseHTML: () => [{ tag: `${tag}.${className}`, priority: 60 }, { tag: `span.${className}` }],
    renderHTML: ({ HTMLAttributes }) => [tag, mergeAttributes(HTMLAttributes, { class: className }), 0],
    renderMarkdown: (node, helpers) => helpers.renderChildren(node),
  })
}
export const InsertionMark = changeMark('insertion', 'ins', 'tc-insert')
export const DeletionMark = changeMark('deletion', 'del', 'tc-delete')

/** Paragraphs that somebody suggests to begin, and things without words. */
export const SuggestedBlocks = Extension.create({
  name: 'suggestedBlocks',
  addGlobalAttributes: () => [
    {
      types: [
        'paragraph',
        'heading',
        'codeBlock',
        'horizontalRule',
        'image',
        'widgetEmbed',
        'officeEmbed',
        'snippetEmbed',
        'tableOfContents',
      ],
      attributes: {
        added: {
          default: null,
          keepOnSplit: false,
          parseHTML: (element) => element.hasAttribute('data-added') || null,
          renderHTML: ({ added }) => (added ? { 'data-added': '' } : {}),
        },
      },
    },
  ],
})
