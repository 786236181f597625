import { expect, test } from 'vitest'
import { meetingLinkFor, parseMeetingLink } from './link.ts'
import { formatElapsed } from './records.ts'
import { validateBriefSpans, validateCommitments } from './validate.ts'

const segments = [{ id: 's1', startMs: 4000, speakerName: 'Ann', text: 'I will call Jo.' }]

test('only what stands in the transcript counts as heard', () => {
  const heard = { tier: 'heard', text: ' Ann calls ', section: ' ' }
  expect(
    validateBriefSpans([{ ...heard, segmentId: 's1' }, { ...heard, segmentId: 's9' }, { tier: 'heard', text: ' ' }, null], segments),
  ).toEqual([
    { tier: 'heard', text: 'Ann calls', segmentId: 's1', startMs: 4000, section: null },
    { tier: 'inferred', text: 'Ann calls', segmentId: null, startMs: null, section: null },
  ])
})

test('commitments of others start unchecked, and doubtful fields are dropped', () => {
  const read = validateCommitments(
    [
      { title: 'x'.repeat(130), segmentId: 's1', dueAt: 'Tuesday', intentClass: 'nonsense' },
      { title: 'Pay', ownerAccountId: 'bo', ownerName: ' Bo ', dueAt: '2027-01-05', intentClass: 'to_decide', segmentId: 's9' },
      { title: 'Mine', ownerAccountId: 'me' },
      { title: ' ' },
    ],
    segments,
    'me',
  )
  expect(read).toMatchObject([
    { title: `${'x'.repeat(117)}…`, dueAt: null, intentClass: 'to_do', anchored: true, segment: segments[0], checked: true },
    { ownerName: 'Bo', dueAt: '2027-01-05', intentClass: 'to_decide', anchored: false, segment: null, mine: false, checked: false },
    { title: 'Mine', checked: true },
  ])
})

test('a link leads back to its moment', () => {
  expect(parseMeetingLink(meetingLinkFor('a/b', 's?1'))).toEqual({ meetingId: 'a/b', segmentId: 's?1' })
  expect([parseMeetingLink(meetingLinkFor('m')), parseMeetingLink('https://x'), parseMeetingLink('ombrix://meeting/%')]).toEqual([
    { meetingId: 'm', segmentId: null },
    null,
    null,
  ])
  expect([59_999, 60_000].map(formatElapsed)).toEqual(['0:59', '1:00'])
})
