// The look that was chosen for the next letters stays while only the line around the caret becomes another one.
import { Extension } from '@tiptap/core'
import { Mark } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'

/** What begins a list or quote, or was looked for in the menu behind "/". */
const SIGNS = /^(?:[-+*>]|\d+\.|\[[ xX]?\]|\/.*)\s?$/

/** Where the caret would be without a move of its own; null where all around it was made anew. */
function follow(transactions: readonly Transaction[], from: number): number | null {
  let at = from
  for (const { mapping } of transactions) {
    const { pos, deleted } = mapping.mapResult(at)
    if (deleted) return null
    at = pos
  }
  return at
}

const chosenLook = () =>
  new Plugin({
    key: new PluginKey('chosenLook'),
    appendTransaction(transactions, { selection, storedMarks }, now) {
      const before = selection.$from
      const after = now.selection.$from
      if (!selection.empty || !now.selection.empty || now.storedMarks || !transactions.some(({ docChanged }) => docChanged)) return null
      const isKind = before.parent.type === after.parent.type || /Item$/.test(after.node(-1)?.type.name ?? '')
      if (!isKind || (follow(transactions, before.pos) ?? after.pos) !== after.pos) return null
      // They go, and leave their look.
      const isEmptied = !after.parent.content.size && SIGNS.test(before.parent.textContent)
      const isSame = before.parentOffset === after.parentOffset && before.parent.content.eq(after.parent.content)
      const look = storedMarks ?? before.marks()
      return (isEmptied || (isSame && storedMarks)) && !Mark.sameSet(look, after.marks()) ? now.tr.setStoredMarks(look) : null
    },
  })

export const ChosenLook = Extension.create({ name: 'chosenLook', addProseMirrorPlugins: () => [chosenLook()] })
