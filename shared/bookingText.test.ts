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

const THURSDAY = new Date(2026, 11, 31, 15).getTime()
test.each([
  ['Dentist Monday at 9 for 45 min', 'Dentist', 45, new Date(2027, 0, 4).getTime(), 540],
  ['Flight 8h 55min', 'Flight', 535, undefined, undefined],
  ['Call Kim at 14:30 tomorrow', 'Call Kim', null, new Date(2027, 0, 1).getTime(), 870],
  ['Standup 9:15', 'Standup', null, null, 555],
  ['Release 2.10', 'Release 2.10', null, undefined, undefined],
  ['Prepare the Monday meeting', 'Prepare the Monday meeting', null, undefined, undefined],
  ['Dinner Friday 8 people', 'Dinner Friday 8 people', null, undefined, undefined],
  ['Pack crates Jan 12 at 3pm', 'Pack crates', null, new Date(2027, 0, 12).getTime(), 900],
  ['Tasting at 5 pm on Wednesday, 20th of January', 'Tasting', null, new Date(2027, 0, 20).getTime(), 1020],
  ['Ovens on the 12th at 9:30', 'Ovens', null, new Date(2027, 0, 12).getTime(), 570],
  ['Night baking 2027-03-14 2:30am', 'Night baking', null, new Date(2027, 2, 14).getTime(), 150],
  ['Linen in 3 days at 15:00', 'Linen', null, new Date(2027, 0, 3).getTime(), 900],
  ['Swim Saturday 8', 'Swim', null, new Date(2027, 0, 2).getTime(), 480],
  ['Read chapter 9', 'Read chapter 9', null, undefined, undefined],
  ['Tender Jan 14 14:30-16:00', 'Tender', 90, new Date(2027, 0, 14).getTime(), 870],
  ['Site visit 7-8:30pm tomorrow', 'Site visit', 90, new Date(2027, 0, 1).getTime(), 1140],
  ['Survey Monday 11 to 2pm', 'Survey', 180, new Date(2027, 0, 4).getTime(), 660],
  ['Change the beds tomorrow from 10:00 to 12:00', 'Change the beds', 120, new Date(2027, 0, 1).getTime(), 600],
  ['Bring samples at 15:30 to 9 guests', 'Bring samples to 9 guests', null, null, 930],
  ['Order 5 m of cable', 'Order 5 m of cable', null, undefined, undefined],
])('"%s" says when', (text, cleaned, durationMin, day, minute) => {
  const read = parseBookingText(text, [], true, THURSDAY)
  expect([read.cleaned.trim(), read.durationMin, read.start?.day, read.start?.minute]).toEqual([cleaned, durationMin, day, minute])
})

test.each([
  ['Yoga every Monday at 9', true],
  ['Yoga on Mondays at 9', true],
  ['Yoga every other Monday at 9', false],
  ['Choir fortnightly on Mondays at 9', false],
  ['Choir Mondays at 9, monthly', false],
  ['First Mondays at 9: committee', false],
])('"%s": each week %s', (text, isWeekly) => {
  expect(parseBookingText(text, [], true, THURSDAY).isWeekly).toBe(isWeekly)
})
