import { expect, test } from 'vitest'
import { sendLine } from './sendLine.ts'

test.each([
  [true, 'bo@'],
  [false, 'ann@home.org bo@'],
])(
  'what is typed while the line before is sent stays, and nothing of what could not be sent is lost: sent %s',
  async (isSent, expected) => {
    let line = 'ann@home.org'
    const set = (next: string | ((now: string) => string)) => {
      line = typeof next === 'string' ? next : next(line)
    }
    await sendLine(line, set, async () => {
      line += 'bo@'
      return isSent
    })
    expect(line).toBe(expected)
  },
)
