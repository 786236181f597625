import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Snippet } from '../../shared/records/snippet.ts'
import { listClusters, saveCluster } from './clusters.ts'
import { loadDeskLayout, saveDeskLayout, saveWorkcentre } from './deskLayouts.ts'
import { listDocSnapshots } from './documentSnapshots.ts'
import { trashDocument } from './documents.ts'
import { completeFocusSession, recentFocusSessions, startFocusSession } from './focusSessions.ts'
import { getRecentHistory, recordHistory } from './history.ts'
import { setActiveOrgId } from './session.ts'
import { acceptSharedItem, createShareLink, listSharedWithMe, setShareLinkScope } from './shares.ts'
import { branchSnapshot, createSnapshot, listSnapshots, restoreSnapshot } from './snapshots.ts'
import { createSnippet, deleteSnippet, forkSnippet, getSnippet, listSnippets, recordSnippetUse, updateSnippet } from './snippets.ts'
import { createTemplateFromTask, listTemplates } from './templates.ts'
import { openTestDatabase, type TestDatabase } from './testing.ts'
import { getRecentActivity, recordActivity } from './trail.ts'
import { copyWidgets } from './widgetCopies.ts'
import { getWidgetFile, placeWidgetFile, updateWidgetFile, widgetFileInstances } from './widgetFiles.ts'
import { createWidget, deleteWidget, getWidget, listWidgetsByTask, restoreWidget, updateWidget } from './widgets.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  const insert = workspace.db.prepare("INSERT INTO nodes (id, kind, title, created_at, updated_at) VALUES (?, 'task', ?, 0, 0)")
  for (const id of ['desk', 'other', 'third', 'fourth', 'fifth', 'sixth']) insert.run(id, id)
})
afterAll(() => workspace.end())

const text = (content: string) => ({ kind: 'doc' as const, content: content ? [{ type: 'paragraph' }] : [], text: content })

test('of two edits of one snippet the second is told of the first', () => {
  const made = createSnippet({ kind: 'doc', name: ' Greeting ', body: text('Hello'), tags: ['a', ' '], scope: 'org' })
  if (!made.ok) throw new Error(made.error)
  const { id } = made.snippet
  expect(made.snippet).toMatchObject({ name: 'Greeting', tags: ['a'], scope: 'personal', revision: 1, usageCount: 0 })
  updateSnippet(id, { name: 'Hi', expectedRevision: 1 })
  recordSnippetUse(id)
  const first = updateSnippet(id, { body: text('Hello you'), expectedRevision: 1 })
  const second = updateSnippet(id, { body: text('Hey'), expectedRevision: 1 })
  expect(first).toMatchObject({ ok: true, snippet: { revision: 2, usageCount: 1, name: 'Hi' } })
  expect(second).toEqual({
    ok: false,
    error: 'This snippet was changed somewhere else while you were editing it.',
    conflictWith: getSnippet(id),
  })
  expect(forkSnippet(id)).toMatchObject({ ok: true, snippet: { name: 'Hi (copy)', revision: 1 } })
  expect(listSnippets({ kinds: ['doc'], search: 'hello YOU' })).toHaveLength(2)
})

test('a deleted snippet comes back as the one it was, and a draft takes no place that is taken', () => {
  const made = createSnippet({ kind: 'doc', name: 'Terms', body: text('Pay soon') })
  if (!made.ok) throw new Error(made.error)
  const { id } = made.snippet
  updateSnippet(id, { body: text('Pay now') })
  const before = getSnippet(id) as Snippet
  expect(createSnippet(before)).toMatchObject({ ok: true, snippet: { id: expect.not.stringMatching(id), revision: 1 } })
  deleteSnippet(id)
  expect(createSnippet(before)).toMatchObject({ ok: true, snippet: { id, revision: 2, body: text('Pay now') } })
  // What shows it live takes a replacement under the same name for it, once it is gone.
  const { id: _, ...again } = { ...before, name: before.name.toUpperCase(), body: text('Pay later') }
  const beside = createSnippet(again)
  deleteSnippet(id)
  const others = [createSnippet({ ...again, name: 'Other' }), beside]
  expect(others.every((answer) => answer.ok && answer.snippet.id !== id)).toBe(true)
  expect(createSnippet(again)).toMatchObject({ ok: true, snippet: { id, body: text('Pay later') } })
  expect(updateSnippet(id, { body: text('Pay now or never'), expectedRevision: before.revision })).toMatchObject({ ok: false })
})

