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

test('a guest who is only half typed keeps the meeting from being booked without them', () => {
  render(<BlockEditorDialog request={{ startMs: Date.now(), durationMin: 30 }} onClose={() => {}} />)
  // What the test before it began is still there.
  if (!screen.queryByLabelText('Invite')) fireEvent.click(screen.getByRole('switch'))
  const field = screen.getByLabelText<HTMLInputElement>('Invite')
  fireEvent.change(field, { target: { value: 'anton' } })
  expect(field.form?.checkValidity()).toBe(false)
  fireEvent.change(field, { target: { value: 'anton@example.org' } })
  fireEvent.blur(field)
  screen.getByRole('button', { name: 'Remove anton@example.org' })
  expect(field.form?.checkValidity()).toBe(true)
  // A list that was copied from elsewhere is several people.
  fireEvent.change(field, { target: { value: 'Bo Lee <bo@example.org>; cy@example.org dee@example.org, anton@example.org' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  const guests = screen.getAllByRole('button', { name: /^Remove / }).map((button) => button.getAttribute('aria-label'))
  expect(guests).toEqual(['anton', 'bo', 'cy', 'dee'].map((name) => `Remove ${name}@example.org`))
})
