import { afterEach, expect, test, vi } from 'vitest'
import type { Step } from './sequence.ts'
import { keepServices, missingSteps } from './steps.ts'

afterEach(() => void vi.useRealTimers())

test('a step that fails or is missing does not stop the others, and all of them end when asked', async () => {
  vi.useFakeTimers()
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const ran: string[] = []
  const modules = {
    '../a.start.ts': async () => ({ breaks: () => Promise.reject(new Error('no')), works: () => () => void ran.push('ended') }),
    '../b.start.ts': async () => ({ later: () => void ran.push('later') }),
  }
  const steps: Step[] = [
    { file: 'a', run: 'breaks' },
    { file: 'gone', run: 'absent' },
    { file: 'a', run: 'works' },
    { file: 'b', run: 'later', after: 100, every: 50 },
  ]
  expect(missingSteps(steps, modules)).toEqual(['absent'])
  const services = keepServices(modules)
  await services.runNow(steps)
  expect(log).toHaveBeenCalledOnce()
  services.runLater(steps)
  await vi.advanceTimersByTimeAsync(210)
  services.end()
  await vi.advanceTimersByTimeAsync(500)
  expect(ran).toEqual(['later', 'later', 'later', 'ended'])
  log.mockRestore()
})