test.each([
  [{ name: ' ' }, 'A snippet needs a name.'],
  [{ kind: 'song' }, 'Unknown snippet kind: song'],
  [{ kind: 'sheet' }, 'A sheet snippet needs a sheet body.'],
  [{ kind: 'sheet', body: { kind: 'sheet', rows: [['a']], origin: { r: 1.5, c: 0 } } }, 'A sheet snippet needs a sheet body.'],
  [{ kind: 'sheet', body: { kind: 'sheet', rows: [[' ']] } }, 'There is nothing in this selection to save.'],
  [{ body: text('') }, 'There is nothing in this selection to save.'],
])('a snippet with %j is refused', (changes, error) => {
  expect(createSnippet({ kind: 'doc', name: 'N', body: text('x'), ...changes } as never)).toEqual({ ok: false, error })
})

test('a widget that is long gone comes back in step with its file', () => {
  const note = createWidget({ taskId: 'fourth', kind: 'note', content: 'Then' })
  const before = createSnapshot('fourth')
  const file = note.syncGroupId?.slice(3) ?? ''
  workspace.db.prepare('DELETE FROM widgets WHERE id = ?').run(note.id)
  updateWidgetFile(file, { content: 'Written in Files since' })
  restoreSnapshot(before.id)
  expect([getWidget(note.id)?.content, getWidgetFile(file)?.content]).toEqual(['Then', 'Then'])
  const [version] = listDocSnapshots(file)
  expect(version?.label).toBe('Before restore')
})

test('a widget whose file is in the trash comes back with that file, and what was placed since does not', () => {
  const note = createWidget({ taskId: 'fifth', kind: 'note', content: 'Then' })
  const before = createSnapshot('fifth')
  const file = note.syncGroupId?.slice(3) ?? ''
  placeWidgetFile(file, { taskId: 'fifth' })
  trashDocument(file)
  expect(restoreSnapshot(before.id)?.widgets).toMatchObject([{ id: note.id, content: 'Then', syncGroupId: note.syncGroupId }])
  expect(getWidgetFile(file)?.trashed).toBe(false)
})

test.each([
  ['taken off its desk', (id: string) => deleteWidget(id)],
  ['deleted', (id: string) => trashDocument(getWidget(id)?.syncGroupId?.slice(3) ?? '')],
])('a widget that was %s has its newest words once an earlier state of the desk was restored and taken back', (_, remove) => {
  const note = createWidget({ taskId: 'sixth', kind: 'note', content: 'Then' })
  const file = note.syncGroupId?.slice(3) ?? ''
  const earlier = createSnapshot('sixth')
  updateWidget(note.id, { content: 'Then and now' })
  remove(note.id)
  const isTrashed = getWidgetFile(file)?.trashed
  const before = createSnapshot('sixth')
  const restored = restoreSnapshot(earlier.id)
  expect(restored?.widgets).toMatchObject([{ content: 'Then' }])
  expect(restoreSnapshot(before.id, restored?.broughtBack)?.widgets).toEqual([])
  expect(getWidgetFile(file)).toMatchObject({ content: 'Then and now', trashed: isTrashed })
  expect(getWidget(note.id)?.content).toBe('Then and now')
})

