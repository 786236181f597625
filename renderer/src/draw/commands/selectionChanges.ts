// Changes of the selected objects, and what commands ask of the selection first.
import type { DrawNode } from '../../../../shared/draw/doc/types.ts'
import { clipShapeOf } from '../../../../shared/draw/geometry/clip.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { editableSelection, isSelectable, pickedPlaces } from '../../../../shared/draw/ops/selection.ts'
import { type DrawCommandGuard, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'

export const chosenIds = (editor: DrawEditor): string[] => editableSelection(editor.doc(), editor.get().selection)
export const chosenPlaces = (editor: DrawEditor) => pickedPlaces(editor.doc(), editor.get().selection)
export const hasChosen = (reason: string): DrawCommandGuard => guardWhen((editor) => chosenIds(editor).length > 0, reason)
export const hasPath = (reason: string): DrawCommandGuard =>
  guardWhen((editor) => chosenPlaces(editor).some(({ node }) => node.type === 'path'), reason)

export type ObjectChange = (object: DrawNode) => DrawNode
/** Each selected object as a whole. */
export function patchSelected(editor: DrawEditor, change: ObjectChange, label = 'Edit'): void {
  const ids = new Set(chosenIds(editor))
  if (ids.size) editor.history.commit(changeObjects(editor.doc(), ids, change), label)
}
function changeDeep(object: DrawNode, change: ObjectChange): DrawNode {
  if (object.type !== 'group') return change(object)
  const mask = clipShapeOf(object)
  const children = object.children.map((child) => (child === mask || !isSelectable(child) ? child : changeDeep(child, change)))
  return children.every((child, at) => child === object.children[at]) ? object : { ...object, children }
}
/** What lies in selected groups, but neither their masks nor what is locked. */
export const patchSelectedDeep = (editor: DrawEditor, change: ObjectChange, label: string): void =>
  patchSelected(editor, (object) => changeDeep(object, change), label)
