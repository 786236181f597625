// The keys that the studio begins with.
import type { KeyCombo } from './keyCombo.ts'

type Row = readonly [commandId: string, prevent?: 'prevent']
const P = 'prevent'

/** Several keys may name one command. Without "prevent" the browser acts too: it is what sends the events of the clipboard. */
export const DEFAULT_COMMAND_KEYS: Readonly<Record<KeyCombo, Row>> = {
  'mod+z': ['edit.undo', P],
  'shift+mod+z': ['edit.redo', P],
  'mod+y': ['edit.redo', P],
  'mod+x': ['edit.cut'],
  'mod+c': ['edit.copy'],
  'mod+v': ['edit.paste'],
  'mod+f': ['edit.pasteInFront', P],
  'mod+b': ['edit.pasteBehind', P],
  'shift+mod+v': ['edit.pasteInPlace', P],
  'alt+shift+mod+v': ['edit.pasteOnAllArtboards', P],
  'mod+a': ['edit.selectAll', P],
  'alt+mod+a': ['edit.selectAllOnArtboard', P],
  'shift+mod+a': ['edit.deselect', P],
  'alt+mod+]': ['edit.selectAbove', P],
  'alt+mod+[': ['edit.selectBelow', P],
  f2: ['type.edit', P],
  backspace: ['edit.delete', P],
  delete: ['edit.delete', P],
  escape: ['edit.escape', P],
  enter: ['pen.finish', P],
  left: ['edit.nudgeLeft', P],
  right: ['edit.nudgeRight', P],
  up: ['edit.nudgeUp', P],
  down: ['edit.nudgeDown', P],
  'mod+left': ['edit.narrow', P],
  'mod+right': ['edit.widen', P],
  'mod+up': ['edit.lower', P],
  'mod+down': ['edit.heighten', P],
  'alt+shift+mod+k': ['edit.keyboardShortcuts', P],
  'mod+g': ['object.group', P],
  'shift+mod+g': ['object.ungroup', P],
  'mod+d': ['object.transformAgain', P],
  'alt+shift+mod+d': ['object.transform.each', P],
  'shift+mod+m': ['object.transform.move', P],
  'mod+[': ['object.arrange.backward', P],
  'mod+]': ['object.arrange.forward', P],
  'shift+mod+[': ['object.arrange.back', P],
  'shift+mod+]': ['object.arrange.front', P],
  'mod+2': ['object.lock.selection', P],
  'alt+mod+2': ['object.unlockAll', P],
  'mod+3': ['object.hide.selection', P],
  'alt+mod+3': ['object.showAll', P],
  'mod+7': ['object.clip.make', P],
  'alt+mod+7': ['object.clip.release', P],
  'mod+8': ['object.compound.make', P],
  'alt+shift+mod+8': ['object.compound.release', P],
  'mod+j': ['path.join', P],
  'alt+mod+j': ['path.average', P],
  'alt+shift+mod+j': ['path.averageJoin', P],
  'shift+mod+p': ['file.place', P],
  'mod+0': ['view.fit', P],
  'alt+mod+0': ['view.fitAll', P],
  'mod+1': ['view.actualSize', P],
  'mod+=': ['view.zoomIn', P],
  'shift+mod+=': ['view.zoomIn', P],
  'mod+-': ['view.zoomOut', P],
  "mod+'": ['view.grid', P],
  'shift+pageup': ['view.previousArtboard', P],
  'shift+pagedown': ['view.nextArtboard', P],
  '[': ['brush.smaller', P],
  ']': ['brush.larger', P],
}

/** The window's own: no tool and no command can have them. */
export const APP_KEPT_KEYS: ReadonlySet<KeyCombo> = new Set([
  ...['mod+k', 'mod+,', 'mod+q', 'mod+w', 'mod+n', 'mod+t', 'mod+p', 'mod+s', 'mod+/', 'mod+enter', 'mod+m', 'mod+h', 'tab', 'shift+tab'],
])

export type ReservedReason = 'tool' | 'command'
export const RESERVED_REASONS: Readonly<Record<ReservedReason, string>> = {
  tool: 'This tool is still to come.',
  command: 'This command is still to come.',
}
/** What these keys do elsewhere, for tools and commands that the studio does not have yet: pressed here, they do nothing. */
export const RESERVED_ILLUSTRATOR_KEYS: Readonly<Record<KeyCombo, readonly [id: string, label: string, reason: ReservedReason]>> = {
  y: ['tool:magicWand', 'Magic Wand', 'tool'],
  w: ['tool:blend', 'Blend', 'tool'],
  g: ['tool:gradient', 'Gradient', 'tool'],
  u: ['tool:mesh', 'Mesh', 'tool'],
  'shift+w': ['tool:width', 'Width', 'tool'],
  'shift+m': ['tool:shapeBuilder', 'Shape Builder', 'tool'],
  'shift+s': ['tool:symbolSprayer', 'Symbol Sprayer', 'tool'],
  j: ['tool:columnGraph', 'Column Graph', 'tool'],
  'shift+mod+o': ['type.outlines', 'Create Outlines', 'command'],
  'shift+mod+e': ['effect.again', 'Apply Last Effect', 'command'],
  'mod+r': ['view.rulers', 'Show Rulers', 'command'],
  'mod+u': ['view.smartGuides', 'Smart Guides', 'command'],
}
