import { expect, test } from 'vitest'
import { withoutTraces } from './webPage.ts'

test('a web page for others names no authors and keeps struck words only when asked to', () => {
  const html = [
    '<p>Pay <del class="tc-delete" data-author="Ann" data-ts="1">90</del><ins class="tc-insert" data-author="Ann" data-color="red">80</ins>',
    ' <span data-comment-id="c1" class="zv-comment">euros</span></p>',
  ].join('')
  expect(withoutTraces(html, false)).toBe('<p>Pay 80 euros</p>')
  expect(withoutTraces(html, true)).toBe('<p>Pay <del class="tc-delete">90</del><ins class="tc-insert">80</ins> euros</p>')
})
