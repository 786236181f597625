import { fireEvent } from '@testing-library/react'
import { expect, test } from 'vitest'
import { handOnPresses } from './strayPresses.ts'

test('a press that is let go beside its site has ended there too, and others are none of its business', () => {
  const [site, beside] = [document.createElement('div'), document.createElement('p')]
  document.body.replaceChildren(site, beside)
  const sent: unknown[] = []
  handOnPresses(site as never, ({ type }) => sent.push(type))
  fireEvent.mouseDown(site)
  fireEvent.mouseUp(beside)
  fireEvent.mouseDown(beside)
  fireEvent.mouseUp(beside)
  expect(sent).toEqual(['mousedown', 'mouseup'])
})
