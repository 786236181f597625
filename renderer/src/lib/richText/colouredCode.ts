// Blocks of code in the colours of their language. The library looks through the whole text for such blocks at every key; most keys
// change a line elsewhere, and then there is nothing to look for.
import { CodeBlockLowlight } from '@tiptap/extension-code-block-lowlight'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import type { DecorationSet } from '@tiptap/pm/view'

/** Whether all that changed are words of paragraphs. */
function changesWordsOnly({ steps, docs }: Transaction): boolean {
  return steps.every((step, index) => {
    const before = docs[index]
    if (!(step instanceof ReplaceStep) || !before) return false
    const $from = before.resolve(step.from)
    const { slice } = step
    const addsWords = slice.openStart === 0 && slice.openEnd === 0 && (!slice.size || slice.content.firstChild?.isInline === true)
    return addsWords && $from.parent.isTextblock && !$from.parent.type.spec.code && step.to <= $from.end()
  })
}

export const ColouredCode = CodeBlockLowlight.extend({
  addProseMirrorPlugins() {
    return (this.parent?.() ?? []).map((plugin: Plugin<DecorationSet>) => {
      const { state } = plugin.spec
      if (!state) return plugin
      const apply: typeof state.apply = (transaction, colours, ...states) =>
        changesWordsOnly(transaction)
          ? colours.map(transaction.mapping, transaction.doc)
          : state.apply.call(plugin, transaction, colours, ...states)
      return new Plugin({ ...plugin.spec, state: { ...state, apply } })
    })
  },
})
