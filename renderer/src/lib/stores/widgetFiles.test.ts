import { beforeEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WidgetFile } from '../../../../shared/records/widgetFile.ts'
import { toWidgetFileRef, widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { usePromptStore } from '../prompt/prompts.ts'
import { recordUndo, useUndoStore } from '../undo/undo.ts'
import { undoByKey } from '../undo/undoByKey.start.ts'
import { useViewStore } from '../view/viewStore.ts'
import { confirmTrashWidgetFile, removeOrDeleteWidgets } from '../widgetRemoval/removeWidgets.ts'
import { useDocumentsStore } from './documents.ts'
import { tellWidgetChange } from './widgetChanges.ts'
import { storedWidget, useWidgetFileStore } from './widgetFiles.ts'
import { useWidgetStore } from './widgets.ts'

const fileOf = (id: string, title = id): WidgetFile => {
  return { id, kind: 'note', title, titleSource: 'user', content: '', color: null, createdAt: 1, updatedAt: 1, orgId: null, trashed: false }
}
const instance = (id: string, fileId: string | null, taskId = 'desk'): Widget => ({
  ...widgetFromWidgetFile(fileOf(fileId ?? '')),
  id,
  taskId,
  syncGroupId: fileId && toWidgetFileRef(fileId),
})

let core: FakeCore
let files: Map<string, WidgetFile>
let widgets: Widget[]
let gone: Set<string>
const live = () => widgets.filter(({ id, syncGroupId }) => !gone.has(id) && !gone.has(syncGroupId ?? ''))
const store = () => useWidgetFileStore.getState()
const toast = () => useUndoStore.getState().toast?.label

beforeEach(async () => {
  files = new Map(['a', 'b', 'c'].map((id) => [id, fileOf(id)]))
  widgets = [instance('a1', 'a'), instance('a2', 'a', 'other'), instance('b1', 'b'), instance('own', null)]
  gone = new Set()
  core = answerCalls({
    widgetFiles: {
      get: (id) => files.get(id) ?? null,
      instances: (id) => live().filter(({ syncGroupId }) => syncGroupId === toWidgetFileRef(id)),
      trash: (id) => !gone.has(toWidgetFileRef(id)) && !!gone.add(toWidgetFileRef(id)),
      placements: (ids) => Object.fromEntries(ids.map((id) => [id, []])),
    },
    documents: { restore: (id) => gone.delete(toWidgetFileRef(id)) },
    widgets: {
      listByTask: (desk) => live().filter(({ taskId }) => taskId === desk),
      delete: (id) => !!gone.add(id),
      restore: (id) => gone.delete(id),
    },
    deskLayout: { load: () => null, save: () => {} },
    snapshots: { create: () => ({ id: 's', taskId: 'desk', at: 0, label: '', widgetCount: 0 }) },
  })
  useWidgetFileStore.setState({ files: new Map() })
  useUndoStore.getState().clear()
  useNoticeStore.getState().clear()
  useWidgetStore.getState().clear()
  await useWidgetStore.getState().loadForTask('desk')
})

test('a file goes with its places on the desks, and one Undo brings all of it back', async () => {
  useViewStore.getState().goHome()
  useViewStore.getState().goDocument('a')
  expect(await store().trashMany(['a', 'a'])).toBe(1)
  expect(toast()).toBe('“a” moved to Trash and removed from 2 desks')
  expect(useWidgetStore.getState().widgets.map(({ id }) => id)).toEqual(['b1', 'own'])
  expect(useViewStore.getState().view.kind).toBe('home')
  await useUndoStore.getState().undo()
  await useUndoStore.getState().undo()
  expect(useWidgetStore.getState().widgets.map(({ id }) => id)).toEqual(['a1', 'b1', 'own'])
  expect(core.argsOf('documents:restore')).toEqual([['a']])
})

test('as soon as a deleted widget is gone from the screen, Undo means its deletion', async () => {
  const steps: (string | undefined)[] = []
  const stop = useWidgetStore.subscribe(({ widgets: shown }) => {
    if (!shown.some(({ id }) => id === 'a1')) steps.push(useUndoStore.getState().past.at(-1)?.label)
  })
  await store().trashMany(['a'])
  stop()
  expect(steps[0]).toBe('Delete “a”')
})

test('Undo brings the widgets back, too, when an earlier state of the desk has brought back the file alone', async () => {
  await store().trashMany(['a'])
  gone = new Set(['a1'])
  await useUndoStore.getState().undo()
  expect(useWidgetStore.getState().widgets.map(({ id }) => id)).toEqual(['a1', 'b1', 'own'])
})

test('what went to the Trash before a failure can be undone, and the failure is told', async () => {
  const trash = (id: string) => {
    if (id === 'b') throw new Error('disk full')
    return !!gone.add(toWidgetFileRef(id))
  }
  core.answer({ widgetFiles: { trash } })
  expect(await store().trashMany(['a', 'b', 'c'])).toBe(2)
  expect(useNoticeStore.getState().notice?.text).toBe('1 work widget could not be moved to Trash: disk full')
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Delete 2 work widgets'])
})

test('an older answer does not take back what was typed since', async () => {
  await store().load('a')
  const answers: ((file: WidgetFile) => void)[] = []
  core.answer({ widgetFiles: { update: () => new Promise<WidgetFile>((done) => answers.push(done)) } })
  const writes = [store().update('a', { content: 'one' }), store().update('a', { content: 'one two' })]
  answers[0]?.({ ...fileOf('a'), content: 'one' })
  await writes[0]
  expect(store().files.get('a')?.content).toBe('one two')
  answers[1]?.({ ...fileOf('a'), content: 'one two' })
  await writes[1]
})

test('a selection of filed and unfiled widgets is deleted as one step', async () => {
  const done = removeOrDeleteWidgets(useWidgetStore.getState().widgets)
  await expect.poll(() => usePromptStore.getState().req?.title).toBe('Remove or delete 3 work widgets?')
  expect(JSON.stringify(usePromptStore.getState().req)).toContain('They stay in Files and on any other desk. “Note” is in no file')
  usePromptStore.getState().settle('delete')
  expect(await done).toBe('deleted')
  expect(useWidgetStore.getState().widgets).toEqual([])
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Delete 3 work widgets'])
  await useUndoStore.getState().undo()
  expect(
    useWidgetStore
      .getState()
      .widgets.map(({ id }) => id)
      .sort(),
  ).toEqual(['a1', 'b1', 'own'])
})

test('a file is deleted without a question only when it is known to be on no desk', async () => {
  expect(await confirmTrashWidgetFile('c')).toBe(true)
  core.answer({
    widgetFiles: {
      instances: () => {
        throw new Error('busy')
      },
    },
  })
  const asked = confirmTrashWidgetFile('b')
  await expect.poll(() => usePromptStore.getState().req?.title).toBe('Delete “b”?')
  usePromptStore.getState().settle(null)
  expect(await asked).toBe(false)
})

test('the lists of files lose and regain what a new widget brought, as it is undone and done again', async () => {
  files.set('new', fileOf('new'))
  const made = instance('new1', 'new')
  core.answer({
    widgetFiles: { get: (id) => ({ ...fileOf(id), trashed: gone.has(toWidgetFileRef(id)) }) },
    widgets: { create: () => made, get: () => made },
    documents: { list: () => [{ ...fileOf('new'), docType: 'widget', archived: false, widgetKind: 'note' }] },
  })
  const listed = () => useDocumentsStore.getState().list.some(({ id }) => id === 'new')
  await useWidgetStore.getState().create({ taskId: 'desk', kind: 'note' })
  await expect.poll(listed).toBe(true)
  await useUndoStore.getState().undo()
  await expect.poll(listed).toBe(false)
  const readings = core.argsOf('documents:list').length
  await useUndoStore.getState().redo()
  for (let more = 0; more < 9; more++) tellWidgetChange(made, { type: 'restored', isOpen: true })
  await expect.poll(listed).toBe(true)
  expect(core.argsOf('documents:list')).toHaveLength(readings + 1)
})

test('where a file stands alone, the undo key takes back the last change', async () => {
  const stop = undoByKey()
  const undone: string[] = []
  const press = () => {
    const step = async () => void undone.push(useViewStore.getState().view.kind)
    recordUndo({ label: 'Change cell', undo: step, redo: step })
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true }))
  }
  await store().load('a')
  useViewStore.getState().goDocument('a')
  press()
  // An editor has a history of its own.
  useViewStore.getState().goDocument('text')
  press()
  stop()
  expect(undone).toEqual(['document'])
})

test('a table that stands alone is shown as was chosen, also at the next start', async () => {
  const shownAs = () => {
    const file = store().files.get('a')
    return file && widgetFromWidgetFile(file).layout
  }
  await store().load('a')
  await useWidgetStore.getState().update(toWidgetFileRef('a'), { layout: '{"view":"kanban"}' })
  await store().load('a')
  expect([shownAs(), core.argsOf('widgetFiles:update')]).toEqual(['{"view":"kanban"}', []])
  useWidgetFileStore.setState({ files: new Map() })
  await store().load('a')
  expect(shownAs()).toBe('{"view":"kanban"}')
})

test('a widget is found on the open desk, on another one, and where it is only a file', async () => {
  core.answer({ widgets: { get: (id) => widgets.find((one) => one.id === id) ?? null } })
  const found = await Promise.all(['a1', 'a2', toWidgetFileRef('c'), 'none'].map(storedWidget))
  expect(found.map((widget) => widget && [widget.taskId, widget.title])).toEqual([['desk', 'a'], ['other', 'a'], ['', 'c'], null])
})
