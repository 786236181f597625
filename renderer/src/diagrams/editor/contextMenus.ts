// The menus at the pointer: of the empty canvas, of lines and of shapes.
import type { MapPoint } from '../../../../shared/diagrams/types.ts'
import { buildContextRow, joinMenuGroups } from '../../editorKit/index.ts'
import { type ContextMenuItem, composeMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { addShape, setEdges } from '../actions/shapes.ts'
import type { DiagramContext } from './context.ts'

const rowsOf =
  ({ commands }: DiagramContext) =>
  (...ids: string[]): MenuAction[] =>
    ids.flatMap((id) => {
      const command = commands.get(`dg-${id}`)
      return command ? [buildContextRow(command)] : []
    })

/** A row that is on when that command is. */
function like({ commands }: DiagramContext, id: string, label: string, icon: string, onClick: () => unknown): MenuAction[] {
  const command = commands.get(`dg-${id}`)
  if (!command) return []
  const { shortcut: _, ...row } = buildContextRow(command, { label, icon, onClick })
  return [{ ...row, testid: `ctx-${label.toLowerCase().replaceAll(' ', '-')}` }]
}

export function paneMenu(context: DiagramContext, point: MapPoint): ContextMenuItem[] {
  const rows = rowsOf(context)
  const add = (shape: string) => () => addShape(context.session, shape, { center: point, edit: true })
  return joinMenuGroups([
    rows('paste', 'snippet'),
    [
      ...like(context, 'insert-shape', 'Add text here', 'title', add('note')),
      ...like(context, 'insert-shape', 'Add a box here', 'crop_square', add('process')),
    ],
    rows('select-all'),
    rows('tidy', 'fit'),
  ])
}

export function edgeMenu(context: DiagramContext): ContextMenuItem[] {
  const { session } = context
  const route = (label: string, icon: string, patch: Parameters<typeof setEdges>[1]) =>
    like(context, 'route', label, icon, () => setEdges(session, patch))
  const reset = { waypoints: undefined, sourceHandle: undefined, targetHandle: undefined }
  return composeMenuGroups({
    object: [
      ...like(context, 'edit-text', 'Edit label', 'edit', () => context.commands.get('dg-edit-text')?.run()),
      {
        label: 'Route',
        icon: 'turn_right',
        children: joinMenuGroups([
          [
            ...route('Right-angle', 'turn_right', { routing: 'orthogonal', waypoints: undefined }),
            ...route('Curved', 'gesture', { routing: 'curved', waypoints: undefined }),
            ...route('Straight', 'horizontal_rule', { routing: 'straight', waypoints: undefined }),
          ],
          route('Reset route', 'restart_alt', reset),
        ]),
      },
    ],
    more: rowsOf(context)('lock'),
    destructive: rowsOf(context)('delete'),
  })
}

export function shapeMenu(context: DiagramContext): ContextMenuItem[] {
  const rows = rowsOf(context)
  const { nodes } = context.session.state.selection
  const isGrouped = context.session.page.nodes.some(({ id, groupId }) => groupId && nodes.has(id))
  return composeMenuGroups({
    object: rows('edit-text'),
    clipboard: rows('cut', 'copy', 'paste', 'duplicate'),
    arrange: [...rows('front', 'back'), ...(nodes.size > 1 ? rows('group') : []), ...(isGrouped ? rows('ungroup') : [])],
    more: rows('save-snippet', 'copy-style', 'paste-style', 'lock', 'hide', 'zoom-selection', 'tidy-selected'),
    destructive: rows('delete'),
  })
}
