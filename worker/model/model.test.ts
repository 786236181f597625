/*
 * Checks without a model how turns are joined, when a text counts as runaway and in which order
 * queued tasks run. Most of the runaway texts come in pairs around a limit, so a shifted threshold
 * fails one of them. The task names are noted as they run, which makes the order itself the
 * result.
 */
import { expect, test } from 'vitest'
import { seeded } from '../../bench/workspace.ts'
import { joinTurns } from './messages.ts'
import { isRunaway } from './runaway.ts'
import { TaskLine } from './taskLine.ts'

test('turns of one speaker are one, and empty ones are none', () => {
  const turns = joinTurns([
    { role: 'user', content: 'a' },
    { role: 'user', content: 'b' },
    { role: 'assistant', content: '  ' },
    { role: 'user', content: 'c' },
  ])
  expect(turns).toEqual([{ role: 'user', content: 'a\n\nb\n\nc' }])
})

const letters = (length: number) => {
  const random = seeded(3)
  return Array.from({ length }, () => String.fromCharCode(97 + Math.floor(random() * 26))).join('')
}
/**
 * Over 800 characters, but each sentence ends in "。", which counts as a break, and its changing
 * first character and number keep blocks from being equal.
 */
const japanese = Array.from({ length: 90 }, (_, at) => `${String.fromCharCode(0x4e00 + at * 7)}今日の予定は${at}件です。`).join('')
test.each([
  ['two letters, 150 times', 'xy'.repeat(150), true],
  ['one letter less', 'xy'.repeat(150).slice(1), false],
  ['a long sentence, three times', `${letters(249)} ${letters(50)}`.repeat(3), true],
  ['800 letters without a break', letters(800), true],
  ['799', letters(799), false],
  ['Japanese, which has no blanks', japanese, false],
])('a runaway: %s', (_, text, expected) => expect(isRunaway(text)).toBe(expected))

test('what somebody waits for goes before the background, and a fault stops nobody', async () => {
  const line = new TaskLine()
  const done: string[] = []
  const add = (name: string, isBackground: boolean) =>
    line.add(async () => {
      await Promise.resolve()
      done.push(name)
      if (name === 'first') throw new Error('no')
    }, isBackground)
  // "first" starts within its own add, so the questions can only overtake the sweeps.
  const all = [add('first', true), add('sweep', true), add('question', false), add('sweep 2', true), add('question 2', false)]
  expect((await Promise.allSettled(all))[0]?.status).toBe('rejected')
  expect(done).toEqual(['first', 'question', 'question 2', 'sweep', 'sweep 2'])
})
