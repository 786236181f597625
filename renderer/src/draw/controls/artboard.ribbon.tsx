// The active artboard: its name, its size, and making further ones.
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { BarDialogButton, BarGroup, BarSelect, BarToggle } from '../../editorKit/index.ts'
import { artboardEditBlocker } from '../commands/artboards.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { LEAST_SIDE, MOST_SIDE } from '../dialogs/artboardFigures.ts'
import { commandKeyLabel } from '../keys/keyMap.ts'
import { DrawCommandButton, useDraw } from '../shell/controls.tsx'
import { ArtboardNameField, artboardSizes, chooseArtboardSize, patchArtboardField } from './ArtboardFields.tsx'
import styles from './controls.module.css'
import { NamedNumber } from './NamedNumber.tsx'

function ArtboardControls({ editor }: { editor: DrawEditor }) {
  const board = useDraw(editor, ({ doc }) => activeArtboard(doc))
  const artboards = useDraw(editor, ({ doc }) => doc.artboards)
  const blocker = useDraw(editor, artboardEditBlocker)
  const { h, id, name, presetId, w } = board
  const off = blocker === undefined ? {} : { disabled: true, disabledReason: blocker }
  const range = { min: LEAST_SIDE, max: MOST_SIDE, width: 52 }
  const turn = () => editor.run('artboard.patch', { id, label: 'Artboard orientation', patch: { w: h, h: w } })
  const shortcut = commandKeyLabel('window.artboards')
  return (
    <>
      <BarGroup label="Artboard">
        <span className={styles.fact}>
          {artboards.indexOf(board) + 1} of {artboards.length}
        </span>
        <ArtboardNameField
          value={name}
          disabledReason={blocker}
          onCommit={(next, typing) => editor.history.together(typing, () => editor.run('artboard.rename', { id, name: next }))}
        />
      </BarGroup>
      <hr />
      <BarGroup label="Size">
        <NamedNumber
          name="W"
          label="Artboard width"
          value={w}
          {...range}
          {...off}
          onChange={(value) => patchArtboardField(editor, board, 'w', Math.round(value))}
        />
        <NamedNumber
          name="H"
          label="Artboard height"
          value={h}
          {...range}
          {...off}
          onChange={(value) => patchArtboardField(editor, board, 'h', Math.round(value))}
        />
        <BarSelect
          label="Preset"
          value={presetId ?? ''}
          options={artboardSizes(board)}
          width={184}
          {...off}
          onChange={(value) => chooseArtboardSize(editor, board, value)}
        />
        <BarToggle
          icon="crop_portrait"
          label="Portrait"
          pressed={h > w}
          {...(h > w && { disabled: true, disabledReason: 'already portrait' })}
          {...off}
          onChange={turn}
        />
        <BarToggle
          icon="crop_landscape"
          label="Landscape"
          pressed={w > h}
          {...(w >= h && { disabled: true, disabledReason: 'already landscape' })}
          {...off}
          onChange={turn}
        />
      </BarGroup>
      <hr />
      <BarGroup label="Artboards" readOnlySafe>
        <DrawCommandButton editor={editor} id="artboard.toggleMoveArt" label="Move/copy artwork with artboard" />
        <DrawCommandButton editor={editor} id="artboard.new" />
        <DrawCommandButton editor={editor} id="artboard.duplicate" />
        <DrawCommandButton editor={editor} id="artboard.delete" />
        <BarDialogButton label="Options" {...off} onOpen={() => editor.run('artboard.options')} />
        <BarDialogButton
          label="Artboards"
          readOnlySafe
          {...(shortcut && { shortcut })}
          onOpen={() => editor.run('window.artboards', true)}
        />
      </BarGroup>
    </>
  )
}
export default {
  id: 'artboard',
  tab: 'artboard',
  order: 0,
  render: (editor) => <ArtboardControls editor={editor} />,
} satisfies DrawRibbonGroup
