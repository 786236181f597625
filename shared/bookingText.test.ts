import { expect, test } from 'vitest'
import { parseBookingText, parseInviteeToken } from './bookingText.ts'

const people = [
  { email: 'kim@example.org', name: 'Kim Lee' },
  { email: 'ann@example.org', name: 'Ann Kimber' },
]

test.each([
  [' KIM.Lee@Example.org, ', 'kim.lee@example.org', 'Kim Lee'],
  ['ki', 'kim@example.org', 'Kim Lee'],
  ['ber', 'ann@example.org', 'Ann Kimber'],
  ['New Person', 'new.person@team.org', 'New Person'],
])('"%s" means a guest', (text, email, name) => {
  expect(parseInviteeToken(text, people, 'team.org')).toEqual({ email, name })
})

test.each([
  ['Write 90 min', 'Write', 90, undefined, false, 'Set 1 h 30 min'],
  ['Call Kim for 1.5h in the blue room', 'Call Kim', 90, 'Blue room', true, 'Set 1 h 30 min, room “Blue room”, meeting'],
  ['Lunch in Rome', 'Lunch in Rome', null, undefined, false, null],
])('"%s" is more than a title', (text, cleaned, durationMin, room, meeting, echo) => {
  const read = parseBookingText(text, [{ title: 'Green room' }, { title: 'Blue room' }])
  expect([read.cleaned.trim(), read.durationMin, read.room?.title, read.meeting, read.echo]).toEqual([
    cleaned,
    durationMin,
    room,
    meeting,
    echo,
  ])
})
