import { expect, test, vi } from 'vitest'
import type { Widget } from '../../../../../shared/records/widget.ts'

/** A window that has just been opened; gives what it asks of the core. */
async function openWindow() {
  vi.resetModules()
  const [{ answerCalls }, { visitDesk }, { tellWidgetChange }] = await Promise.all([
    import('../../../lib/api/fakeApi.ts'),
    import('./contextHealth.ts'),
    import('../../../lib/stores/widgetChanges.ts'),
  ])
  const asked: string[] = []
  answerCalls({
    context: {
      markReviewed: (id) => void asked.push(`seen ${id}`),
      resumeSummary(objectId) {
        asked.push(`news of ${objectId}`)
        return { objectId, state: 'current', materiality: 0, changedEventCount: 0, decisionsAtRisk: [] }
      },
      related: () => [],
    },
  })
  const work = () => tellWidgetChange({ id: 'w', taskId: 'garden' } as Widget, { type: 'updated', isOpen: true })
  return { asked, visitDesk, work }
}

test('what the user did before the program was ended by force is no news at the next visit', async () => {
  const first = await openWindow()
  first.visitDesk('garden')
  first.work()

  const second = await openWindow()
  const leave = second.visitDesk('garden')
  await vi.waitFor(() => expect(second.asked).toEqual(['seen garden', 'news of garden', 'seen garden']))
  second.work()
  leave()

  // Who has left the desk hears of all that came later.
  const third = await openWindow()
  third.visitDesk('garden')
  await vi.waitFor(() => expect(third.asked).toEqual(['news of garden', 'seen garden']))
})
