// What is asked about the selection with every change of the state, by strips, menus and keys alike: worked out once.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import type { DrawStudioState } from './state.ts'

export type SelectionState = Pick<DrawStudioState, 'doc' | 'selection'>
export function perSelection<Value>(read: (state: SelectionState) => Value): (state: SelectionState) => Value {
  const known = new WeakMap<DrawDocV2, { selection: readonly string[]; value: Value }>()
  return (state) => {
    const own = known.get(state.doc)
    if (own?.selection === state.selection) return own.value
    const value = read(state)
    known.set(state.doc, { selection: state.selection, value })
    return value
  }
}
