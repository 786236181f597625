// All that turns, scales and mirrors the selection.
import { BarDropdownMenu, BarGroup, type BarMenuItem, BarToggle, commandShortcut } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { commandById, type DrawRibbonGroup } from '../core/registry.ts'
import { editorCommandOf } from '../menus/editorCommand.ts'
import { DrawCommandButton, useDraw } from '../shell/controls.tsx'
import { patchTransformPrefs, useTransformPrefs } from '../transform/prefs.ts'
import styles from './controls.module.css'
import { selectedObjects } from './selectionReads.ts'
import { TransformFields } from './TransformFields.tsx'

const DIALOGS = ['move', 'rotate', 'reflect', 'scale', 'shear', null, 'each', 'resetBoundingBox']

function menuItems(editor: DrawEditor): (BarMenuItem | 'sep')[] {
  return DIALOGS.flatMap((name): BarMenuItem | 'sep' | [] => {
    const command = name === null ? undefined : commandById(`object.transform.${name}`)
    if (!command) return name === null ? 'sep' : []
    const item = editorCommandOf(editor, command)
    const shortcut = commandShortcut(item)
    const isOff = !(command.enabled?.(editor) ?? true)
    const hint = isOff ? command.disabledReason?.(editor) : undefined
    return { label: item.label, run: item.run, ...(shortcut && { shortcut }), ...(isOff && { disabled: true }), ...(hint && { hint }) }
  })
}

function Transform({ editor }: { editor: DrawEditor }) {
  const { scaleCorners, scaleStrokes } = useTransformPrefs()
  // The menu tells what is possible with the selection.
  useDraw(editor, selectedObjects)
  return (
    <>
      <BarGroup label="Transform" readOnlySafe>
        <TransformFields editor={editor} whole />
      </BarGroup>
      <hr />
      <BarGroup label="Flip">
        <DrawCommandButton editor={editor} id="object.flipHorizontal" />
        <span className={styles.turned}>
          <DrawCommandButton editor={editor} id="object.flipVertical" />
        </span>
      </BarGroup>
      <hr />
      <BarGroup label="Transform options" readOnlySafe>
        <BarToggle
          icon="rounded_corner"
          label="Scale Corners"
          pressed={scaleCorners}
          readOnlySafe
          onChange={(next) => patchTransformPrefs({ scaleCorners: next })}
        />
        <BarToggle
          icon="line_weight"
          label="Scale Strokes & Effects"
          pressed={scaleStrokes}
          readOnlySafe
          onChange={(next) => patchTransformPrefs({ scaleStrokes: next })}
        />
      </BarGroup>
      <hr />
      <DrawCommandButton editor={editor} id="object.transformAgain" icon="replay" />
      <BarDropdownMenu icon="transform" label="Transform" items={menuItems(editor)} />
    </>
  )
}
export default { id: 'transform', tab: 'transform', order: 0, render: (editor) => <Transform editor={editor} /> } satisfies DrawRibbonGroup
