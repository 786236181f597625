// What is asked about the selection with every change of the state, by strips, menus and keys alike: worked out once.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import type { DrawStudioState } from './state.ts'

export type SelectionState = Pick<DrawStudioState, 'anchors' | 'doc' | 'selection'>
export function perSelection<Value>(read: (state: SelectionState) => Value): (state: SelectionState) => Value {
  const known = new WeakMap<DrawDocV2, { state: SelectionState; value: Value }>()
  return (state) => {
    const own = known.get(state.doc)
    if (own?.state.selection === state.selection && own.state.anchors === state.anchors) return own.value
    const value = read(state)
    const { anchors, doc, selection } = state
    known.set(doc, { state: { anchors, doc, selection }, value })
    return value
  }
}
