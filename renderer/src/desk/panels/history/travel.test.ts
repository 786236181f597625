import { expect, test } from 'vitest'
import type { Table } from '../../../../../shared/records/table.ts'
import { widgetFromWidgetFile } from '../../../../../shared/widgetFiles.ts'
import { answerCalls } from '../../../lib/api/fakeApi.ts'
import { branch } from './travel.ts'

test('a desk made of an earlier state has tables of its own', async () => {
  const file = {
    id: 'f',
    title: 'Stock',
    titleSource: 'user',
    color: null,
    orgId: null,
    trashed: false,
    createdAt: 1,
    updatedAt: 1,
  } as const
  const table: Table = { id: 'old', taskId: 'desk', title: 'Stock', schema: { columns: [] }, createdAt: 1, updatedAt: 1 }
  const core = answerCalls({
    snapshots: { branch: () => ({ taskId: 'branch' }) },
    widgets: {
      listByTask: () => [{ ...widgetFromWidgetFile({ ...file, kind: 'table', content: 'old' }), id: 'w', taskId: 'branch' }],
      update: () => null,
    },
    tables: { get: () => table, listRows: () => [], create: (draft) => ({ ...table, ...draft, id: 'new' }), change: () => {} },
    nodes: { list: () => [] },
  })
  await branch('snapshot', 'Stock (branch)')
  expect(core.argsOf('tables:create')).toMatchObject([[{ taskId: 'branch', title: 'Stock' }]])
  expect(core.argsOf('widgets:update')).toEqual([['w', { content: 'new' }]])
})
