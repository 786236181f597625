import { beforeEach, expect, it } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { asOneStep, useUndoStore } from '../../lib/undo/undo.ts'
import { buildSelectionMenuContext, buildWidgetMenuContext, type DeskAction, type WidgetMenuOptions } from './actions.ts'
import { composeDeskMenu } from './composeMenu.ts'
import { attentionItemForKind } from './focusItem.ts'
import { renameWidget } from './objectActions.ts'

const file = { id: 'f', title: 'Plan', titleSource: 'user', content: 'Words', color: null, orgId: null, trashed: false } as const
const widget = (kind: string, more: Partial<Widget> = {}): Widget => ({
  ...widgetFromWidgetFile({ ...file, kind, createdAt: 1, updatedAt: 1 }),
  id: 'w',
  taskId: 'desk',
  syncGroupId: null,
  ...more,
})
const at = { clientX: 0, clientY: 0 }
const labels = (items: readonly ContextMenuItem[]): string[] => items.map((item) => (item.separator ? '—' : item.label))
const menuOf = (one: Widget, options?: WidgetMenuOptions) => composeDeskMenu(buildWidgetMenuContext(one, at, options))
const action = (id: string, more: Partial<DeskAction> = {}): DeskAction => ({ id, label: id, onSelect: () => {}, ...more })

beforeEach(() => void answerCalls())

it('keeps the first list short, with what removes at the end', () => {
  const frame = { onRename() {}, onPaste() {}, onDuplicateIndependent() {}, onDuplicateSynced() {} }
  const rows = labels(menuOf(widget('note'), { frame }))
  expect(rows).toEqual([
    ...['Add to Focus…', 'Rename', '—'],
    ...['Copy', 'Paste', 'Duplicate', 'Duplicate, keep synced', '—'],
    ...['More actions', '—'],
    ...['Archive', 'Delete'],
  ])
  const many = Array.from({ length: 9 }, (_, index) => action(`extra ${index}`, { group: 'object' }))
  const long = labels(menuOf(widget('note'), { frame, contributions: [action('open it', { group: 'object', opens: true }), ...many] }))
  expect(long.filter((label) => label !== '—')).toHaveLength(8 + 2)
  expect(long).toContain('open it')
})

it('leaves a widget of a file on its other desks', () => {
  const rows = labels(menuOf(widget('note', { syncGroupId: 'wf:f' })))
  expect(rows.slice(-3)).toEqual(['Remove from this desk', 'Archive', 'Move to Trash'])
  expect(labels(menuOf(widget('note'), { frame: { removal: 'none' } }))).not.toContain('Archive')
})

it('puts a single further row into the first list', () => {
  const section = labels(menuOf(widget('section'), { contributions: [action('only one', { group: 'more' })] }))
  expect(section).toContain('only one')
  expect(section).not.toContain('More actions')
  expect(section).toContain('Section layout')
  expect(section).not.toContain('Duplicate')
})

it('offers only plain web addresses of a page', () => {
  const onPage = (payload: object) => labels(menuOf(widget('webview'), { granularity: 'browser-target', payload: { ...payload } }))
  expect(onPage({ linkURL: 'https://a.org', srcURL: 'https://a.org/b.png', mediaType: 'image' })).toEqual(
    expect.arrayContaining(['Open link as a new browser work widget', 'Add image to this desk', 'Copy link']),
  )
  expect(onPage({ linkURL: 'javascript:alert(1)', srcURL: 'file:///etc/passwd', mediaType: 'image' }).join()).not.toMatch(/link|image/i)
})

it('arranges a selection', () => {
  const rows = composeDeskMenu(buildSelectionMenuContext([widget('note'), widget('sticky', { id: 'v' })], at))
  expect(labels(rows)).toEqual(
    expect.arrayContaining(['Add 2 work widgets to Focus…', 'Align', 'Group in a section', 'Remove 2 work widgets…']),
  )
})

it.each([
  ['sticky', '', 'Ring Maya', 'Ring Maya', 'to_remember'],
  ['sticky', '', '[x] Bleed **all** radiators\n- [ ] Ring Maya', 'Bleed all radiators Ring Maya', 'to_remember'],
  ['table', 'Suppliers', '', 'Update Suppliers', 'to_do'],
  ['mail-thread', '', 'Kiln', 'Follow up in Kiln', 'to_respond'],
  ['shape', '', '', 'Attend to this', 'to_do'],
])('proposes for a %s', (kind, title, text, expected, intentClass) => {
  expect(attentionItemForKind(kind, title, text)).toEqual({ text: expected, intentClass })
})

it('takes back a name at once, however often it was stored while it was typed', async () => {
  const named = widget('note', { title: 'Plan' })
  const core = answerCalls({ widgets: { update: (_id, patch) => ({ ...named, ...patch }) } })
  useWidgetStore.setState({ deskId: 'desk', widgets: [named] })
  const [typing, title] = [Symbol('typing'), () => useWidgetStore.getState().widgets[0]?.title]
  for (const name of ['Ga', 'Gard', 'Garden']) await asOneStep(typing, () => renameWidget('w', name))
  expect(title()).toBe('Garden')
  await useUndoStore.getState().undo()
  expect(title()).toBe('Plan')
  // Its desk has been left with the last letters still on their way.
  useWidgetStore.setState({ deskId: null, widgets: [] })
  await renameWidget('w', 'Garden gate')
  expect(core.argsOf('widgets:update').at(-1)?.slice(0, 2)).toEqual(['w', { title: 'Garden gate' }])
})