test('the oldest of 40 snapshots can be restored, and what came later is in the trash', () => {
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] })
  const note = createWidget({ taskId: 'desk', kind: 'note', content: 'As it was then' })
  const section = createWidget({ taskId: 'desk', kind: 'section' })
  const oldest = createSnapshot('desk')
  expect(createSnapshot('desk', 'Same')).toEqual(oldest)
  for (let count = 0; count < 39; count++) {
    vi.advanceTimersByTime(1000)
    updateWidget(section.id, { x: count })
    createSnapshot('desk')
  }
  const copy = placeWidgetFile(note.syncGroupId?.slice(3) ?? '', { taskId: 'other' })
  updateWidget(note.id, { content: 'Rewritten since' })
  const later = createWidget({ taskId: 'desk', kind: 'sticky' })
  deleteWidget(section.id)
  const restored = restoreSnapshot(oldest.id)
  expect(restored?.widgets.map(({ id, content }) => [id, content])).toEqual([
    [note.id, 'As it was then'],
    [section.id, ''],
  ])
  expect(getWidget(copy?.id ?? '')?.content).toBe('As it was then')
  expect([listSnapshots('desk').length, listSnapshots('desk')[0]?.label]).toEqual([40, 'Before restore'])
  expect(restoreWidget(later.id)).toBe(true)
  expect([createSnapshot('gone').id, restoreSnapshot('gone')]).toEqual(['', null])
  vi.useRealTimers()
})

test('a branch is a desk of its own', () => {
  const section = createWidget({ taskId: 'third', kind: 'section' })
  const note = createWidget({ taskId: 'third', kind: 'note', content: 'One', parentSectionId: section.id })
  const desk = branchSnapshot(createSnapshot('third').id, '')?.taskId ?? ''
  const [a, b] = listWidgetsByTask(desk)
  expect([a?.kind, b?.parentSectionId === a?.id, b?.syncGroupId !== note.syncGroupId]).toEqual(['section', true, true])
  updateWidget(b?.id ?? '', { content: 'Two' })
  expect(getWidget(note.id)?.content).toBe('One')
  expect(widgetFileInstances(note.syncGroupId?.slice(3) ?? '')).toHaveLength(1)

  const template = createTemplateFromTask('third', 'Mine', undefined, [section.id])
  expect(template.widgets.map(({ kind }) => kind)).toEqual(['section', 'note'])
  expect(listTemplates()).toEqual([template])
  // In a grid the stored places of the widgets may all be one.
  updateWidget(section.id, { layout: 'grid' })
  const other = createWidget({ taskId: 'third', kind: 'note', x: note.x, y: note.y, parentSectionId: section.id })
  const [frame, ...inside] = copyWidgets('desk', createTemplateFromTask('third', 'Grid').widgets).widgets
  expect([frame?.layout, ...inside.map(({ parentSectionId }) => parentSectionId)]).toEqual(['grid', frame?.id, frame?.id])
  const [first, second] = createTemplateFromTask('third', 'Without it', '', [note.id, other.id]).widgets
  expect(second?.x).toBeGreaterThanOrEqual((first?.x ?? 0) + (first?.width ?? 0))
  const running = JSON.stringify({ targetSec: 60, elapsedSec: 5, state: 'running', startedAt: 1 })
  const timer = createWidget({ taskId: 'third', kind: 'timer', content: running })
  const [fresh] = createTemplateFromTask('third', 'Timed', '', [timer.id]).widgets
  const rested = { targetSec: 60, elapsedSec: 0, state: 'idle', startedAt: null }
  expect(JSON.parse(fresh?.content ?? '')).toEqual(rested)
  // Earlier versions stored it as it ran.
  workspace.db.prepare('UPDATE templates SET widgets_json = ?').run(JSON.stringify([timer]))
  expect(JSON.parse(listTemplates()[0]?.widgets[0]?.content ?? '')).toEqual(rested)
})

test('a layout saved without its tiles keeps them', () => {
  saveWorkcentre('u', 'desk', 'desktop', { tiles: 1 })
  const blank = { objects: [], scroll: { x: 0, y: 0 }, selectedObjectIds: [], zoom: 1 }
  const key = { userId: 'u', deskId: 'desk', deviceClass: 'desktop' }
  expect(loadDeskLayout('u', 'desk', 'desktop')).toEqual({ ...key, ...blank, workcentre: { tiles: 1 } })
  saveDeskLayout({ ...key, ...blank, zoom: 2 })
  expect(loadDeskLayout('u', 'desk', 'desktop')).toMatchObject({ zoom: 2, workcentre: { tiles: 1 } })
  saveDeskLayout({ ...key, ...blank, workcentre: null })
  expect(loadDeskLayout('u', 'desk', 'desktop')?.workcentre).toBeNull()
})

