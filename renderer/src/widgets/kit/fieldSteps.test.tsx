import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { type ComponentType, useRef } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { GrowingText } from './GrowingText.tsx'
import { useKeptCaret } from './useKeptCaret.ts'

afterEach(cleanup)

test('pressed twice beside a line, a text is written on at the end of that line', () => {
  render(<GrowingText value={'Buns\nRye'} onChange={vi.fn()} />)
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  field.setSelectionRange(4, 5)
  fireEvent.doubleClick(field)
  expect([field.selectionStart, field.selectionEnd]).toEqual([4, 4])
})

interface Props {
  value: string
  onChange: (text: string) => void
}
function ShownText({ value, onChange }: Props) {
  const field = useRef<HTMLInputElement>(null)
  useKeptCaret(field, value)
  return <input ref={field} value={value} onChange={(event) => onChange(event.target.value)} />
}

test.each<[string, ComponentType<Props>]>([
  ['a text', GrowingText],
  ['a field that React fills', ShownText],
])("undo and redo in %s take one's own words, also once somebody else has written in it", (_, Field) => {
  const onChange = vi.fn((value: string) => rerender(text(value)))
  const text = (value: string) => <Field value={value} onChange={onChange} />
  const { rerender } = render(text('Sofa.'))
  const field = screen.getByRole<HTMLTextAreaElement>('textbox')
  const press = (key: string, shiftKey = false) => fireEvent.keyDown(field, { key, shiftKey, ctrlKey: true })
  field.focus()
  fireEvent.input(field, { target: { value: 'Sofa. Lamp.' } })
  // Until then the browser knows best.
  expect(press('z')).toBe(true)
  rerender(text('Sofa. Lamp.'))
  rerender(text('Bell! Sofa. Lamp.'))
  fireEvent.input(field, { target: { value: 'Bell! Sofa. Lamp. Rug.' } })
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
