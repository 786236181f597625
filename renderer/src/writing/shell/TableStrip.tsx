// The tab that stands there while the cursor is in a table.
import type { ChainedCommands } from '@tiptap/core'
import { BarButton, BarColorSwatch, BarToggle } from '../../editorKit/index.ts'
import { addCells } from '../addCells.ts'
import { useFact } from '../facts.ts'
import { useDocSession } from '../session.ts'
import { HIGHLIGHTS } from './choices.ts'
import { Rule } from './FormatStrip.tsx'

export function TableStrip() {
  const { editor } = useDocSession()
  const colour = useFact((facts) => facts.cellColour)
  const hasHeader = useFact((facts) => facts.hasHeaderRow)
  const repeats = useFact((facts) => facts.headerRepeats)
  const canMerge = useFact((facts) => facts.canMerge)
  const button = (icon: string, label: string, run: (chain: ChainedCommands) => ChainedCommands, more = {}) => (
    <BarButton icon={icon} label={label} onClick={() => run(editor.chain().focus()).run()} {...more} />
  )
  return (
    <>
      {button('add_row_above', 'Add a row above', (chain) => addCells(chain, 'above'))}
      {button('add_row_below', 'Add a row below', (chain) => addCells(chain, 'below'))}
      {button('add_column_left', 'Add a column at the left', (chain) => addCells(chain, 'left'))}
      {button('add_column_right', 'Add a column at the right', (chain) => addCells(chain, 'right'))}
      <Rule />
      {button('cell_merge', 'Merge or split the selected cells', (chain) => chain.mergeOrSplit(), {
        disabled: !canMerge,
        disabledReason: 'Select several cells, or one that was merged.',
      })}
      <BarToggle
        icon="toolbar"
        label="First row is a header"
        pressed={hasHeader}
        onChange={() => editor.chain().focus().toggleHeaderRow().run()}
      />
      <BarToggle
        icon="repeat"
        label="Repeat the header on every page"
        pressed={repeats}
        onChange={(on) => editor.chain().focus().updateAttributes('table', { headerRepeat: on }).run()}
      />
      <BarColorSwatch
        icon="format_color_fill"
        label="Colour behind the cells"
        value={colour ?? undefined}
        palette={HIGHLIGHTS}
        allowNone
        testid="doc-cell-colour"
        onChange={(next) =>
          editor
            .chain()
            .focus()
            .setCellAttribute('background', next ?? null)
            .run()
        }
      />
      <Rule />
      <BarButton label="Delete row" onClick={() => editor.chain().focus().deleteRow().run()} />
      <BarButton label="Delete column" onClick={() => editor.chain().focus().deleteColumn().run()} />
      <BarButton label="Delete table" testid="doc-delete-table" onClick={() => editor.chain().focus().deleteTable().run()} />
    </>
  )
}
