import { expect, test, vi } from 'vitest'
import { listenForQuestions, useAsked } from './asked.ts'

const ask = new Map<string, (wanted: unknown) => Promise<unknown>>()
vi.mock('../link/pageLink.ts', () => ({
  openLink: async () => ({
    on() {},
    onAsked: (channel: string, answer: (wanted: unknown) => Promise<unknown>) => ask.set(channel, answer),
  }),
}))

test('a second question waits for the answer to the first; a second menu puts the first away', async () => {
  listenForQuestions()
  await vi.waitFor(() => expect(ask.size).toBe(3))
  const answers = [ask.get('~question')?.('camera?'), ask.get('~question')?.('microphone?')]
  for (const [wanted, answer] of [
    ['camera?', 1],
    ['microphone?', 0],
  ]) {
    await vi.waitFor(() => expect(useAsked.getState().question?.wanted).toBe(wanted))
    useAsked.getState().question?.answer(answer)
  }
  expect(await Promise.all(answers)).toEqual([1, 0])

  const first = ask.get('~menu')?.('one')
  void ask.get('~menu')?.('two')
  expect(await first).toBe(null)
})
