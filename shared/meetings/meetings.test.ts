import { expect, test } from 'vitest'
import { meetingLinkFor, parseMeetingLink } from './link.ts'
import { readPastedTranscript } from './pasted.ts'
import { formatElapsed } from './records.ts'
import { validateBriefSpans, validateCommitments } from './validate.ts'
import { withLength } from './webmLength.ts'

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

test.each([
  [
    '[0:02] Ann: Shall we start?\nwith the roof\n\n(1:00:05) Fine',
    [
      [2000, 3_605_000, 'Ann', 'Shall we start? with the roof'],
      [3_605_000, 3_608_000, '', 'Fine'],
    ],
  ],
  ['00:01.200 - Jo Berg: Ratio 3:1', [[1000, 4000, 'Jo Berg', 'Ratio 3:1']]],
  [
    'Roof, 2 May\nThere: Ann, Jo\n0:12 Ann: Hi\n0:15 Bye',
    [
      [0, 12_000, '', 'Roof, 2 May There: Ann, Jo'],
      [12_000, 15_000, 'Ann', 'Hi'],
      [15_000, 18_000, '', 'Bye'],
    ],
  ],
  ['Ann: Hello\nJo: Hi\n0:09 Bye', null],
  ['', null],
])('a pasted transcript %j has lines where it tells their times', (text, lines) => {
  const read = readPastedTranscript(text)
  expect(read?.map(({ startMs, endMs, speakerName, text: said }) => [startMs, endMs, speakerName, said]) ?? null).toEqual(lines)
})

test('a recording is told its length, once', () => {
  const recording = Uint8Array.from([0x1a, 0x45, 0x15, 0x49, 0xa9, 0x66, 0x82, 0x4d, 0x80, 0x16, 0x54])
  const longer = withLength(recording, 2500)
  expect([...longer]).toEqual([
    0x1a, 0x45, 0x15, 0x49, 0xa9, 0x66, 0x8d, 0x44, 0x89, 0x88, 0x40, 0xa3, 0x88, 0, 0, 0, 0, 0, 0x4d, 0x80, 0x16, 0x54,
  ])
  expect(withLength(longer, 9)).toBe(longer)
  const other = Uint8Array.from([1, 2, 3])
  expect(withLength(other, 9)).toBe(other)
})
