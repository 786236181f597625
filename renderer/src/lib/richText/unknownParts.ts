// Parts of a text that this version does not know. They are shown as such, and written back as they came.
import { Mark, Node } from '@tiptap/core'

const part = { part: { default: null, rendered: false } }

export const UnknownBlock = Node.create({
  name: 'unknownBlock',
  group: 'block',
  atom: true,
  addAttributes: () => part,
  renderHTML: () => ['div', { class: 'zv-unknown' }, 'This part was made by a newer version. It is kept as it is.'],
  renderMarkdown: () => '',
})
export const UnknownInline = Node.create({
  name: 'unknownInline',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => part,
  renderHTML: () => ['span', { class: 'zv-unknown' }, '…'],
  renderMarkdown: () => '',
})
export const UnknownMark = Mark.create({
  name: 'unknownMark',
  excludes: '',
  addAttributes: () => part,
  renderHTML: () => ['span', 0],
  renderMarkdown: (node, helpers) => helpers.renderChildren(node),
})
