import { beforeEach, expect, test } from 'vitest'
import type { Node, NodeDraft } from '../../../../shared/records/node.ts'
import type { Widget, WidgetDraft } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { importSharePayload } from './importShare.ts'
import { parseShareLink } from './shareLink.ts'

let nodes: NodeDraft[]
let widgets: WidgetDraft[]
let deleted: string[]
beforeEach(() => {
  nodes = []
  widgets = []
  deleted = []
  useUndoStore.getState().clear()
  answerCalls({
    nodes: {
      create: (draft) => ({ id: `n${nodes.push(draft)}`, ...draft }) as Node,
      delete: (id) => {
        deleted.push(id)
        return [id]
      },
      list: () => [],
    },
    widgets: {
      create(draft) {
        if (draft.kind === 'bad') throw new Error('refused')
        return { id: `w${widgets.push(draft)}`, syncGroupId: null, ...draft } as Widget
      },
      delete: () => true,
    },
    trail: { record: () => null as never },
  })
})

test('a stranger’s room becomes one of our own, with usable values only', async () => {
  const share = {
    kind: 'folder',
    fromHandle: ' maya ',
    folder: { title: { evil: 1 } },
    tasks: [
      {
        title: 'Kiln',
        dueDate: 'soon',
        widgets: [
          { kind: 'note', x: '10', content: 'Hot' },
          { kind: 'streamdeck', content: 'run' },
        ],
      },
      'junk',
    ],
  }
  expect(await importSharePayload({ snapshot: share })).toEqual({ rootNodeId: 'n1', rootKind: 'folder' })
  expect(nodes).toMatchObject([
    { kind: 'folder', title: 'Shared folder', sharedFromHandle: 'maya', parentId: null },
    { kind: 'task', title: 'Kiln', dueDate: null, parentId: 'n1', sharedFromHandle: 'maya' },
  ])
  expect(widgets).toMatchObject([
    { kind: 'note', content: 'Hot', x: 80, y: 80, width: 280, height: 200, color: null },
    { kind: 'sticky', content: 'TapBoard — not available publicly' },
  ])
  expect(useUndoStore.getState().past).toHaveLength(1)
})

test('a failure half-way leaves nothing behind, and one before the start touches nothing', async () => {
  await expect(importSharePayload({ kind: 'task', task: { widgets: [{ kind: 'note' }, { kind: 'bad' }] } })).rejects.toThrow('refused')
  expect(deleted).toEqual(['n1'])
  const own = { label: 'mine', undo: async () => void deleted.push('mine'), redo: async () => {} }
  useUndoStore.getState().record(own)
  await expect(importSharePayload({ kind: 'task' })).rejects.toThrow(/missing its contents/)
  await expect(importSharePayload('x')).rejects.toThrow(/could not be read/)
  expect(deleted).toEqual(['n1'])
})

test('only links to shared things are taken for one', () => {
  const cases: [string, string | undefined][] = [
    ['https://example.org/share/aB-1', 'share aB-1'],
    [' https://example.org/live/x/ ', 'live x'],
    ['https://example.org/other/x', undefined],
    ['ftp://example.org/share/x', undefined],
    ['share/x', undefined],
  ]
  for (const [text, found] of cases) {
    const link = parseShareLink(text)
    expect(link ? `${link.kind} ${link.token}` : undefined).toBe(found)
  }
})
