import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDocument, getDocument } from '../../../../main/db/documents.ts'
import { createNode } from '../../../../main/db/nodes.ts'
import { openTestDatabase, type TestDatabase } from '../../../../main/db/testing.ts'
import { bringBackCopies, copyWidgets, takeBackCopies } from '../../../../main/db/widgetCopies.ts'
import { createWidget, getWidget, listWidgetsByTask, updateWidget } from '../../../../main/db/widgets.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { applyDeskTemplate } from '../deskTemplates/deskTemplates.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { useUndoStore } from '../undo/undo.ts'
import { copyOntoDesk, syncGroupOf } from './widgetCopies.ts'
import { useWidgetStore } from './widgets.ts'

let workspace: TestDatabase
let desk: string
beforeEach(async () => {
  workspace = openTestDatabase()
  desk = createNode({ kind: 'task', title: 'Kiln' }).id
  answerCalls({
    widgets: {
      listByTask: listWidgetsByTask,
      get: getWidget,
      update: updateWidget,
      copy: copyWidgets,
      takeBack: takeBackCopies,
      bringBack: bringBackCopies,
    },
    documents: { list: () => [] },
    deskLayout: { load: () => null, save: () => {} },
    snapshots: { create: () => ({ id: 's', taskId: desk, at: 0, label: '', widgetCount: 0 }) },
    trail: { record: () => true },
  })
  useWidgetStore.getState().clear()
  useUndoStore.getState().clear()
})
afterEach(() => workspace.end())

const shown = () => useWidgetStore.getState().widgets
async function documentOnDesk(): Promise<Widget> {
  const { id } = createDocument({ docType: 'doc', title: 'Offer for Maya' })
  const widget = createWidget({ taskId: desk, kind: 'doc', title: 'Offer', content: id })
  await useWidgetStore.getState().loadForTask(desk)
  return widget
}

test('copies are shown at once, and one step takes them away and brings them back with what they show', async () => {
  const original = await documentOnDesk()
  const [copy] = await copyOntoDesk(desk, [original, { kind: 'table', title: 'Costs', content: 'a-table-that-is-gone' }], 'Duplicate')
  expect([shown().length, copy?.content === original.content]).toEqual([3, false])
  expect(useNoticeStore.getState().notice?.text).toBe('“Costs” came empty: what it showed is gone.')
  const { undo, redo } = useUndoStore.getState()
  await undo()
  expect([shown(), listWidgetsByTask(desk)].map((list) => list.map(({ id }) => id))).toEqual([[original.id], [original.id]])
  await redo()
  expect([shown().length, getDocument(copy?.content ?? '')?.title]).toEqual([3, 'Offer for Maya'])
})

test('a copy in step brings its original into the group', async () => {
  const original = await documentOnDesk()
  const [copy] = await copyOntoDesk(desk, [{ ...original, inStepWith: await syncGroupOf(original) }], 'Duplicate')
  await useWidgetStore.getState().update(copy?.id ?? '', { title: 'Both' })
  expect(shown().map(({ title, content }) => [title, content])).toEqual(Array(2).fill(['Both', original.content]))
})

test('a template covers nothing on a desk in use, and its widgets stand to each other as they did', async () => {
  const section = { kind: 'section', title: '', content: '', x: 60, y: 60, width: 740, height: 340, color: null, id: 'section' }
  const inside = { ...section, kind: 'note', id: 'inside', parentSectionId: 'section', x: 10, y: 20, width: 200, height: 100 }
  const beside = { ...section, kind: 'note', id: 'beside', x: 900, y: 80, width: 200, height: 100 }
  const apply = async () => {
    const before = new Set(shown().map(({ id }) => id))
    await applyDeskTemplate({ name: 'Week', widgets: [section, inside, beside] }, desk)
    return shown().filter(({ id }) => !before.has(id))
  }
  const places = (widgets: readonly Widget[]) => widgets.map(({ x, y }) => [x, y])
  await useWidgetStore.getState().loadForTask(desk)
  const [first, second] = [await apply(), await apply()]
  expect(places(first)).toEqual(places([section, inside, beside] as never))
  const [dx, dy] = [(second[0]?.x ?? 0) - 60, (second[0]?.y ?? 0) - 60]
  expect(places(second)).toEqual([
    [60 + dx, 60 + dy],
    [10, 20],
    [900 + dx, 80 + dy],
  ])
  expect(Math.abs(dx) >= 1040 || Math.abs(dy) >= 340).toBe(true)
  expect(useWidgetStore.getState().activeWidgetId).toBe(second[0]?.id)
  // A new desk opens at its corner, wherever these stood on theirs.
  for (const by of [-560, 4000]) {
    const other = createNode({ kind: 'task', title: 'Next week' }).id
    await applyDeskTemplate({ name: 'Week', widgets: [{ ...section, x: 60 + by }, inside, { ...beside, x: 900 + by }] }, other)
    expect(places(listWidgetsByTask(other)).sort()).toEqual([
      [10, 20],
      [60, 60],
      [900, 80],
    ])
  }
})
