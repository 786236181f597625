// The order of objects, and how they are lined up and spread.
import { isNumber } from '../../../../shared/draw/doc/values.ts'
import {
  alignDrawObjects,
  arrangeDrawObjects,
  distributeByReference,
  distributeDrawSpacing,
  distributeSpacingByKey,
  type ReferenceLine,
  type StackDirection,
} from '../../../../shared/draw/ops/arrange.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { boundsOf } from '../../../../shared/draw/ops/selection.ts'
import { availabilityOf, type DrawCommand, type DrawMenu, firstReason, guardWhen, notReadOnly, writableOnly } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { perSelection } from '../core/perSelection.ts'
import type { DrawStudioState } from '../core/state.ts'
import { chosenIds, chosenIn, chosenPlaces, hasChosen } from './selectionChanges.ts'

export const menus: readonly DrawMenu[] = [
  { path: 'object/Arrange', label: 'Arrange', icon: 'layers', order: 110 },
  { path: 'object/Align', label: 'Align', icon: 'align_horizontal_center', order: 120 },
]

const DIRECTIONS: readonly (readonly [StackDirection, string, string])[] = [
  ['front', 'Bring to front', 'flip_to_front'],
  ['forward', 'Bring forward', 'arrow_upward'],
  ['backward', 'Send backward', 'arrow_downward'],
  ['back', 'Send to back', 'flip_to_back'],
]
function arrange([direction, label, icon]: (typeof DIRECTIONS)[number], order: number): DrawCommand {
  const isUp = direction === 'front' || direction === 'forward'
  const arrangedIn = perSelection((state) =>
    arrangeDrawObjects(
      state.doc,
      chosenIn(state).map(({ node }) => node.id),
      direction,
    ),
  )
  const arranged = (editor: DrawEditor) => arrangedIn(editor.get())
  const changes = guardWhen((editor) => arranged(editor) !== editor.doc(), `The selection is already at the ${isUp ? 'front' : 'back'}.`)
  return {
    id: `object.arrange.${direction}`,
    label,
    icon,
    menu: { path: 'object/Arrange', order },
    ...availabilityOf(firstReason(notReadOnly, hasChosen('Select something to arrange it.'), changes)),
    run: (editor) => editor.history.commit(arranged(editor), label),
  }
}

/** What objects are aligned to, kept for the open drawing. */
export type AlignTo = 'selection' | 'key' | 'artboard'
type Settings = Pick<DrawStudioState, 'toolState'>
export const alignTo = ({ toolState }: Settings): AlignTo => (toolState['align.to'] as AlignTo | undefined) ?? 'selection'
export const alignKey = ({ toolState }: Settings): string | undefined => toolState['align.key'] as string | undefined
export const alignSpacing = ({ toolState }: Settings): number | undefined => toolState['align.spacing'] as number | undefined

/** What is still missing for the chosen way of lining up. */
export function alignHint(state: DrawStudioState): string | undefined {
  const key = alignKey(state)
  const hasKey = alignTo(state) === 'key' && key !== undefined && state.selection.includes(key)
  if (alignTo(state) === 'key')
    return hasKey
      ? 'The key object stays where it is.'
      : 'Select several objects, then click the one that stays: it becomes the key object.'
  return alignSpacing(state) === undefined ? undefined : 'An exact gap is measured from a key object: choose “Align to key object” first.'
}
const remember = (editor: DrawEditor, name: string, value: unknown) =>
  editor.set(({ toolState }) => ({ toolState: { ...toolState, [name]: value } }))

const EDGES: readonly (readonly [ReferenceLine, string, string])[] = [
  ['left', 'Left', 'align_horizontal_left'],
  ['center', 'Centre', 'align_horizontal_center'],
  ['right', 'Right', 'align_horizontal_right'],
  ['top', 'Top', 'align_vertical_top'],
  ['middle', 'Middle', 'align_vertical_center'],
  ['bottom', 'Bottom', 'align_vertical_bottom'],
]
const canAlign = firstReason(
  notReadOnly,
  hasChosen('Select something to align it.'),
  guardWhen(
    (editor) => alignTo(editor.get()) === 'artboard' || chosenIds(editor).length > 1,
    'Select two or more objects, or align to the artboard.',
  ),
)
function align(editor: DrawEditor, line: ReferenceLine): void {
  const doc = editor.doc()
  const own = chosenPlaces(editor)
  const key = alignTo(editor.get()) === 'key' ? own.find(({ node }) => node.id === alignKey(editor.get())) : undefined
  const to = alignTo(editor.get()) === 'artboard' ? activeArtboard(doc) : boundsOf(key ? [key] : own)
  if (to) editor.history.commit(alignDrawObjects(doc, chosenIds(editor), line, to, key?.node.id), 'Align')
}
const keySpacing = (editor: DrawEditor) => ({
  keyId: alignTo(editor.get()) === 'key' ? alignKey(editor.get()) : undefined,
  spacing: alignSpacing(editor.get()),
})

const always = (id: string, label: string, run: DrawCommand['run']): DrawCommand => ({ id, label, ...writableOnly, run })

export const commands: readonly DrawCommand[] = [
  ...DIRECTIONS.map(arrange),
  ...EDGES.map(
    ([line, label, icon], order): DrawCommand => ({
      id: `object.align.${line}`,
      label,
      icon,
      menu: { path: 'object/Align', order },
      ...availabilityOf(canAlign),
      run: (editor) => align(editor, line),
    }),
  ),
  always('object.distribute', 'Distribute', (editor, axis) => {
    if (axis === 'h' || axis === 'v') editor.history.commit(distributeDrawSpacing(editor.doc(), chosenIds(editor), axis), 'Distribute')
  }),
  ...EDGES.map(([line, label, icon]) => ({
    ...always(`object.distribute.${line}`, `Distribute: ${label.toLowerCase()}`, (editor) =>
      editor.history.commit(distributeByReference(editor.doc(), chosenIds(editor), line, keySpacing(editor)), 'Distribute'),
    ),
    icon,
  })),
  ...(['v', 'h'] as const).map((axis) => ({
    ...always(`object.distributeSpacing.${axis}`, `Distribute spacing ${axis === 'h' ? 'horizontally' : 'vertically'}`, (editor) =>
      editor.history.commit(distributeSpacingByKey(editor.doc(), chosenIds(editor), axis, keySpacing(editor)), 'Distribute'),
    ),
    icon: axis === 'h' ? 'horizontal_distribute' : 'vertical_distribute',
  })),
  ...(['selection', 'key', 'artboard'] as const).map(
    (to): DrawCommand => ({
      id: `object.alignTo.${to}`,
      label: `Align to ${to === 'key' ? 'key object' : to}`,
      checked: (editor) => alignTo(editor.get()) === to,
      run: (editor) => remember(editor, 'align.to', to),
    }),
  ),
  {
    id: 'object.alignSpacing',
    label: 'Exact spacing',
    run: (editor, spacing) => remember(editor, 'align.spacing', isNumber(spacing) ? spacing : undefined),
  },
  {
    id: 'object.alignKey',
    label: 'Key object',
    run: (editor, id) => typeof id === 'string' && remember(editor, 'align.key', id),
  },
]
