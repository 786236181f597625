// What is done to whole objects: groups, masks, locks, and paths that open, close and turn round. Each calls one operation of the drawing
// and keeps the result under a fixed name.
import type { DrawDocV2, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { reverseNodes } from '../../../../shared/draw/geometry/anchors.ts'
import { clipShapeOf } from '../../../../shared/draw/geometry/clip.ts'
import { objectsAboveOverlapping } from '../../../../shared/draw/ops/arrange.ts'
import {
  type ClipBlocker,
  clipMakeBlocker,
  compoundCandidates,
  makeClippingMask,
  makeCompoundPath,
  releaseClippingMasks,
  releaseCompoundPath,
  setDrawFillRule,
} from '../../../../shared/draw/ops/clip.ts'
import { groupDrawObjects, ungroupDrawObjects } from '../../../../shared/draw/ops/groups.ts'
import { isolationPath } from '../../../../shared/draw/ops/hits.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { editableSelection, isClipMaskPlace } from '../../../../shared/draw/ops/selection.ts'
import { walkDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import { holdsV2Content, olderFormatReason } from '../core/bodies.ts'
import {
  availabilityOf,
  type DrawCommand,
  type DrawCommandGuard,
  type DrawMenu,
  firstReason,
  guardedRun,
  guardWhen,
  notReadOnly,
  writableOnly,
} from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { enterIsolation, leaveIsolation } from '../isolation/isolation.ts'
import { runBoolean } from './pathfinder.commands.ts'
import { chosenIds, chosenPlaces, hasChosen, hasPath, type ObjectChange, patchSelected, patchSelectedDeep } from './selectionChanges.ts'

export { holdsV2Content, patchSelected, patchSelectedDeep, runBoolean }

export const menus: readonly DrawMenu[] = [
  { path: 'object', label: 'Object', order: 30 },
  { path: 'object/Path', label: 'Path', icon: 'polyline', order: 95 },
  { path: 'object/Lock', label: 'Lock', icon: 'lock', order: 300 },
  { path: 'object/Hide', label: 'Hide', icon: 'visibility_off', order: 320 },
  { path: 'object/Clipping Mask', label: 'Clipping Mask', icon: 'crop', order: 400 },
  { path: 'object/Compound Path', label: 'Compound Path', icon: 'join_left', order: 410 },
]

const CLIP_REFUSALS: Readonly<Record<ClipBlocker, string>> = {
  nothing: 'Select the artwork to mask and, on top of it, the shape to mask it with.',
  'one-object': 'Select at least two objects: the topmost one becomes the clipping path.',
  'top-not-a-shape': 'The topmost selected object must be a path, a compound path or type to clip with.',
  'clip-path-picked': 'That is already a clipping path. Release the mask first.',
}
const canHoldGroups: DrawCommandGuard = (editor) =>
  holdsV2Content(editor.get())
    ? undefined
    : `Groups and clipping masks need the newer OmbrixDraw drawing format: ${olderFormatReason(editor.get())}.`
const canClip: DrawCommandGuard = (editor) => {
  const blocker = clipMakeBlocker(editor.doc(), editor.get().selection)
  return blocker ? CLIP_REFUSALS[blocker] : undefined
}
const clipGroups = (editor: DrawEditor) =>
  chosenPlaces(editor).flatMap(({ node }) => (node.type === 'group' && clipShapeOf(node) ? [node] : []))

type Flag = 'locked' | 'hidden'
/** Inside the group that is worked in, or in the whole drawing. */
function flagged(editor: DrawEditor, flag: Flag): string[] {
  const inside = isolationPath(editor.get()).at(-1)
  return walkDrawObjects(editor.doc())
    .filter(({ node, parents }) => node.type !== 'opaque' && node[flag] && (!inside || parents.includes(inside)))
    .map(({ node }) => node.id)
}
const withFlag = (object: DrawNode, flag: Flag): DrawNode => (object.type === 'opaque' ? object : { ...object, [flag]: true })
function withoutFlag(object: DrawNode, flag: Flag): DrawNode {
  const { [flag]: _, ...rest } = object as DrawNode & { locked?: true; hidden?: true }
  return rest as DrawNode
}
/** An object inside a flagged group may have the flag itself, so each is changed by itself. */
const changeEach = (doc: DrawDocV2, ids: readonly string[], change: ObjectChange): DrawDocV2 =>
  ids.reduce((all, id) => changeObjects(all, new Set([id]), change), doc)

function otherLayers(editor: DrawEditor, flag: Flag) {
  const own = new Set(chosenPlaces(editor).map(({ layerId }) => layerId))
  return editor.doc().layers.filter((layer) => !own.has(layer.id) && (flag === 'locked' ? !layer.locked : layer.visible))
}
function flagCommands(flag: Flag): DrawCommand[] {
  const isLock = flag === 'locked'
  const [verb, group, order] = isLock ? (['lock', 'Lock', 300] as const) : (['hide', 'Hide', 320] as const)
  const menu = (place: number) => ({ path: `object/${group}`, order: place })
  const above = (editor: DrawEditor) => objectsAboveOverlapping(editor.doc(), chosenIds(editor))
  return [
    {
      id: `object.${verb}.selection`,
      label: 'Selection',
      menu: menu(0),
      ...guardedRun(hasChosen(`Select the objects to ${verb}.`), (editor) => {
        patchSelected(editor, (object) => withFlag(object, flag), group)
        editor.select([])
      }),
    },
    {
      id: `object.${verb}.above`,
      label: 'All artwork above',
      menu: menu(1),
      ...guardedRun(
        firstReason(
          hasChosen(`Select an object to ${verb} the artwork above it.`),
          guardWhen((editor) => above(editor).length > 0, 'Nothing overlaps the selection from above.'),
        ),
        (editor) =>
          editor.history.commit(
            changeEach(editor.doc(), above(editor), (object) => withFlag(object, flag)),
            group,
          ),
      ),
    },
    {
      id: `object.${verb}.otherLayers`,
      label: 'Other layers',
      menu: menu(2),
      ...guardedRun(
        firstReason(
          hasChosen(`Select an object to ${verb} every layer but its own.`),
          guardWhen((editor) => otherLayers(editor, flag).length > 0, `There are no other ${isLock ? 'unlocked' : 'visible'} layers.`),
        ),
        (editor) => {
          const others = otherLayers(editor, flag)
          const patch = isLock ? { locked: true } : { visible: false }
          const layers = editor.doc().layers.map((layer) => (others.includes(layer) ? { ...layer, ...patch } : layer))
          editor.history.commit({ ...editor.doc(), layers }, `${group} other layers`)
        },
      ),
    },
    {
      id: isLock ? 'object.unlockAll' : 'object.showAll',
      label: isLock ? 'Unlock all' : 'Show all',
      icon: isLock ? 'lock_open' : 'visibility',
      menu: { path: 'object', order: order + 10 },
      ...guardedRun(
        guardWhen((editor) => flagged(editor, flag).length > 0, `Nothing is ${flag}.`),
        (editor) => {
          const ids = flagged(editor, flag)
          editor.history.commit(
            changeEach(editor.doc(), ids, (object) => withoutFlag(object, flag)),
            isLock ? 'Unlock all' : 'Show all',
          )
          editor.select(editableSelection(editor.doc(), ids))
        },
      ),
    },
  ]
}

type PathChange = (object: DrawNode & { type: 'path' }) => DrawNode
const patchPaths = (editor: DrawEditor, change: PathChange, label: string) =>
  patchSelected(editor, (object) => (object.type === 'path' ? change(object) : object), label)
function setClosed(editor: DrawEditor, closed: boolean): void {
  const change: PathChange = (object) => {
    if (object.path.subpaths.every((subpath) => subpath.closed === closed)) return object
    const subpaths = object.path.subpaths.map((subpath) => (subpath.closed === closed ? subpath : { ...subpath, closed }))
    return { ...object, path: { ...object.path, subpaths }, shapeKind: 'path' }
  }
  patchPaths(editor, change, closed ? 'Close path' : 'Open path')
}
export const commands: readonly DrawCommand[] = [
  {
    id: 'object.closePath',
    label: 'Close path',
    menu: { path: 'object/Path', order: 300 },
    ...availabilityOf(firstReason(notReadOnly, hasPath('Select a path to close it.'))),
    run: (editor) => setClosed(editor, true),
  },
  {
    id: 'object.openPath',
    label: 'Open path',
    menu: { path: 'object/Path', order: 301 },
    ...availabilityOf(firstReason(notReadOnly, hasPath('Select a path to open it.'))),
    run: (editor) => setClosed(editor, false),
  },
  {
    id: 'object.reverse',
    label: 'Reverse path direction',
    menu: { path: 'object/Path', order: 302 },
    ...availabilityOf(firstReason(notReadOnly, hasPath('Select a path to reverse it.'))),
    run: (editor) =>
      patchPaths(
        editor,
        (object) => {
          const subpaths = object.path.subpaths.map((subpath) => ({ ...subpath, nodes: reverseNodes(subpath.nodes) }))
          return { ...object, path: { ...object.path, subpaths } }
        },
        'Reverse path',
      ),
  },
  {
    id: 'object.setClosed',
    label: 'Open or close path',
    ...writableOnly,
    run: (editor, closed) => typeof closed === 'boolean' && setClosed(editor, closed),
  },
  {
    id: 'object.group',
    label: 'Group',
    icon: 'group_work',
    menu: { path: 'object', order: 200 },
    ...guardedRun(
      firstReason(
        canHoldGroups,
        hasChosen('Select the objects to group first.'),
        guardWhen((editor) => !chosenPlaces(editor).some(isClipMaskPlace), CLIP_REFUSALS['clip-path-picked']),
      ),
      (editor) => {
        const { doc, groupId } = groupDrawObjects(editor.doc(), chosenPlaces(editor))
        if (!groupId) return editor.status('These objects lie too deep in other groups to be grouped again.')
        editor.history.commit(doc, 'Group')
        editor.select([groupId])
      },
    ),
  },
  {
    id: 'object.ungroup',
    label: 'Ungroup',
    icon: 'workspaces',
    menu: { path: 'object', order: 201 },
    ...guardedRun(
      guardWhen((editor) => chosenPlaces(editor).some(({ node }) => node.type === 'group'), 'Select a group to ungroup.'),
      (editor) => {
        const { doc, droppedEffects, ids } = ungroupDrawObjects(editor.doc(), chosenIds(editor))
        editor.history.commit(doc, 'Ungroup')
        editor.select(editableSelection(doc, ids))
        if (droppedEffects) editor.status('The group’s own effects were removed with it.')
      },
    ),
  },
  ...flagCommands('locked'),
  ...flagCommands('hidden'),
  {
    id: 'object.clip.make',
    label: 'Make',
    menu: { path: 'object/Clipping Mask', order: 0 },
    ...guardedRun(firstReason(canHoldGroups, canClip), (editor) => {
      const { doc, groupId } = makeClippingMask(editor.doc(), editor.get().selection)
      if (!groupId) return
      editor.history.commit(doc, 'Make clipping mask')
      editor.select([groupId])
    }),
  },
  {
    id: 'object.clip.release',
    label: 'Release',
    menu: { path: 'object/Clipping Mask', order: 1 },
    ...guardedRun(
      guardWhen((editor) => clipGroups(editor).length > 0, 'Select a clipping group to release.'),
      (editor) => {
        const { doc, ids } = releaseClippingMasks(editor.doc(), chosenIds(editor))
        editor.history.commit(doc, 'Release clipping mask')
        editor.select(ids)
      },
    ),
  },
  {
    id: 'object.clip.editMask',
    label: 'Edit mask',
    menu: { path: 'object/Clipping Mask', order: 100 },
    ...guardedRun(
      guardWhen((editor) => clipGroups(editor).length === 1, 'Select one clipping group to edit its mask.'),
      (editor) => editor.select(clipGroups(editor).flatMap(({ children }) => children.at(-1)?.id ?? [])),
    ),
  },
  {
    id: 'object.clip.editContents',
    label: 'Edit contents',
    menu: { path: 'object/Clipping Mask', order: 101 },
    ...guardedRun(
      guardWhen((editor) => (clipGroups(editor)[0]?.children.length ?? 0) > 1, 'Select one clipping group with something in it.'),
      (editor) => editor.select(clipGroups(editor).flatMap(({ children }) => children.slice(0, -1).map(({ id }) => id))),
    ),
  },
  {
    id: 'object.compound.make',
    label: 'Make',
    menu: { path: 'object/Compound Path', order: 0 },
    ...guardedRun(
      guardWhen(
        (editor) => (compoundCandidates(editor.doc(), editor.get().selection)?.paths.length ?? 0) > 1,
        'Select two or more paths (or groups of paths) to make a compound path.',
      ),
      (editor) => {
        const { doc, newId } = makeCompoundPath(editor.doc(), editor.get().selection)
        if (!newId) return
        editor.history.commit(doc, 'Make compound path')
        editor.select([newId])
      },
    ),
  },
  {
    id: 'object.compound.release',
    label: 'Release',
    menu: { path: 'object/Compound Path', order: 1 },
    ...guardedRun(
      guardWhen(
        (editor) => chosenPlaces(editor).some(({ node }) => node.type === 'path' && node.path.subpaths.length > 1),
        'Select a compound path to release.',
      ),
      (editor) => {
        const { doc, ids } = releaseCompoundPath(editor.doc(), chosenIds(editor))
        editor.history.commit(doc, 'Release compound path')
        editor.select(ids)
      },
    ),
  },
  ...(['nonzero', 'evenodd'] as const).map((rule, at): DrawCommand => {
    const label = rule === 'nonzero' ? 'Non-zero winding fill rule' : 'Even-odd fill rule'
    return {
      id: `object.fillRule.${rule}`,
      label,
      menu: { path: 'object/Compound Path', order: 100 + at },
      checked: (editor) => chosenPlaces(editor).some(({ node }) => node.type === 'path' && (node.path.fillRule ?? 'nonzero') === rule),
      ...guardedRun(hasPath('Select a path to set its fill rule.'), (editor) =>
        editor.history.commit(setDrawFillRule(editor.doc(), chosenIds(editor), rule), 'Fill rule'),
      ),
    }
  }),
  {
    id: 'object.isolate',
    label: 'Isolate selected group',
    icon: 'center_focus_strong',
    menu: { path: 'object', order: 500 },
    ...guardedRun(
      guardWhen(
        (editor) => chosenPlaces(editor).length === 1 && chosenPlaces(editor)[0]?.node.type === 'group',
        'Select one group to isolate.',
      ),
      (editor) => enterIsolation(editor, chosenPlaces(editor)[0]?.node.id ?? ''),
    ),
  },
  {
    id: 'object.exitIsolation',
    label: 'Exit isolation mode',
    icon: 'filter_center_focus',
    menu: { path: 'object', order: 501 },
    ...availabilityOf(guardWhen((editor) => isolationPath(editor.get()).length > 0, 'No group is isolated.')),
    run: (editor) => leaveIsolation(editor),
  },
]
