// What all that changes artboards has in common: whether it may, and how one of them becomes the active one.
import type { DrawArtboard, DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { activeArtboard, allArtboardsBox, artboardById, setActiveArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { READ_ONLY_REASON } from '../../editorKit/index.ts'
import { holdsV2Content, olderFormatReason } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'

export function artboardEditBlocker(state: DrawStudioState): string | undefined {
  if (state.readOnly) return READ_ONLY_REASON
  return holdsV2Content(state) ? undefined : `Artboards can't be added or changed in this drawing yet: ${olderFormatReason(state)}.`
}

/** Says why not. */
export function ensureArtboardsEditable(editor: DrawEditor): boolean {
  const reason = artboardEditBlocker(editor.get())
  if (reason !== undefined) editor.status(reason)
  return reason === undefined
}

/** No step of its own: the choice is stored with the next change. */
export function activateArtboard(editor: DrawEditor, id: string): void {
  const doc = setActiveArtboard(editor.doc(), id)
  if (doc !== editor.doc()) editor.set({ doc })
}
export function goToArtboard(editor: DrawEditor, id: string): void {
  const { artboards } = editor.doc()
  const board = artboardById(editor.doc(), id)
  if (!board) return
  activateArtboard(editor, id)
  editor.viewport.fitBox(board)
  editor.status(`Artboard ${artboards.indexOf(board) + 1} of ${artboards.length}: ${board.name}`)
}
export const showAllArtboards = (editor: DrawEditor): void => editor.viewport.fitBox(allArtboardsBox(editor.doc()))
export function neighbourArtboardId(doc: DrawDocV2, step: 1 | -1): string | undefined {
  const { artboards } = doc
  const next = artboards[(artboards.indexOf(activeArtboard(doc)) + step + artboards.length) % artboards.length]
  return artboards.length > 1 ? next?.id : undefined
}
export function targetArtboard(editor: DrawEditor, argument: unknown): DrawArtboard {
  const named = isObject(argument) && typeof argument.id === 'string' ? artboardById(editor.doc(), argument.id) : undefined
  return named ?? activeArtboard(editor.doc())
}

const TOOL = 'artboard'
type Read = Pick<DrawStudioState, 'toolState'>
/** Whether what lies on an artboard goes where the artboard goes. */
export function movesArtWithArtboard({ toolState }: Read): boolean {
  const own = toolState[TOOL]
  return !(isObject(own) && own.withArt === false)
}
export const setMovesArt = (editor: DrawEditor, withArt: boolean): void =>
  editor.set(({ toolState }) => ({ toolState: { ...toolState, [TOOL]: { ...(toolState[TOOL] as object | undefined), withArt } } }))
