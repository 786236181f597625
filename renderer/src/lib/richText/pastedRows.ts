// Whole rows that are pasted where the caret stands in a table as wide are rows of their own: the library would write over the words there.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import { isInTable, __pastedCells as readCells, selectedRect } from '@tiptap/pm/tables'

/** A picture has no words either. */
const isEmptyCell = ({ childCount, firstChild }: Node) => childCount === 1 && !!firstChild?.isTextblock && !firstChild.childCount

export const pastedRows = Extension.create({
  name: 'pastedRows',
  // Before that of tables.
  priority: 200,
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('pastedRows'),
      props: {
        handlePaste(view, _event, slice) {
          const { selection, tr, schema } = view.state
          const cells = selection instanceof TextSelection && isInTable(view.state) ? readCells(slice) : null
          if (!cells || !schema.nodes.tableRow) return false
          const { map, table, tableStart, top } = selectedRect(view.state)
          const written = table.children.slice(top, top + cells.height)
          if (cells.width !== map.width || written.every(({ children }) => children.every(isEmptyCell))) return false
          const { parent, parentOffset } = selection.$to
          const isHead = table.child(top).children.every(({ type }) => type.name === 'tableHeader')
          const isBehind = isHead || (parentOffset > 0 && parentOffset === parent.content.size)
          const row = top + Number(isBehind)
          // A cell over several rows can't be parted.
          const above = map.map.slice((row - 1) * map.width, row * map.width)
          if (row > 0 && above.some((cell, column) => cell === map.map[row * map.width + column])) return false
          const at = table.children.slice(0, row).reduce((place, { nodeSize }) => place + nodeSize, tableStart)
          const { tableRow } = schema.nodes
          const rows = cells.rows.map((content) => tableRow.create(null, content))
          tr.insert(at, rows)
          tr.setSelection(TextSelection.near(tr.doc.resolve(tr.mapping.map(at)), -1))
          view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
          return true
        },
      },
    }),
  ],
})
