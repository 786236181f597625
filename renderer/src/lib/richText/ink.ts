// The colour of words. Most were chosen on paper, and pasted text brings black along: the style sheet makes one of it that can be read in
// the dark, and needs it as a variable for that.
import { Color } from '@tiptap/extension-text-style'

export const Ink = Color.extend({
  addGlobalAttributes() {
    return (this.parent?.() ?? []).map((group) => {
      const { color } = group.attributes
      const renderHTML = (attributes: Record<string, unknown>) => {
        const shown = color?.renderHTML?.(attributes)
        return shown?.style ? { style: `--ink: ${attributes.color}; ${shown.style}` } : {}
      }
      return { ...group, attributes: { color: { ...color, renderHTML } } }
    })
  },
})
