import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { QuickShapeMenu } from './QuickShapeMenu.tsx'

afterEach(cleanup)

test('the key that chooses a shape does nothing else', () => {
  const onPick = vi.fn()
  render(<QuickShapeMenu x={0} y={0} onPick={onPick} onClose={() => undefined} />)
  const field = screen.getByPlaceholderText('Add a connected shape…')
  fireEvent.change(field, { target: { value: 'decision' } })
  const goesOn = fireEvent.keyDown(field, { key: 'Enter' })
  expect([goesOn, onPick.mock.calls]).toEqual([false, [['decision']]])
})