test('what was arranged before the first sign-in stays as it was', () => {
  saveWorkcentre('local', 'own', 'desktop', { tiles: 1 })
  const arranged = loadDeskLayout('acc', 'own', 'desktop')
  expect(arranged).toMatchObject({ userId: 'acc', workcentre: { tiles: 1 } })
  const { workcentre: _, ...view } = arranged ?? { userId: '', deskId: '', deviceClass: '' }
  saveDeskLayout(view as Parameters<typeof saveDeskLayout>[0])
  saveWorkcentre('local', 'own', 'desktop', { tiles: 2 })
  expect(loadDeskLayout('acc', 'own', 'desktop')?.workcentre).toEqual({ tiles: 1 })
})

test('a share accepted twice is one item with the newer content', () => {
  const item = { token: 't', kind: 'desk', fromHandle: 'ann', scope: 'view' as const }
  const { id } = acceptSharedItem({ ...item, snapshot: 1 })
  acceptSharedItem({ ...item, snapshot: { two: 2 } })
  expect(listSharedWithMe()).toMatchObject([{ id, snapshot: { two: 2 } }])
  const link = createShareLink({ token: 'x', kind: 'desk', entityId: 'desk', label: '', scope: 'view', expiresAt: null, createdBy: null })
  expect(setShareLinkScope(link.id, 'copy')).toEqual({ ...link, scope: 'copy' })
  expect(() => setShareLinkScope(link.id, 'own' as never)).toThrow()
  expect(setShareLinkScope('gone', 'view')).toBeNull()
})

test('sessions, pane groups, trail and history', () => {
  const session = startFocusSession({ plannedSeconds: 300 })
  expect(session).toMatchObject({ taskId: null, kind: '5min', outcome: null })
  expect(completeFocusSession(session.id, { actualSeconds: 10, outcome: 'done' })).toMatchObject({ actualSeconds: 10, outcome: 'done' })
  expect([completeFocusSession('gone', { actualSeconds: 1, outcome: 'done' }), recentFocusSessions().length]).toEqual([null, 1])

  const pane = { id: 'p', cell: 'C0', source: { type: 'chrome' as const, tab: 'chat' as const } }
  const draft = { taskId: 'desk', shape: 'single' as const, panes: [pane], ratios: { x: 0.5 }, activePaneId: 'p' }
  const cluster = saveCluster(draft)
  expect(saveCluster({ ...draft, id: cluster.id, activePaneId: '' }).id).toBe(cluster.id)
  setActiveOrgId('team')
  expect(saveCluster({ ...draft, id: cluster.id }).id).not.toBe(cluster.id)
  setActiveOrgId(null)
  expect(listClusters('desk')).toHaveLength(2)

  const visit = { taskId: 'desk', kind: 'browser_nav', payload: { url: 'https://a.b', title: 'A' } }
  expect([recordActivity(visit), recordActivity(visit), recordActivity({ ...visit, kind: 'note' })]).toEqual([true, false, true])
  expect(getRecentActivity({ taskId: 'desk' }).map(({ kind }) => kind)).toEqual(['note', 'browser_nav'])

  recordHistory('https://a.b/', 'A', 'desk', false)
  recordHistory('https://a.b/', '', null, false)
  for (let count = 0; count < 3; count++) recordHistory('https://c.d/', 'C')
  recordHistory('file:///etc/passwd')
  expect(getRecentHistory(5, 'desk')).toEqual([
    { url: 'https://a.b/', title: 'A', host: 'a.b', visitCount: 1 },
    { url: 'https://c.d/', title: 'C', host: 'c.d', visitCount: 3 },
  ])
})
