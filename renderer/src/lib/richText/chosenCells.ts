// Cells stay chosen where the library would leave the caret in the last of them: there, what was cut would come back a row lower, over the
// words of others, and Delete would take a letter.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'

const ARROWS = ['Up', 'Down', 'Left', 'Right'].map((side) => `Shift-Arrow${side}`)

export const ChosenCells = Extension.create({
  name: 'chosenCells',
  // After the keys of tables, which go on to the next cell while there is one.
  priority: 1,
  addKeyboardShortcuts() {
    const isAtEdge = () => this.editor.state.selection instanceof CellSelection
    return Object.fromEntries(ARROWS.map((key) => [key, isAtEdge]))
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('chosenCells'),
      appendTransaction(transactions, { selection }, now) {
        const isCut = selection instanceof CellSelection && transactions.some((one) => one.getMeta('uiEvent') === 'cut')
        if (!isCut) return null
        return now.tr.setSelection(transactions.reduce((cells, { doc, mapping }) => cells.map(doc, mapping), selection as Selection))
      },
    }),
  ],
})
