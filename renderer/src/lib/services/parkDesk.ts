// Clears the desk for a while. What was parked is one press away, and the notice says so.
import { showNotice } from '../notice/notices.ts'
import { useWidgetStore } from '../stores/widgets.ts'

const NOTICE_MS = 12_000

export const parkedWidgets = () => useWidgetStore.getState().widgets.filter(({ archived }) => archived)

export async function bringBack(ids: readonly string[]): Promise<void> {
  const { restore } = useWidgetStore.getState()
  const answers = await Promise.allSettled(ids.map(restore))
  if (answers.some(({ status }) => status === 'rejected'))
    showNotice({ text: 'Not everything could be brought back. Please try again.', icon: 'warning' }, NOTICE_MS)
}

/** How many went. The widget one is working in stays. */
export async function parkEverything(): Promise<number> {
  const before = new Set(parkedWidgets().map(({ id }) => id))
  const count = await useWidgetStore.getState().parkAll(true)
  const parked = parkedWidgets().flatMap(({ id }) => (before.has(id) ? [] : [id]))
  if (count)
    showNotice({ text: `${count} parked`, icon: 'inventory_2', action: { label: 'Bring back', run: () => bringBack(parked) } }, NOTICE_MS)
  return count
}
