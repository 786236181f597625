import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PageProcess, startProcesses } from './pageProcess.ts'

/** Frames load nothing here: the test says when. */
const create = document.createElement.bind(document)
vi.spyOn(document, 'createElement').mockImplementation((tag: string) => create(tag === 'iframe' ? 'section' : tag))
const keepers = () => [...document.querySelectorAll('section')]
const load = () => keepers().at(-1)?.dispatchEvent(new Event('load'))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the process of a page that has gone serves the next one, unless it hangs', async () => {
  const first = PageProcess.take()
  const left = first.leave(document.body)
  load()
  await left
  expect(PageProcess.take()).toBe(first)
  const keeper = first.takeKeeper()
  expect(keeper?.parentElement).toBe(document.body)
  keeper?.remove()

  const hangs = first.leave(document.body)
  await vi.advanceTimersByTimeAsync(5000)
  await hangs
  expect(keepers()).toEqual([])
  expect(PageProcess.take()).not.toBe(first)
})

test('processes are started ahead, with those in use counted, one after another', async () => {
  const started = startProcesses(document.body, 3)
  for (const count of [1, 2]) {
    expect(keepers()).toHaveLength(count)
    load()
    await vi.advanceTimersByTimeAsync(0)
  }
  await started
  expect(keepers()).toHaveLength(2)
})
