import { expect, test } from 'vitest'
import { parseJson } from '../../../../shared/records/common.ts'
import { togglePageTasks, toggleTasks, writeText } from './widgetText.ts'

test.each([
  ['note', 'a', 'append', 'a\nb'],
  ['markdown', 'a', 'prepend', 'b\na'],
  ['sticky', '', 'prepend', 'b'],
  ['note', 'a', 'replace', 'b'],
  ['table', 'id', 'replace', null],
  ['doc', 'id', 'append', null],
  // Nobody but its editor reads a page of an older form.
  ['page', '<p>old</p>', 'append', null],
] as const)('text for a %s that holds %j: %s', (kind, content, operation, result) => {
  expect(writeText(kind, content, 'b', operation)).toBe(result)
})

test('text for a page becomes its paragraphs, text for a card its body', () => {
  const page = writeText('page', JSON.stringify({ type: 'doc', content: [{ type: 'paragraph' }] }), '## Hi\n\n- **x**', 'append')
  expect(parseJson(page ?? '')).toMatchObject({ content: [{ type: 'heading', attrs: { level: 2 } }, { type: 'bulletList' }] })
  expect(parseJson(writeText('card', '{"title":"T","body":"a"}', 'b', 'prepend') ?? '')).toEqual({ title: 'T', body: 'b\na' })
})

test.each([
  ['- [ ] Milk\n- [ ] Oat milk\n- [ ] Tea', true, '- [x] Milk\n- [x] Oat milk\n- [ ] Tea'],
  ['  * [x] Milk', false, '  * [ ] Milk'],
  ['- milk\n- more milk', true, '- [x] milk\n- more milk'],
  ['milk', true, 'milk'],
])('milk in %j, ticked %s', (content, checked, expected) => expect(toggleTasks(content, ' milk ', checked)).toBe(expected))

test('a task of a page is ticked in its tree, and one below it is not', () => {
  const text = (words: string) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })
  const item = (words: string, ...more: object[]) => ({ type: 'taskItem', attrs: { checked: false }, content: [text(words), ...more] })
  const page = { type: 'doc', content: [{ type: 'taskList', content: [item('Shop', { type: 'taskList', content: [item('Milk')] })] }] }
  const ticked = togglePageTasks(JSON.stringify(page), 'milk', true)
  expect(ticked.match(/"checked":\w+/g)).toEqual(['"checked":false', '"checked":true'])
  expect(togglePageTasks(ticked, 'tea', true)).toBe(ticked)
})
