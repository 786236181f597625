// The tools at the left of the studio, then its panels.
import type { RailItem } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { keyHint } from '../core/keyPointer.ts'
import { commandById, drawPanels } from '../core/registry.ts'
import { formatKeyCombo } from '../keys/keyCombo.ts'
import { commandKeyLabel, toolKey } from '../keys/keyMap.ts'
import { type DrawTool, listDrawTools } from '../tools/registry.ts'

type Item = RailItem<DrawEditor>

/** The families of tools in the order of the rail: selecting, paths, type, shapes, painting, transforming, artboards. */
const SECTIONS: Readonly<Record<DrawTool['group'], number>> = { 0: 0, 1: 1, 3: 2, 2: 3, 4: 5, 6: 6, 5: 7 }
const IMAGE_SECTION = 4
const PANEL_SECTION = 8
const KEEPS = 'Double-click to keep this tool after one shape'

/** What the rail knows of the pointer and of earlier picks. */
export interface RailHand {
  isAltHeld: () => boolean
  onFlyoutPick: (flyout: string, id: string) => void
}
/** Pressed with Alt, a button that several tools share goes on to its next one. */
function takeNext(editor: DrawEditor, flyout: string, shown: string, { onFlyoutPick }: RailHand): void {
  const members = listDrawTools().filter((tool) => tool.flyout === flyout && !tool.hidden)
  const next = members[(members.findIndex(({ id }) => id === shown) + 1) % members.length]
  if (!next) return
  onFlyoutPick(flyout, next.id)
  editor.setTool(next.id)
}

/** Chosen by key, or from the menu of a button: the tool is used in the drawing, so that gets the keyboard. */
function take(editor: DrawEditor, tool: DrawTool): void {
  editor.setTool(tool.id)
  if (!document.activeElement?.closest('[data-testid=draw-rail]')) return
  if (!editor.get().readOnly) editor.status(keyHint(tool))
  editor.ui.focus()
}

function toolItem(tool: DrawTool, hand?: RailHand): Item {
  const { flyout, group, icon, id, label, onOptions, order, readOnlySafe } = tool
  const combo = toolKey(id)
  const isShape = group === 2 || group === 3
  const lock = (editor: DrawEditor) => {
    editor.setTool(id)
    editor.set({ toolLocked: id })
  }
  return {
    id,
    label,
    icon,
    kind: 'tool',
    role: group === 3 ? 'text' : isShape ? 'shape' : 'app',
    group: SECTIONS[group],
    order,
    ...(flyout && { flyout }),
    ...(combo && { shortcut: formatKeyCombo(combo) }),
    ...(readOnlySafe && { readOnlySafe }),
    onSelect: (editor) => (flyout && hand?.isAltHeld() ? takeNext(editor, flyout, id, hand) : take(editor, tool)),
    ...(onOptions && {
      onOptions: (editor: DrawEditor) => {
        editor.setTool(id)
        onOptions(editor)
      },
    }),
    ...(!onOptions && isShape && { onOptions: lock, optionsHint: KEEPS }),
  }
}

export function togglePanel(editor: DrawEditor, id: string): void {
  const panel = drawPanels().find((one) => one.id === id)
  if (panel?.sidePane) editor.set(({ pane }) => ({ pane: pane === id ? null : id }))
  else if (panel)
    editor.set(({ openPanels }) => ({ openPanels: openPanels.includes(id) ? openPanels.filter((one) => one !== id) : [...openPanels, id] }))
}

export function openPanel(editor: DrawEditor, id: string): void {
  const { openPanels, pane } = editor.get()
  if (!openPanels.includes(id) && pane !== id) togglePanel(editor, id)
}

export function drawRailItems(hand?: RailHand): Item[] {
  const place = commandById('file.place')
  const shortcut = commandKeyLabel('file.place')
  const tools = listDrawTools()
    .filter(({ hidden }) => !hidden)
    .map((tool) => toolItem(tool, hand))
  const image: Item[] = place
    ? [
        {
          id: 'place-image',
          label: place.label,
          icon: 'image',
          kind: 'action',
          role: 'image',
          group: IMAGE_SECTION,
          order: 0,
          ...(shortcut && { shortcut }),
          disabled: (editor) => !(place.enabled?.(editor) ?? true),
          disabledReason: (editor) => place.disabledReason?.(editor),
          onSelect: (editor) => editor.run('file.place'),
        },
      ]
    : []
  const panels = drawPanels().map(({ icon, id, order, sidePane, title }): Item => {
    const key = commandKeyLabel(`window.${id}`)
    return {
      id,
      label: title,
      icon,
      kind: 'panel',
      role: sidePane ? 'ai' : 'panel',
      group: PANEL_SECTION,
      order,
      pinned: true,
      readOnlySafe: true,
      ...(sidePane && { sidePane }),
      ...(key && { shortcut: key }),
      onSelect: (editor) => togglePanel(editor, id),
    }
  })
  return [...tools, ...image, ...panels]
}
