// Which anchors of the selected paths are chosen. A selected path without an entry of its own counts with all of them.
import type { DrawPathObject } from '../../../../shared/draw/doc/types.ts'
import type { AnchorRef } from '../../../../shared/draw/ops/anchors.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from './editor.ts'
import type { AnchorPairs, DrawStudioState } from './state.ts'

export type { AnchorRef }

type Pair = AnchorPairs[number]

const pathOf = ({ doc }: Pick<DrawStudioState, 'doc'>, id: string): DrawPathObject | undefined => {
  const node = findDrawObject(doc, id)?.node
  return node?.type === 'path' ? node : undefined
}
const hasAnchor = (object: DrawPathObject | undefined, si: number, ni: number): boolean => !!object?.path.subpaths[si]?.nodes[ni]
const isIn = (pairs: AnchorPairs, si: number, ni: number): boolean => pairs.some((pair) => pair[0] === si && pair[1] === ni)

interface Choice {
  /** Objects chosen with all their anchors. */
  whole?: readonly string[]
  /** Paths that stay selected with none. */
  keepEmpty?: readonly string[]
}
/** Not a step of the history. */
export function selectDrawAnchors(editor: DrawEditor, refs: readonly AnchorRef[], { whole = [], keepEmpty = [] }: Choice = {}): void {
  const state = editor.get()
  const chosen = new Map<string, Pair[]>()
  for (const { id, ni, si } of refs) {
    const pairs = chosen.get(id) ?? []
    if (!hasAnchor(pathOf(state, id), si, ni) || isIn(pairs, si, ni)) continue
    chosen.set(id, [...pairs, [si, ni]])
  }
  const entire = new Set(whole)
  const anchors: Record<string, AnchorPairs> = {}
  for (const [id, pairs] of [...chosen, ...keepEmpty.map((id) => [id, []] as const)])
    if (!entire.has(id) && !Object.hasOwn(anchors, id)) anchors[id] = pairs
  editor.set({ selection: [...entire, ...Object.keys(anchors)], anchors })
}

interface AnchorIndex {
  count: number
  has(ref: AnchorRef): boolean
}
type Read = Pick<DrawStudioState, 'anchors' | 'doc' | 'selection'>
let known: { state: Read; index: AnchorIndex } | undefined

/** Worked out once for as long as nothing of it changes. */
export function selectedAnchorIndex(state: Read): AnchorIndex {
  const { anchors, doc, selection } = state
  if (known?.state.doc === doc && known.state.selection === selection && known.state.anchors === anchors) return known.index
  const keys = new Set<string>()
  let count = 0
  for (const id of selection) {
    const object = pathOf(state, id)
    if (!object) continue
    const pairs = anchors[id]
    if (!pairs) keys.add(id)
    for (const [si, ni] of pairs ?? []) if (hasAnchor(object, si, ni)) keys.add(`${si} ${ni} ${id}`)
    count += pairs ? pairs.length : object.path.subpaths.reduce((sum, { nodes }) => sum + nodes.length, 0)
  }
  const index = { count, has: ({ id, ni, si }: AnchorRef) => keys.has(id) || keys.has(`${si} ${ni} ${id}`) }
  known = { state: { anchors, doc, selection }, index }
  return index
}

/** A chosen anchor shows its handles, and so do the two beside it. */
export function showsAnchorHandles(state: Read & Pick<DrawStudioState, 'pathPrefs'>, ref: AnchorRef): boolean {
  const { id, ni, si } = ref
  const chosen = selectedAnchorIndex(state)
  if (!state.selection.includes(id) || (!state.pathPrefs.showHandles && chosen.count > 1)) return false
  if (chosen.has(ref)) return true
  const subpath = pathOf(state, id)?.path.subpaths[si]
  if (!subpath?.nodes[ni]) return false
  const { closed, nodes } = subpath
  return [ni - 1, ni + 1].some((at) => {
    const beside = closed ? (at + nodes.length) % nodes.length : at
    return !!nodes[beside] && chosen.has({ id, si, ni: beside })
  })
}
