// Parts of a text that this version does not know. They are shown as such, and written back as they came, also after a cut and a paste.
import { Mark, Node } from '@tiptap/core'
import { isObject, parseJson } from '../../../../shared/records/common.ts'

const MARKER = 'data-unknown-part'
const part = {
  part: {
    default: null,
    parseHTML: (element: HTMLElement) => {
      const value = parseJson(element.getAttribute(MARKER))
      return isObject(value) ? value : null
    },
    renderHTML: (attributes: Record<string, unknown>) => (attributes.part ? { [MARKER]: JSON.stringify(attributes.part) } : {}),
  },
}

export const UnknownBlock = Node.create({
  name: 'unknownBlock',
  group: 'block',
  atom: true,
  addAttributes: () => part,
  parseHTML: () => [{ tag: `div[${MARKER}]` }],
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    { class: 'zv-unknown', ...HTMLAttributes },
    'This part was made by a newer version. It is kept as it is.',
  ],
  renderMarkdown: () => '',
})
export const UnknownInline = Node.create({
  name: 'unknownInline',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => part,
  parseHTML: () => [{ tag: `span.zv-unknown[${MARKER}]` }],
  renderHTML: ({ HTMLAttributes }) => ['span', { class: 'zv-unknown', ...HTMLAttributes }, '…'],
  renderMarkdown: () => '',
})
export const UnknownMark = Mark.create({
  name: 'unknownMark',
  clearable: false,
  excludes: '',
  addAttributes: () => part,
  parseHTML: () => [{ tag: `span[${MARKER}]:not(.zv-unknown)` }],
  renderHTML: ({ HTMLAttributes }) => ['span', HTMLAttributes, 0],
  renderMarkdown: (node, helpers) => helpers.renderChildren(node),
})
