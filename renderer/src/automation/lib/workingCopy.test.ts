import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WorkingCopy } from './workingCopy.ts'

interface Fields {
  title: string
  steps: string[]
}
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('one pause is one save of what changed, and no answer takes away what was typed meanwhile', async () => {
  const saved: Partial<Fields>[] = []
  const copy = new WorkingCopy<Fields>({ title: '', steps: ['ask'] }, async (patch) => saved.push(patch))
  for (const title of ['K', 'Ki', 'Kil']) copy.change({ title })
  await vi.advanceTimersByTimeAsync(500)
  expect(saved).toEqual([{ title: 'Kil' }])
  copy.change({ title: 'Kiln' })
  // The list comes back with the older text, and with a step that somebody else has added.
  copy.take({ title: 'Kil', steps: ['ask', 'mail'] })
  expect(copy.shown().value).toEqual({ title: 'Kiln', steps: ['ask', 'mail'] })
  await copy.flush()
  expect(saved[1]).toEqual({ title: 'Kiln' })
  // A list that was read before the last save.
  copy.take({ title: 'Kil', steps: ['ask', 'mail'] })
  expect(copy.shown().value.title).toBe('Kiln')
  copy.take({ title: 'Kiln', steps: ['ask', 'mail'] })
  copy.take({ title: 'Oven', steps: [] })
  expect(copy.shown().value).toEqual({ title: 'Oven', steps: [] })
})

test('what could not be saved stays, says why, and is tried again', async () => {
  const save = vi.fn().mockRejectedValueOnce(new Error('The disk is full.')).mockResolvedValue(undefined)
  const copy = new WorkingCopy<Fields>({ title: '', steps: [] }, save)
  copy.watch(() => {})
  expect(await copy.commit({ title: 'Kiln' })).toBe(false)
  expect(copy.shown()).toEqual({ value: { title: 'Kiln', steps: [] }, error: 'The disk is full.' })
  await vi.advanceTimersByTimeAsync(3500)
  expect(save).toHaveBeenLastCalledWith({ title: 'Kiln' })
  expect(copy.shown().error).toBeNull()
})
