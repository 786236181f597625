// A saved piece in a page or a note of a desk, live as in documents.
import type { NodeViewRenderer } from '@tiptap/core'
import { createRoot } from 'react-dom/client'
import { SnippetEmbed } from '../../../lib/richText/embeds.ts'
import { SnippetPlace } from '../../../snippets/index.ts'

const view: NodeViewRenderer = ({ node, editor, getPos }) => {
  const dom = document.createElement('div')
  dom.contentEditable = 'false'
  const root = createRoot(dom)
  const draw = (attrs: Readonly<Record<string, unknown>>) => root.render(<SnippetPlace editor={editor} attrs={attrs} getPos={getPos} />)
  draw(node.attrs)
  return {
    dom,
    update(next) {
      if (next.type !== node.type) return false
      draw(next.attrs)
      return true
    },
    stopEvent: (event) => !event.type.startsWith('drag'),
    ignoreMutation: () => true,
    // The editor ends its views while the window is drawn.
    destroy: () => queueMicrotask(() => root.unmount()),
  }
}

export const LiveSnippet = SnippetEmbed.extend({ addNodeView: () => view })
