import { fireEvent, render } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { EarlyKeys } from './EarlyKeys.tsx'

test('what is typed before an overlay has the focus reaches it whole and in order', async () => {
  const insert = vi.fn()
  document.execCommand = (_, __, text) => insert(text)
  const type = (key: string) => fireEvent.keyDown(document.activeElement ?? document.body, { key })
  const { unmount } = render(<EarlyKeys />)
  type('f')
  type('i')
  unmount()
  type('n')
  const dialog = render(
    <div role="dialog">
      <input />
    </div>,
  )
  dialog.getByRole('textbox').focus()
  type('d')
  await expect.poll(() => insert.mock.calls).toEqual([['find']])
  // From here on the field hears its keys itself.
  expect(type('!')).toBe(true)
})
