import { expect, test } from 'vitest'
import { appendTasksToTaskList, newTaskListContent, ownTaskItems } from './taskList.ts'
import { appendSuggestionReason, appendToWidgetText, newCardContent } from './text.ts'

test('tasks are added after the list’s own items, never to a desk’s live list', () => {
  const added = appendTasksToTaskList(newTaskListContent([{ title: 'One' }]), [{ title: 'Two', dueAt: 5 }])
  expect(ownTaskItems(added ?? '')?.map(({ title, dueAt }) => [title, dueAt])).toEqual([
    ['One', null],
    ['Two', 5],
  ])
  expect(appendTasksToTaskList('{"scope":"desk"}', [{ title: 'Two' }])).toBeNull()
  expect(appendTasksToTaskList('broken', [])).toBeNull()
})

test.each([
  ['note', 'old \n', 'append', 'old\nnew'],
  ['note', ' ', 'append', 'new'],
  ['sticky', 'old', 'replace', 'new'],
  ['table', 'id', 'replace', null],
])('text into a %s', (kind, content, mode, expected) => {
  expect(appendToWidgetText(kind, content, 'new', mode as 'append')).toBe(expected)
})

test('a card keeps its title, and plain text becomes its body', () => {
  expect(JSON.parse(appendToWidgetText('card', newCardContent('T', 'old'), 'new', 'append') ?? '')).toMatchObject({
    title: 'T',
    body: 'old\nnew',
  })
  expect(appendToWidgetText('card', 'plain', 'new', 'append')).toBe('{"body":"plain\\nnew"}')
})

test('a reason is noted once', () => {
  const once = appendSuggestionReason('Note', 'it is due')
  expect(once).toBe('Note\n\nWhy Ombrix suggested this: it is due')
  expect(appendSuggestionReason(once, 'it is due')).toBe(once)
})
