// Blocks of code in the colours of their language. The library looks through the whole text for such blocks at every key, and colours
// all of them anew whenever one comes or goes. Here only what has changed is looked at.
import { InputRule } from '@tiptap/core'
import { CodeBlockLowlight } from '@tiptap/extension-code-block-lowlight'
import { Fragment, type Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { Decoration, type DecorationSet } from '@tiptap/pm/view'
import { writeNotesOut } from './wholeBlocks.ts'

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

const attributesOf = (one: Decoration) => (one as unknown as { type: { attrs: Record<string, string> } }).type.attrs

/** The blocks that are other ones than before, and where the first of them begins. */
function changedBlocks(before: Node, doc: Node): { blocks: readonly Node[]; from: number; to: number } {
  const most = Math.min(before.childCount, doc.childCount)
  let first = 0
  let from = 0
  while (first < most && before.child(first) === doc.child(first)) from += doc.child(first++).nodeSize
  let same = 0
  let to = doc.content.size
  while (same < most - first && before.child(before.childCount - 1 - same) === doc.child(doc.childCount - 1 - same))
    to -= doc.child(doc.childCount - 1 - same++).nodeSize
  return { blocks: doc.children.slice(first, doc.childCount - same), from, to }
}

export const ColouredCode = CodeBlockLowlight.extend({
  addInputRules() {
    // Not through `parent`: whatever extends this one again would write the notes out again.
    return (CodeBlockLowlight.config.addInputRules?.call(this) ?? []).map(
      ({ find, handler, undoable }) =>
        new InputRule({ find, undoable, handler: (props) => writeNotesOut(props.state.tr, () => handler(props)) }),
    )
  },
  addProseMirrorPlugins() {
    return (this.parent?.() ?? []).map((plugin: Plugin<DecorationSet>) => {
      const { state } = plugin.spec
      if (!state) return plugin
      const apply: typeof state.apply = (transaction, colours) => {
        if (!transaction.docChanged) return colours
        const { before, doc, mapping } = transaction
        const moved = colours.map(mapping, doc)
        if (changesWordsOnly(transaction)) return moved
        const { blocks, from, to } = changedBlocks(before, doc)
        const part = doc.copy(Fragment.fromArray([...blocks]))
        const fresh = state.init.call(plugin, {}, { doc: part } as EditorState).find()
        const own = fresh.map((one) => Decoration.inline(from + one.from, from + one.to, attributesOf(one)))
        return moved.remove(moved.find(from, to)).add(doc, own)
      }
      return new Plugin({ ...plugin.spec, state: { ...state, apply } })
    })
  },
})
