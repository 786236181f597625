import { expect, test, vi } from 'vitest'
import { makeSecrets } from './secrets.ts'

let isLocked = false
let kept: string | null = null
const openEntry = async () => ({
  async getPassword() {
    if (isLocked) throw new Error('It is locked.')
    return kept
  },
  async setPassword(password: string) {
    kept = password
  },
})

test('two first starts at once share one key', async () => {
  const starts = [makeSecrets(openEntry), makeSecrets(openEntry)]
  const sealed = await Promise.all(starts.map((secrets) => secrets.seal('a session')))
  const later = makeSecrets(openEntry)
  expect(await Promise.all(sealed.map((each) => later.open(each)))).toEqual(['a session', 'a session'])
})

test('a keyring that is unlocked later serves without a new start', async () => {
  vi.useFakeTimers()
  isLocked = true
  const secrets = makeSecrets(openEntry)
  expect(await secrets.available()).toBe(false)
  isLocked = false
  vi.advanceTimersByTime(10_000)
  expect(await secrets.available()).toBe(true)
  vi.useRealTimers()
})
