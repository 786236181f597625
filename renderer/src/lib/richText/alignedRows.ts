// What is written in a new row of a table stands as its column does: figures at the right.
import { type Command, Extension } from '@tiptap/core'
import { addRowAfter, addRowBefore, isInTable, selectedRect, TableMap } from '@tiptap/pm/tables'

const adding =
  (isBelow: boolean): Command =>
  ({ state, tr, dispatch }) => {
    if (!dispatch || !isInTable(state)) return isInTable(state)
    const { top, bottom, tableStart } = selectedRect(state)
    const add = isBelow ? addRowAfter : addRowBefore
    add(state, dispatch)
    const table = tr.doc.nodeAt(tableStart - 1)
    if (!table) return true
    const { map, width } = TableMap.get(table)
    const row = isBelow ? bottom : top
    const beside = isBelow ? [row - 1, row + 1] : [row + 1, row - 1]
    for (let column = 0; column < width; column++) {
      const at = map[row * width + column] ?? 0
      const cell = table.nodeAt(at)
      const others = beside.map((other) => map[other * width + column])
      const like = others.map((other) => (other === undefined ? null : table.nodeAt(other))).find((other) => other?.type === cell?.type)
      const textAlign = like?.firstChild?.attrs.textAlign
      if (textAlign && !others.includes(at)) tr.setNodeAttribute(tableStart + at + 1, 'textAlign', textAlign)
    }
    return true
  }

export const alignedRows = Extension.create({
  name: 'alignedRows',
  addCommands: () => ({ addRowAfter: () => adding(true), addRowBefore: () => adding(false) }),
})
