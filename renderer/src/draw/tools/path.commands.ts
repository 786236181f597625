// What is done to the anchors of paths without a gesture: converting, aligning, rounding, cutting and joining them.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { averageOnAxis, averagePoint } from '../../../../shared/draw/geometry/anchors.ts'
import { addMidpointAnchors } from '../../../../shared/draw/geometry/subpaths.ts'
import {
  type AnchorEdge,
  alignDrawAnchors,
  anchorPosition,
  convertDrawAnchors,
  deleteDrawAnchors,
  findPathObject,
  joinPathEnds,
  joinSelectedPathEnds,
  moveAnchorsBy,
  openPathEnds,
  type PathEndRef,
  roundDrawCorners,
  splitPathAtPoints,
  updatePathSubpaths,
} from '../../../../shared/draw/ops/anchors.ts'
import { chosenIn } from '../commands/selectionChanges.ts'
import { type AnchorRef, selectDrawAnchors, selectedAnchorIndex } from '../core/anchorSelection.ts'
import { type DrawCommand, type DrawCommandGuard, guardedRun, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { perSelection } from '../core/perSelection.ts'
import { chosenAnchors } from './anchorChoice.ts'

const pathIdsIn = perSelection((state) => chosenIn(state).flatMap(({ node }) => (node.type === 'path' ? [node.id] : [])))
export const selectedPathIds = (editor: DrawEditor): string[] => pathIdsIn(editor.get())
/** Of a path that is selected as a whole all of them, unless only those are asked for that were picked one by one. */
export const editableAnchors = (editor: DrawEditor, withWhole = true): readonly AnchorRef[] =>
  (withWhole ? allAnchors : pickedOnly)(editor.get())
const anchorsOf = (withWhole: boolean) =>
  perSelection((state): readonly AnchorRef[] => {
    const ids = new Set(pathIdsIn(state))
    return chosenAnchors(state, withWhole).filter(({ id }) => ids.has(id))
  })
const allAnchors = anchorsOf(true)
const pickedOnly = anchorsOf(false)
const pickedAnchors = (editor: DrawEditor): readonly AnchorRef[] => editableAnchors(editor, false)

const has = (least: number, reason: string, withWhole = true): DrawCommandGuard =>
  // Counted, not listed: thousands of paths have too many anchors for every button to go through.
  guardWhen((editor) => (withWhole ? selectedAnchorIndex(editor.get()).count : pickedAnchors(editor).length) >= least, reason)
const hasAnchors = has(1, 'Select a path, or anchor points with the Direct Selection tool.')
const hasTwo = has(2, 'Select two or more anchor points first.')
const hasPath = (reason: string) => guardWhen((editor) => selectedPathIds(editor).length > 0, reason)
const hasEnds = guardWhen(
  (editor) => openPathEnds(editor.doc(), selectedPathIds(editor)).length > 0,
  'Nothing to join: the selection has no open path ends.',
)

/** The open ends among the picked anchors. */
function pickedEnds(editor: DrawEditor): PathEndRef[] {
  const doc = editor.doc()
  return pickedAnchors(editor).flatMap(({ id, ni, si }): PathEndRef[] => {
    const subpath = findPathObject(doc, id)?.path.subpaths[si]
    if (!subpath || subpath.closed) return []
    if (ni === 0) return [{ id, si, end: 'start' }]
    return ni === subpath.nodes.length - 1 ? [{ id, si, end: 'end' }] : []
  })
}
export function runJoin(editor: DrawEditor, average: boolean): void {
  const doc = editor.doc()
  let made: { doc: DrawDocV2; id: string } | undefined
  if (pickedAnchors(editor).length) {
    const [a, b, another] = pickedEnds(editor)
    made = a && b && !another ? joinPathEnds(doc, a, b, average) : undefined
    if (!made) editor.status('To join, select two open end points (or whole open paths).')
  } else {
    made = joinSelectedPathEnds(doc, selectedPathIds(editor), average)
    if (!made) editor.status('Nothing to join: the selection has no open path ends.')
  }
  if (!made) return
  editor.history.commit(made.doc, average ? 'Average & Join' : 'Join')
  editor.select([made.id])
}

/** On their common middle, or only on one line with it. */
export function averagedAnchors(doc: DrawDocV2, refs: readonly AnchorRef[], axis: string): DrawDocV2 {
  const places = refs.map((ref) => anchorPosition(doc, ref) ?? { x: 0, y: 0 })
  const middle = averagePoint(places)
  return refs.reduce((next, ref, at) => {
    const from = places[at] as (typeof places)[number]
    const to = averageOnAxis(from, middle, axis)
    return moveAnchorsBy(next, [ref], to.x - from.x, to.y - from.y)
  }, doc)
}

function removeAnchors(editor: DrawEditor): void {
  const refs = pickedAnchors(editor)
  if (!refs.length) return
  editor.history.commit(deleteDrawAnchors(editor.doc(), refs), 'Remove anchor points')
  const { selection } = editor.get()
  selectDrawAnchors(editor, [], { keepEmpty: selection.filter((id) => findPathObject(editor.doc(), id)) })
}
function cutAtAnchors(editor: DrawEditor): void {
  const refs = pickedAnchors(editor)
  const paths = new Set(refs.map(({ id }) => id))
  let doc = editor.doc()
  const ids = [...paths].flatMap((id) => {
    const cuts = refs.filter((ref) => ref.id === id).map(({ ni, si }) => ({ si, seg: ni, t: 0 }))
    const cut = splitPathAtPoints(doc, id, cuts)
    doc = cut.doc
    return cut.ids.length ? cut.ids : [id]
  })
  if (doc === editor.doc()) {
    editor.status('Nothing to cut: an open path cannot be cut at its own end point.')
    return
  }
  editor.history.commit(doc, 'Cut path')
  editor.select(ids)
}
function roundCorners(editor: DrawEditor, argument: unknown): void {
  const radius = Number(argument)
  if (!(radius > 0)) return
  const { doc, refs } = roundDrawCorners(editor.doc(), editableAnchors(editor), radius)
  if (doc === editor.doc()) {
    editor.status('Only corner points (no handles, two neighbours) can be rounded.')
    return
  }
  editor.history.commit(doc, 'Round corners')
  selectDrawAnchors(editor, refs)
}
function addAnchorPoints(editor: DrawEditor): void {
  const ids = selectedPathIds(editor)
  const doc = ids.reduce((next, id) => updatePathSubpaths(next, id, (subpaths) => subpaths.map(addMidpointAnchors)), editor.doc())
  editor.history.commit(doc, 'Add anchor points')
  editor.select(ids)
}
const convert = (kind: 'corner' | 'smooth') => (editor: DrawEditor) =>
  editor.history.commit(convertDrawAnchors(editor.doc(), editableAnchors(editor), kind), `Convert to ${kind}`)

const PICK = 'Select anchor points with the Direct Selection tool'
const item = (order: number) => ({ menu: { path: 'object/Path', order } })
const EDGES: readonly (readonly [AnchorEdge, string, string])[] = [
  ['left', 'Align anchor points left', 'align_horizontal_left'],
  ['hcenter', 'Align anchor points on their vertical middle', 'align_horizontal_center'],
  ['right', 'Align anchor points right', 'align_horizontal_right'],
  ['top', 'Align anchor points to the top', 'align_vertical_top'],
  ['vcenter', 'Align anchor points on their horizontal middle', 'align_vertical_center'],
  ['bottom', 'Align anchor points to the bottom', 'align_vertical_bottom'],
]

export const commands: readonly DrawCommand[] = [
  { id: 'path.join', label: 'Join', icon: 'link', ...item(0), ...guardedRun(hasEnds, (editor) => runJoin(editor, false)) },
  {
    id: 'path.average',
    label: 'Average…',
    icon: 'vertical_align_center',
    ...item(1),
    ...guardedRun(hasTwo, (editor) => editor.set({ dialog: { id: 'average' } })),
  },
  { id: 'path.averageJoin', label: 'Average & Join', ...item(2), ...guardedRun(hasEnds, (editor) => runJoin(editor, true)) },
  {
    id: 'path.averageApply',
    label: 'Average anchor points',
    ...guardedRun(hasTwo, (editor, axis) =>
      editor.history.commit(averagedAnchors(editor.doc(), editableAnchors(editor), typeof axis === 'string' ? axis : 'both'), 'Average'),
    ),
  },
  {
    id: 'path.simplify',
    label: 'Simplify…',
    icon: 'auto_fix_high',
    ...item(100),
    ...guardedRun(hasPath('Select a path to simplify it.'), (editor) => editor.set({ dialog: { id: 'simplify' } })),
  },
  {
    id: 'path.addAnchorPoints',
    label: 'Add Anchor Points',
    ...item(110),
    ...guardedRun(hasPath('Select a path to add anchor points to it.'), addAnchorPoints),
  },
  {
    id: 'path.removeAnchors',
    label: 'Remove Anchor Points',
    icon: 'remove',
    ...item(120),
    ...guardedRun(has(1, `${PICK} to remove them.`, false), removeAnchors),
  },
  {
    id: 'path.cutAtAnchors',
    label: 'Cut Path at Selected Anchor Points',
    icon: 'content_cut',
    ...item(130),
    ...guardedRun(has(1, `${PICK} to cut the path there.`, false), cutAtAnchors),
  },
  {
    id: 'path.convertCorner',
    label: 'Convert selected anchor points to corner',
    icon: 'change_history',
    ...guardedRun(hasAnchors, convert('corner')),
  },
  {
    id: 'path.convertSmooth',
    label: 'Convert selected anchor points to smooth',
    icon: 'radio_button_unchecked',
    ...guardedRun(hasAnchors, convert('smooth')),
  },
  {
    id: 'path.toggleHandles',
    label: 'Show handles for multiple selected anchor points',
    icon: 'timeline',
    checked: (editor) => editor.get().pathPrefs.showHandles,
    run: (editor) => editor.set(({ pathPrefs }) => ({ pathPrefs: { ...pathPrefs, showHandles: !pathPrefs.showHandles } })),
  },
  {
    id: 'path.prefs',
    label: 'Path tool options',
    run(editor, argument) {
      const { brushSize, smoothFidelity } = (argument ?? {}) as { brushSize?: unknown; smoothFidelity?: unknown }
      const within = (value: unknown, least: number, most: number) => Math.max(least, Math.min(most, Math.round(Number(value))))
      editor.set(({ pathPrefs }) => ({
        pathPrefs: {
          ...pathPrefs,
          ...(Number.isFinite(brushSize) && { brushSize: within(brushSize, 2, 200) }),
          ...(Number.isFinite(smoothFidelity) && { smoothFidelity: within(smoothFidelity, 0, 100) }),
        },
      }))
    },
  },
  ...EDGES.map(([edge, label, icon]) => ({
    id: `path.alignAnchors.${edge}`,
    label,
    icon,
    ...guardedRun(has(2, 'Select two or more anchor points to align them.'), (editor) =>
      editor.history.commit(alignDrawAnchors(editor.doc(), editableAnchors(editor), edge), 'Align anchor points'),
    ),
  })),
  { id: 'path.cornerRadius', label: 'Round corners', icon: 'rounded_corner', ...guardedRun(hasAnchors, roundCorners) },
]
