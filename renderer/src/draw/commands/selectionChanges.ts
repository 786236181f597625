// Changes of the selected objects, and what commands ask of the selection first.
import type { DrawNode } from '../../../../shared/draw/doc/types.ts'
import { clipShapeOf } from '../../../../shared/draw/geometry/clip.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { isSelectable, pickedPlaces } from '../../../../shared/draw/ops/selection.ts'
import { type DrawCommandGuard, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { perSelection } from '../core/perSelection.ts'

export const chosenIn = perSelection(({ doc, selection }) => pickedPlaces(doc, selection))
const idsIn = perSelection((state) => chosenIn(state).map(({ node }) => node.id))
export const chosenIds = (editor: DrawEditor): readonly string[] => idsIn(editor.get())
export const chosenPlaces = (editor: DrawEditor) => chosenIn(editor.get())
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
