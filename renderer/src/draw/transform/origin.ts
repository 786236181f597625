// The point about which the selection is turned, scaled and sheared: its middle, until the user puts it elsewhere.
import type { DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { editableSelection, selectionBounds } from '../../../../shared/draw/ops/selection.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'

const STORED = 'transform.origin'
interface StoredOrigin {
  p: DrawPoint
  /** The selection that it was put for. */
  sel: string
}
type Read = Pick<DrawStudioState, 'doc' | 'selection' | 'toolState'>

const selectionKey = ({ doc, selection }: Read): string => editableSelection(doc, selection).sort().join('|')

export function transformOrigin(state: Read): { p: DrawPoint; user: boolean } | undefined {
  const stored = state.toolState[STORED] as StoredOrigin | undefined
  if (stored && stored.sel === selectionKey(state)) return { p: stored.p, user: true }
  const box = selectionBounds(state.doc, editableSelection(state.doc, state.selection))
  return box && { p: { x: box.x + box.w / 2, y: box.y + box.h / 2 }, user: false }
}
export function setTransformOrigin(editor: DrawEditor, p: DrawPoint | null): void {
  const { [STORED]: _, ...others } = editor.get().toolState
  editor.set({ toolState: p ? { ...others, [STORED]: { p, sel: selectionKey(editor.get()) } satisfies StoredOrigin } : others })
}
