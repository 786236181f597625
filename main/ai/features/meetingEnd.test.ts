import { expect, test } from 'vitest'
import { parseMeetingDeliverables } from './meetingEnd.ts'

test('what a meeting produced: ten at most, and only what can be made', () => {
  const read = parseMeetingDeliverables([
    { kind: 'create-work-item', title: ' Call Jo ', intentClass: 'to_respond', reason: 'She asked' },
    { kind: 'create-document', docType: 'pdf', title: 'Plan' },
    { kind: 'create-knowledge-entry', title: 'Rule', body: ' ' },
    'words',
    { kind: 'delete-widget', title: 'All' },
    { kind: 'create-document', docType: 'sheet', title: 'Budget' },
    ...Array.from({ length: 12 }, () => ({ kind: 'create-task', title: 'Desk' })),
  ])
  expect(read).toHaveLength(10)
  expect(read.slice(0, 3)).toEqual([
    { id: 'md-0', kind: 'create-work-item', title: 'Call Jo', intentClass: 'to_respond', reason: 'She asked' },
    { id: 'md-5', kind: 'create-document', docType: 'sheet', title: 'Budget' },
    { id: 'md-6', kind: 'create-task', title: 'Desk' },
  ])
})
