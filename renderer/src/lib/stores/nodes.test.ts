import { beforeEach, expect, test } from 'vitest'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import type { Node, NodePatch } from '../../../../shared/records/node.ts'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { asOneStep, useUndoStore } from '../undo/undo.ts'
import { useNodeStore } from './nodes.ts'

const node = (id: string, parentId: string | null = null, more: Partial<Node> = {}) =>
  ({ id, parentId, kind: 'task', title: id, status: 'open', sortOrder: 0, ...more }) as Node

let core: FakeCore
let tree: Map<string, Node>
let trash: Map<string, Node>
const store = () => useNodeStore.getState()
const labels = () => useUndoStore.getState().past.map((entry) => entry.label)

beforeEach(async () => {
  trash = new Map()
  tree = new Map(
    [node('room', null, { kind: 'folder', title: 'Room' }), node('a', 'room'), node('b', 'room', { sortOrder: 1 })].map((n) => [n.id, n]),
  )
  core = answerCalls({
    nodes: {
      list: () => [...tree.values()],
      delete(id) {
        const ids = [...tree.values()].filter((one) => one.id === id || one.parentId === id).map((one) => one.id)
        if (id === 'locked') throw new Error('It is shared.')
        for (const gone of ids) trash.set(gone, tree.get(gone) as Node)
        for (const gone of ids) tree.delete(gone)
        return ids
      },
      restore(ids) {
        for (const id of ids) tree.set(id, trash.get(id) as Node)
      },
      update(id, patch: NodePatch) {
        tree.set(id, { ...(tree.get(id) as Node), ...patch })
        return tree.get(id) as Node
      },
    },
    signals: { record: () => ({}) as never },
    trail: { record: () => true },
  })
  useUndoStore.getState().clear()
  await store().refresh()
})

test('deleting a room takes its desks along, and undo brings all of them back', async () => {
  store().setActive('a')
  await store().remove('room')
  expect([store().nodes, store().activeTaskId, labels()]).toEqual([[], null, ['Delete folder “Room”']])
  await useUndoStore.getState().undo()
  expect(store().nodes).toHaveLength(3)
  await useUndoStore.getState().redo()
  await useUndoStore.getState().undo()
  expect(store().nodes).toHaveLength(3)
})

test('a deletion that fails half-way keeps what was done, with its undo', async () => {
  tree.set('locked', node('locked'))
  await store().refresh()
  await expect(store().removeMany(['a', 'locked', 'b'])).rejects.toThrow('shared')
  expect(store().nodes.map(({ id }) => id)).toEqual(['room', 'b', 'locked'])
  expect(labels()).toEqual(['Delete 1 item'])
  await useUndoStore.getState().undo()
  expect(store().nodes).toHaveLength(4)
})

test('finishing a desk is told once', async () => {
  await store().update('a', { status: 'done', title: 'Done' })
  await store().update('a', { status: 'done' })
  expect(core.argsOf('signals:record')).toEqual([[{ kind: 'desk_closed', targetKind: 'desk', targetRef: 'a' }]])
  expect(labels()[0]).toBe('Rename task')
  await useUndoStore.getState().undo()
})

test('a day and a file that somebody else has set since stay when one’s own are taken back', async () => {
  const files = (...ids: string[]) => JSON.stringify(ids.map((id) => ({ id })))
  await store().update('a', { title: 'Tent', assignee: 'Ada', attachmentsJson: files('plan') })
  const theirs = { assignee: 'Ben', attachmentsJson: files('plan', 'photo') }
  tree.set('a', { ...(tree.get('a') as Node), ...theirs })
  await store().refresh()
  const shown = () => store().nodes.find(({ id }) => id === 'a')
  await useUndoStore.getState().undo()
  expect(shown()).toMatchObject({ title: 'a', assignee: 'Ben', attachmentsJson: files('photo') })
  await useUndoStore.getState().redo()
  expect(shown()).toMatchObject({ title: 'Tent', ...theirs })
})

test('a name that somebody else has given since stays, however often one’s own was stored while it was typed', async () => {
  const typing = Symbol('typing')
  for (const title of ['Te', 'Tent', 'Tent pole']) await asOneStep(typing, () => store().update('a', { title }))
  const title = () => store().nodes.find(({ id }) => id === 'a')?.title
  const { undo, redo } = useUndoStore.getState()
  await undo()
  expect(title()).toBe('a')
  await redo()
  expect(title()).toBe('Tent pole')
  tree.set('a', { ...(tree.get('a') as Node), title: 'Theirs' })
  await store().refresh()
  for (const replay of [undo, redo]) {
    await replay()
    expect(title()).toBe('Theirs')
  }
})

/** As the core joins notes. */
const joinNotes = () =>
  core.answer({
    nodes: {
      update(id, patch: NodePatch, _origin, began) {
        const { description: stored = '', ...node } = tree.get(id) as Node
        tree.set(id, { ...node, description: mergeTexts(began ?? stored, patch.description ?? stored, stored) } as Node)
        return tree.get(id) as Node
      },
    },
  })

test('notes typed at a stretch are undone and redone whole, beside the words of others', async () => {
  joinNotes()
  const notes = () => tree.get('a')?.description
  tree.set('a', node('a', 'room', { description: '' }))
  await store().refresh()
  const step = Symbol('typing')
  for (const description of ['Ring', 'Ring Anna', 'Ring Anna at', 'Ring Anna at nine'])
    await asOneStep(step, () => store().update('a', { description }))
  tree.set('a', { ...(tree.get('a') as Node), description: 'Ring Anna at nine\nBen knows' })
  await useUndoStore.getState().undo()
  expect(notes()?.trim()).toBe('Ben knows')
  await useUndoStore.getState().redo()
  expect(notes()?.split('\n').sort()).toEqual(['Ben knows', 'Ring Anna at nine'])
})

test('words of others that came while notes were typed stay when all of it is taken back', async () => {
  joinNotes()
  tree.set('a', node('a', 'room', { description: '' }))
  await store().refresh()
  await asOneStep(Symbol('typing'), () => store().update('a', { description: 'Ring' }))
  tree.set('a', { ...(tree.get('a') as Node), description: 'Ring\nBen knows' })
  await store().refresh()
  await asOneStep(Symbol('typing'), () => store().update('a', { description: 'Ring Anna\nBen knows' }))
  await useUndoStore.getState().undo()
  await useUndoStore.getState().undo()
  expect(tree.get('a')?.description.trim()).toBe('Ben knows')
  await useUndoStore.getState().redo()
  await useUndoStore.getState().redo()
  expect(tree.get('a')?.description.split('\n').sort()).toEqual(['Ben knows', 'Ring Anna'])
})
