import { afterEach, beforeAll, expect, test } from 'vitest'
import { offerMarkedContent } from '../../lib/services/markedContent.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { followMarked, forgetMarked, takeMarked, useMarkedStore } from './marked.ts'

beforeAll(() => {
  followMarked()
  document.body.innerHTML = `<main><p id="one">The barn costs 4,350 euros.</p><p id="two">The key is with Ann.</p></main>
    <div data-assistant-field><input></div>`
})
afterEach(forgetMarked)
const field = () => document.querySelector('input') as HTMLInputElement
function mark(from: string, to: string, isCollapsed = false) {
  const [start, end] = [from, to].map((id) => document.getElementById(id)?.firstChild as Text) as [Text, Text]
  getSelection()?.setBaseAndExtent(start, 4, isCollapsed ? start : end, isCollapsed ? 4 : 7)
  document.dispatchEvent(new Event('selectionchange'))
}
const goToField = () => {
  field().blur()
  field().focus()
}

test('what was marked before the field was entered goes with one question', () => {
  mark('one', 'two')
  goToField()
  expect(useMarkedStore.getState().text).toBe('barn costs 4,350 euros.\nThe key')
  expect(takeMarked()).toContain('barn')
  goToField()
  expect(takeMarked()).toBe('')
  mark('one', 'two')
  mark('one', 'one', true)
  goToField()
  expect(takeMarked()).toBe('')
})

test('an editor tells what it marks itself; another screen forgets it, and the vault tells nothing', () => {
  const end = offerMarkedContent(() => 'Cells A1:A2')
  goToField()
  expect(useMarkedStore.getState().text).toBe('Cells A1:A2')
  useViewStore.setState({ view: { kind: 'vault' } })
  expect(useMarkedStore.getState().text).toBe('')
  goToField()
  expect(takeMarked()).toBe('')
  end()
})
