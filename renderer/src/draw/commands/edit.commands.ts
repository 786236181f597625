// Undo and redo, selecting, deleting, moving by the arrow keys, and the way out of whatever one is in.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { duplicateDrawObjects } from '../../../../shared/draw/ops/arrange.ts'
import { activeArtboard, idsOnArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { isolationPath } from '../../../../shared/draw/ops/hits.ts'
import { editableSelection, isSelectable } from '../../../../shared/draw/ops/selection.ts'
import { selectionFrame } from '../controls/selectionReads.ts'
import { availabilityOf, type DrawCommand, type DrawMenu, firstReason, guardWhen, notReadOnly } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { enterIsolation, leaveIsolation } from '../isolation/isolation.ts'
import { deleteChosen, moveChosen } from '../tools/anchorChoice.ts'
import { finishDrawnPath, isDrawingPath, takeBackAnchor } from '../tools/penPath.ts'
import { resizeTo } from '../transform/figures.ts'

export const menus: readonly DrawMenu[] = [{ path: 'edit', label: 'Edit', order: 10 }]

const chosen = (editor: DrawEditor): string[] => editableSelection(editor.doc(), editor.get().selection)
const withSelection = availabilityOf(
  firstReason(
    notReadOnly,
    guardWhen((editor) => chosen(editor).length > 0, 'Select something that is not locked or hidden first.'),
  ),
)

const hasShift = (event: unknown): boolean => typeof event === 'object' && event !== null && 'shiftKey' in event && event.shiftKey === true

/** Of the group that was entered, else of all layers; the lowest first. */
function selectableIds(editor: DrawEditor): string[] {
  const state = editor.get()
  const group = isolationPath(state).at(-1)
  const lists = group
    ? [group.children]
    : state.doc.layers.flatMap((layer) => (layer.kind === 'vector' && layer.visible && !layer.locked ? [layer.objects] : []))
  return lists.flatMap((objects) => objects.filter(isSelectable).map(({ id }) => id))
}

/** One after the other, and round again: the way to an object for whoever has no pointer. With Shift the others stay selected. */
function selectNext(editor: DrawEditor, by: 1 | -1, event: unknown): void {
  const ids = selectableIds(editor)
  const { selection } = editor.get()
  const places = selection.map((id) => ids.indexOf(id)).filter((at) => at >= 0)
  const from = places.length ? (by > 0 ? Math.max(...places) : Math.min(...places)) : by > 0 ? -1 : ids.length
  const next = ids[(from + by + ids.length) % ids.length]
  if (next === undefined) editor.status('There is nothing to select yet.')
  else {
    editor.select(hasShift(event) ? [...new Set([...selection, next])] : [next])
    editor.status('With Shift the others stay selected.')
  }
}

/** One level at a time: the pen's path, the group that was entered, the selection. */
function leaveLevel(editor: DrawEditor): void {
  const { curvature, editingText, isolation, pen, placing, selection } = editor.get()
  if (editingText !== null) editor.set({ editingText: null })
  // Each of its anchors was a gesture that is over: the path stays, and one step of undo takes it away.
  else if (pen || curvature) finishDrawnPath(editor)
  else if (placing) editor.setTool('select')
  else if (selection.length) editor.select([])
  else if (isolation.length) leaveIsolation(editor, isolationPath(editor.get()).length - 1)
  else editor.setTool('select')
}

function enter(editor: DrawEditor, argument: unknown): void {
  const point = argument as Partial<DrawPoint> | undefined
  if (typeof point?.x !== 'number' || typeof point.y !== 'number') return
  const hit = editor.hitTest({ x: point.x, y: point.y })
  if (hit?.type === 'group') enterIsolation(editor, hit.id)
  else if (!hit && editor.get().isolation.length) leaveIsolation(editor, isolationPath(editor.get()).length - 1)
}

/** Ten times as far with Shift. */
const stepOf = (editor: DrawEditor, event: unknown): number => (editor.doc().settings.keyIncrement ?? 1) * (hasShift(event) ? 10 : 1)

function nudge(id: string, label: string, x: number, y: number): DrawCommand {
  return {
    id: `edit.nudge${id}`,
    label,
    ...withSelection,
    run(editor, event) {
      const by = stepOf(editor, event)
      editor.history.commit(moveChosen(editor.get(), x * by, y * by), 'Move')
    },
  }
}

function resize(id: string, label: string, side: 'w' | 'h', by: 1 | -1): DrawCommand {
  return {
    id: `edit.${id}`,
    label,
    ...withSelection,
    run(editor, event) {
      const box = selectionFrame(editor.get())?.box
      if (box) resizeTo(editor, side, box[side] + by * stepOf(editor, event))
    },
  }
}

export const commands: readonly DrawCommand[] = [
  {
    id: 'edit.undo',
    label: 'Undo',
    icon: 'undo',
    menu: { path: 'edit', order: 0 },
    menuLabel: (editor) => ['Undo', editor.get().past.at(-1)?.label].filter(Boolean).join(' '),
    ...availabilityOf(
      firstReason(
        notReadOnly,
        guardWhen((editor) => editor.history.canUndo() || isDrawingPath(editor.get()) || !editor.isSettled, 'There is nothing to undo.'),
      ),
    ),
    run: (editor) => takeBackAnchor(editor) || editor.settle().then(() => editor.history.undo()),
  },
  {
    id: 'edit.redo',
    label: 'Redo',
    icon: 'redo',
    menu: { path: 'edit', order: 1 },
    menuLabel: (editor) => ['Redo', editor.get().future[0]?.label].filter(Boolean).join(' '),
    ...availabilityOf(
      firstReason(
        notReadOnly,
        guardWhen((editor) => editor.history.canRedo(), 'There is nothing to redo.'),
      ),
    ),
    run: (editor) => editor.settle().then(() => editor.history.redo()),
  },
  {
    id: 'edit.duplicate',
    label: 'Duplicate',
    icon: 'control_point_duplicate',
    menu: { path: 'edit', order: 190 },
    ...withSelection,
    run(editor) {
      const { doc, newIds } = duplicateDrawObjects(editor.doc(), chosen(editor))
      editor.history.commit(doc, 'Duplicate')
      editor.select(newIds)
    },
  },
  {
    id: 'edit.delete',
    label: 'Delete',
    icon: 'delete',
    menu: { path: 'edit', order: 200 },
    ...availabilityOf((editor) => (isDrawingPath(editor.get()) ? notReadOnly(editor) : withSelection.disabledReason(editor))),
    run(editor) {
      if (!takeBackAnchor(editor)) deleteChosen(editor)
    },
  },
  {
    id: 'edit.selectAll',
    label: 'Select all',
    icon: 'select_all',
    menu: { path: 'edit', order: 300 },
    run: (editor) => editor.select(selectableIds(editor)),
  },
  {
    id: 'edit.selectAbove',
    label: 'Select next object above',
    menu: { path: 'edit', order: 304 },
    run: (editor, event) => selectNext(editor, 1, event),
  },
  {
    id: 'edit.selectBelow',
    label: 'Select next object below',
    menu: { path: 'edit', order: 305 },
    run: (editor, event) => selectNext(editor, -1, event),
  },
  {
    id: 'edit.selectAllOnArtboard',
    label: 'Select all on active artboard',
    icon: 'select_all',
    menu: { path: 'edit', order: 302 },
    run(editor) {
      const ids = idsOnArtboard(editor.doc(), activeArtboard(editor.doc()))
      editor.select(ids)
      if (!ids.length) editor.status('Nothing on the active artboard can be selected.')
    },
  },
  {
    id: 'edit.deselect',
    label: 'Deselect',
    icon: 'deselect',
    menu: { path: 'edit', order: 303 },
    ...availabilityOf(guardWhen((editor) => editor.get().selection.length > 0, 'Nothing is selected.')),
    run: (editor) => editor.select([]),
  },
  { id: 'edit.escape', label: 'Leave', run: leaveLevel },
  { id: 'edit.enter', label: 'Enter a group', run: enter },
  nudge('Left', 'Move left', -1, 0),
  nudge('Right', 'Move right', 1, 0),
  nudge('Up', 'Move up', 0, -1),
  nudge('Down', 'Move down', 0, 1),
  resize('narrow', 'Make narrower', 'w', -1),
  resize('widen', 'Make wider', 'w', 1),
  resize('lower', 'Make lower', 'h', -1),
  resize('heighten', 'Make taller', 'h', 1),
  {
    id: 'pen.finish',
    label: 'Finish the path',
    keyWhen: (editor) => isDrawingPath(editor.get()),
    run: (editor, argument) => finishDrawnPath(editor, (argument as { close?: unknown } | undefined)?.close === true),
  },
]
