import { expect, test } from 'vitest'
import { keepEarlyRequests } from './earlyRequests.ts'

test('what is asked for before its service has begun is answered then, once and with its words', () => {
  const heard: unknown[] = []
  const answer = keepEarlyRequests()
  const ask = (captureText: string) => dispatchEvent(new CustomEvent('zv:command-new-work-item', { detail: { captureText } }))
  ask('Buy milk')
  addEventListener('zv:command-new-work-item', (event) => heard.push((event as CustomEvent).detail.captureText))
  answer()
  ask('Call Ada')
  expect(heard).toEqual(['Buy milk', 'Call Ada'])
})
