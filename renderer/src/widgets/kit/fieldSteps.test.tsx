import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { GrowingText } from './GrowingText.tsx'

afterEach(cleanup)

test("undo and redo in a text take one's own words, also once somebody else has written in it", () => {
  const onChange = vi.fn()
  const text = (value: string) => <GrowingText value={value} onChange={onChange} />
  const { rerender } = render(text('Sofa.'))
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  const press = (key: string, shiftKey = false) => fireEvent.keyDown(field, { key, shiftKey, ctrlKey: true })
  field.focus()
  fireEvent.change(field, { target: { value: 'Sofa. Lamp.' } })
  // Until then the browser knows best.
  expect(press('z')).toBe(true)
  rerender(text('Sofa. Lamp.'))
  rerender(text('Bell! Sofa. Lamp.'))
  fireEvent.change(field, { target: { value: 'Bell! Sofa. Lamp. Rug.' } })
  const seen = [false, false, false, true, true, true].map((isRedo) => {
    expect(press('z', isRedo)).toBe(false)
    return field.value
  })
  expect(seen).toEqual([
    'Bell! Sofa. Lamp.',
    'Bell! Sofa.',
    'Bell! Sofa.',
    'Bell! Sofa. Lamp.',
    'Bell! Sofa. Lamp. Rug.',
    'Bell! Sofa. Lamp. Rug.',
  ])
  expect(onChange.mock.lastCall?.[0]).toBe('Bell! Sofa. Lamp. Rug.')
})
