import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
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

test.each([
  ['Choir every Tuesday 19:30-21:00', 'Every week'],
  ['Choir every other Tuesday 19:30-21:00', 'Does not repeat'],
  ['Choir Tuesday 19:30-21:00', 'Does not repeat'],
])('"%s": %s', (words, repeat) => {
  render(<BlockEditorDialog request={{ startMs: Date.now(), title: words }} onClose={() => {}} />)
  fireEvent.blur(screen.getByLabelText('Title'), { relatedTarget: screen.getByLabelText('Day') })
  expect(screen.getByLabelText<HTMLSelectElement>('Repeat').selectedOptions[0]?.text).toBe(repeat)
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

test('what was begun about a meeting waits, and costs no guest who was asked elsewhere meanwhile', () => {
  const open = (...invitees: string[]) => {
    cleanup()
    const block = { id: 'b', title: 'Kiln', startMs: 0, durationMin: 30, meeting: { invitees, agenda: 'Bricks' } } as unknown as TimeBlock
    render(<BlockEditorDialog request={{ startMs: 0, block }} onClose={() => {}} />)
    return screen.getByLabelText<HTMLTextAreaElement>('Agenda')
  }
  fireEvent.change(open('bo@example.org'), { target: { value: 'Bricks, sand' } })
  expect(open('bo@example.org', 'cy@example.org').value).toBe('Bricks, sand')
  expect(screen.getAllByRole('button', { name: /^Remove / })).toHaveLength(2)
})

test('no time is booked in the year 27 while the year is being typed', async () => {
  render(<BlockEditorDialog request={{ startMs: Date.now(), durationMin: 30 }} onClose={() => {}} />)
  fireEvent.change(screen.getByLabelText('Day'), { target: { value: '0027-04-05' } })
  fireEvent.submit(screen.getByLabelText<HTMLInputElement>('Title').form as HTMLFormElement)
  expect((await screen.findByRole('alert')).textContent).toBe('Give it a day and a time.')
})
