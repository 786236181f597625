// Working inside a group as if nothing else were there.
import { isolationPath } from '../../../../shared/draw/ops/hits.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'

/** Enters a group, and with it whatever it lies in. */
export function enterIsolation(editor: DrawEditor, groupId: string): boolean {
  const place = findDrawObject(editor.doc(), groupId)
  if (place?.node.type !== 'group') return false
  const isolation = [...place.parents.map(({ id }) => id), groupId]
  const entered = isolationPath({ doc: editor.doc(), isolation })
  if (entered.length < isolation.length) return false
  editor.set({ isolation })
  editor.select([])
  return true
}
/** Keeps that many levels; the group that was left is selected, so that one sees where one has been. */
export function leaveIsolation(editor: DrawEditor, keep = 0): void {
  const path = isolationPath(editor.get())
  const left = path[keep]
  editor.set({ isolation: path.slice(0, keep).map(({ id }) => id) })
  editor.select(left ? [left.id] : [])
}
export function isolationLayerName({ doc, isolation }: Pick<DrawStudioState, 'doc' | 'isolation'>): string | undefined {
  const [first] = isolation
  const place = first === undefined ? undefined : findDrawObject(doc, first)
  return place && doc.layers.find(({ id }) => id === place.layerId)?.name
}
