// New rows and columns take the cursor along: what is typed next belongs into them, and not into the cell that one came from.
import type { ChainedCommands } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { selectedRect } from '@tiptap/pm/tables'

const SIDES = {
  above: { add: (chain: ChainedCommands) => chain.addRowBefore(), first: ({ top }: Rect) => [top - 1, 0] },
  below: { add: (chain: ChainedCommands) => chain.addRowAfter(), first: ({ bottom }: Rect) => [bottom, 0] },
  left: { add: (chain: ChainedCommands) => chain.addColumnBefore(), first: ({ left }: Rect) => [0, left - 1] },
  right: { add: (chain: ChainedCommands) => chain.addColumnAfter(), first: ({ right }: Rect) => [0, right] },
} as const
type Rect = ReturnType<typeof selectedRect>

export function addCells(chain: ChainedCommands, side: keyof typeof SIDES): ChainedCommands {
  const { add, first } = SIDES[side]
  return add(chain).command(({ state, tr }) => {
    const rect = selectedRect(state)
    const [row = 0, column = 0] = first(rect)
    const cell = rect.map.map[row * rect.map.width + column]
    if (cell !== undefined) tr.setSelection(TextSelection.near(tr.doc.resolve(rect.tableStart + cell + 1)))
    return true
  })
}
