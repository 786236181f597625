// A mention inside the composer: one unit for the caret, for deleting and for copying.
import { mergeAttributes, Node } from '@tiptap/core'
import { glyphOf } from '../../lib/icons/SymbolIcon.tsx'

const attribute = (key: string, name: string, otherwise: string | null = '') => ({
  default: otherwise,
  parseHTML: (element: HTMLElement) => element.getAttribute(name) ?? otherwise,
  renderHTML: (attributes: Record<string, unknown>) => (attributes[key] ? { [name]: attributes[key] } : {}),
})

export const MentionNode = Node.create({
  name: 'mention',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: true,
  addAttributes: () => ({
    kind: attribute('kind', 'data-mention-kind'),
    id: attribute('id', 'data-mention-id'),
    title: attribute('title', 'data-mention-title'),
    icon: attribute('icon', 'data-mention-icon', 'attachment'),
    taskId: attribute('taskId', 'data-mention-task', null),
    conversationKey: attribute('conversationKey', 'data-mention-conv'),
  }),
  parseHTML: () => [{ tag: 'span[data-mention-kind]' }],
  renderText: ({ node }) => `@${node.attrs.title}`,
  renderHTML({ node, HTMLAttributes }) {
    const { icon, title } = node.attrs
    const own = { class: 'assistant-mention', 'data-tip': `${title} — referenced for this conversation` }
    return [
      'span',
      mergeAttributes(HTMLAttributes, own),
      ['i', { 'aria-hidden': 'true', class: 'material-symbols-outlined' }, glyphOf(icon) ?? ''],
      String(title),
    ]
  },
})
