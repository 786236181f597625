import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { BlockEditorDialog } from './BlockEditorDialog.tsx'

afterEach(cleanup)

test('a title that sounds like a meeting opens its fields, but not under what is being pressed', () => {
  render(<BlockEditorDialog request={{ startMs: Date.now(), durationMin: 30 }} onClose={() => {}} />)
  const title = screen.getByLabelText('Title')
  fireEvent.change(title, { target: { value: 'Call Mrs Adler' } })
  for (const pressed of [screen.getByRole('button', { name: 'Book time' }), screen.getByRole('switch'), null]) {
    fireEvent.blur(title, { relatedTarget: pressed })
    expect(screen.queryByLabelText('Agenda')).toBeNull()
  }
  fireEvent.blur(title, { relatedTarget: screen.getByLabelText('Day') })
  expect(screen.getByLabelText('Agenda')).toBeTruthy()
})
