// Order, alignment, spacing, groups and masks of what is selected.
import { BarButton, BarDropdownMenu, BarGroup, BarSelect } from '../../editorKit/index.ts'
import { type AlignTo, alignHint, alignSpacing, alignTo } from '../commands/align.commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawRibbonGroup } from '../core/registry.ts'
import { DrawCommandButton, useDraw } from '../shell/controls.tsx'
import styles from './controls.module.css'
import { UnitField } from './UnitField.tsx'

const LINES = ['left', 'center', 'right', 'top', 'middle', 'bottom']
const ORDER = ['front', 'forward', 'backward', 'back'].map((direction) => `object.arrange.${direction}`)
const GROUPS: readonly (readonly [string, readonly string[]])[] = [
  ['Group', ['object.group', 'object.ungroup']],
  ['Isolation mode', ['object.isolate', 'object.exitIsolation']],
  ['Clipping mask', ['object.clip.make', 'object.clip.release', 'object.clip.editMask', 'object.clip.editContents']],
]
/** Away from their menus these would not say what they do. */
const LABELS: Readonly<Record<string, string>> = {
  ...{ left: 'left', center: 'centre', right: 'right', top: 'top', middle: 'middle', bottom: 'bottom' },
  'object.clip.make': 'Make clipping mask',
  'object.clip.release': 'Release clipping mask',
  'object.clip.editMask': 'Edit the clipping mask',
  'object.clip.editContents': 'Edit the masked contents',
}
const ICONS: Readonly<Record<string, string>> = {
  'object.clip.make': 'crop',
  'object.clip.release': 'crop_free',
  'object.clip.editMask': 'select',
  'object.clip.editContents': 'photo_library',
}
const TARGETS: readonly { value: AlignTo; label: string }[] = [
  { value: 'selection', label: 'Align to selection' },
  { value: 'key', label: 'Align to key object' },
  { value: 'artboard', label: 'Align to artboard' },
]
/** As words: pictures of lines would look as those for lining up. */
const DISTRIBUTE: Readonly<Record<string, string>> = {
  left: 'By left edges',
  center: 'By centres, across',
  right: 'By right edges',
  top: 'By top edges',
  middle: 'By centres, down',
  bottom: 'By bottom edges',
}
const SPACING = 'Distribute spacing: an exact gap, measured from the key object. Leave empty for Auto (even gaps).'

function Order({ editor }: { editor: DrawEditor }) {
  const button = (id: string) => {
    const label = LABELS[id]
    const icon = ICONS[id]
    return <DrawCommandButton key={id} editor={editor} id={id} {...(label && { label })} {...(icon && { icon })} />
  }
  return (
    <>
      <BarGroup label="Order">{ORDER.map(button)}</BarGroup>
      <hr />
      <Align editor={editor} />
      {GROUPS.map(([label, ids]) => [
        <hr key={`${label} line`} />,
        <BarGroup key={label} label={label}>
          {ids.map(button)}
        </BarGroup>,
      ])}
    </>
  )
}

function Align({ editor }: { editor: DrawEditor }) {
  const to = useDraw(editor, alignTo)
  const spacing = useDraw(editor, alignSpacing)
  const hint = useDraw(editor, alignHint)
  return (
    <>
      <BarGroup label="Align objects">
        {LINES.map((line) => (
          <DrawCommandButton key={line} editor={editor} id={`object.align.${line}`} label={`Align ${LABELS[line]}`} />
        ))}
        <BarSelect label="Align to" value={to} options={TARGETS} width={162} onChange={(next) => editor.run(`object.alignTo.${next}`)} />
      </BarGroup>
      <hr />
      <BarDropdownMenu
        icon="horizontal_distribute"
        label="Distribute"
        items={LINES.map((line) => ({ label: DISTRIBUTE[line] as string, run: () => editor.run(`object.distribute.${line}`) }))}
      />
      <BarGroup label="Distribute spacing">
        <DrawCommandButton editor={editor} id="object.distributeSpacing.v" />
        <DrawCommandButton editor={editor} id="object.distributeSpacing.h" />
        <UnitField
          editor={editor}
          name="Gap"
          label={SPACING}
          width={40}
          value={spacing}
          onCommit={(length) => editor.run('object.alignSpacing', length)}
          onClear={() => editor.run('object.alignSpacing')}
        />
        <BarButton
          label="Auto — back to even gaps between the outermost objects"
          {...(spacing === undefined && { disabled: true })}
          onClick={() => editor.run('object.alignSpacing')}
        />
      </BarGroup>
      {hint && (
        <span className={styles.hint} data-tip={hint}>
          {hint}
        </span>
      )}
    </>
  )
}
export default { id: 'order', tab: 'arrange', order: 0, render: (editor) => <Order editor={editor} /> } satisfies DrawRibbonGroup
