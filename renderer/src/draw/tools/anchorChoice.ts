// Changing which anchors are chosen, by one or by several at once.
import type { DrawDocV2, DrawPathObject } from '../../../../shared/draw/doc/types.ts'
import { breakAtAnchors, findPathObject, moveAnchorsBy } from '../../../../shared/draw/ops/anchors.ts'
import { moveObjectsBy } from '../../../../shared/draw/ops/arrange.ts'
import { editableSelection, pickedPlaces } from '../../../../shared/draw/ops/selection.ts'
import { removeDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import { type AnchorRef, selectDrawAnchors } from '../core/anchorSelection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { SelectionState } from '../core/perSelection.ts'
import type { DrawStudioState } from '../core/state.ts'
import { drawToolById } from './registry.ts'

const allAnchors = (object: DrawPathObject): AnchorRef[] =>
  object.path.subpaths.flatMap(({ nodes }, si) => nodes.map((_, ni) => ({ id: object.id, si, ni })))
const isSame = (a: AnchorRef, b: AnchorRef): boolean => a.id === b.id && a.si === b.si && a.ni === b.ni

/** The chosen anchors one by one; those of paths that are chosen as a whole too, when asked. */
export function chosenAnchors({ anchors, doc, selection }: SelectionState, withWhole = true): AnchorRef[] {
  return selection.flatMap((id) => {
    const pairs = anchors[id]
    if (pairs) return pairs.map(([si, ni]) => ({ id, si, ni }))
    const object = withWhole ? findPathObject(doc, id) : undefined
    return object ? allAnchors(object) : []
  })
}

/** Takes anchors in, or out. Paths without a single one left stay selected, so that their anchors are still seen. */
export function changeChoice(editor: DrawEditor, refs: readonly AnchorRef[], isIn: boolean): void {
  const state = editor.get()
  const touched = new Set(refs.map(({ id }) => id))
  const whole = state.selection.filter((id) => !state.anchors[id] && !touched.has(id))
  const single = chosenAnchors(state).filter(({ id }) => !whole.includes(id))
  const rest = single.filter((ref) => !refs.some((one) => isSame(one, ref)))
  const keepEmpty = state.selection.filter((id) => !whole.includes(id))
  selectDrawAnchors(editor, isIn ? [...rest, ...refs] : rest, { whole, keepEmpty })
}

/** Only tools that show anchors act on single ones: with the others an object is one thing. */
const actsOnAnchors = ({ tool }: DrawStudioState): boolean => !!drawToolById(tool)?.anchorTool
export function moveChosen(state: DrawStudioState, dx: number, dy: number): DrawDocV2 {
  const { doc, selection } = state
  if (!actsOnAnchors(state)) return moveObjectsBy(doc, editableSelection(doc, selection), dx, dy)
  const { objects, refs } = movingParts(state)
  return moveObjectsBy(moveAnchorsBy(doc, refs, dx, dy), objects, dx, dy)
}
/** With an anchor the lines on both its sides go. */
export function deleteChosen(editor: DrawEditor): void {
  const state = editor.get()
  if (!actsOnAnchors(state)) {
    editor.history.commit(removeDrawObjects(state.doc, new Set(editableSelection(state.doc, state.selection))), 'Delete')
    editor.select([])
    return
  }
  const { objects, refs } = movingParts(state)
  if (!objects.length && !refs.length) {
    editor.status('Select the anchor points to delete first, or the whole path.')
    return
  }
  const { doc, ids } = breakAtAnchors(state.doc, refs)
  editor.history.commit(objects.length ? removeDrawObjects(doc, new Set(objects)) : doc, 'Delete')
  selectDrawAnchors(editor, [], { keepEmpty: ids })
}

/** What a drag of the chosen anchors moves: single ones, and objects as a whole where all of them are chosen. */
export function movingParts({ anchors, doc, selection }: DrawStudioState): { refs: AnchorRef[]; objects: string[] } {
  const refs: AnchorRef[] = []
  const objects: string[] = []
  for (const { node } of pickedPlaces(doc, selection)) {
    const pairs = anchors[node.id]
    if (!pairs || (node.type === 'path' && pairs.length === allAnchors(node).length)) objects.push(node.id)
    else refs.push(...pairs.map(([si, ni]) => ({ id: node.id, si, ni })))
  }
  return { refs, objects }
}
