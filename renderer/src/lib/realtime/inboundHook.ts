// What another service posts to a widget's address is put into the widget, whether or not its desk is open. What came while no window was
// there waits at the account service.
import type { WidgetPatch } from '../../../../shared/records/widget.ts'
import { type Delivery, withDelivery } from '../../../../shared/widgetContent/inboundHook.ts'
import { api } from '../api/index.ts'
import { noteTakenDeliveries, waitingDeliveries } from '../cloud/organisations.ts'
import { useAccountStore } from '../stores/account.ts'
import { useWidgetStore } from '../stores/widgets.ts'

const textOr = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)
const tokenNow = () => useAccountStore.getState().sessionToken

function readDelivery({ id, at, payload }: Record<string, unknown>): Partial<Delivery> {
  return { id: textOr(id), at: typeof at === 'number' ? at : undefined, payload: textOr(payload) }
}

/** True when it is in its widget. */
async function put(targetId: string, delivery: Partial<Delivery>, widget: { kind: string; content: string } | null | undefined) {
  if (widget?.kind !== 'inbound-hook') return false
  const content = withDelivery(widget.content, delivery)
  if (content !== null) await useWidgetStore.getState().update(targetId, { content } satisfies WidgetPatch)
  return true
}

/** One after another: each is added to what the one before has written. */
let last: Promise<unknown> = Promise.resolve()
function putElsewhere(targetId: string, delivery: Partial<Delivery>): Promise<boolean> {
  const own = last.then(async () => put(targetId, delivery, await api.widgets.get(targetId)))
  last = own.catch(() => {})
  return own
}

async function deliver(given: Record<string, unknown>): Promise<boolean> {
  const { targetKind, targetId } = given
  if (targetKind !== 'widget' || typeof targetId !== 'string') return false
  const delivery = readDelivery(given)
  const open = useWidgetStore.getState().widgets.find(({ id }) => id === targetId)
  return open ? put(targetId, delivery, open) : putElsewhere(targetId, delivery)
}

/** What could not be put into its widget goes on waiting at the service. */
export function deliverToWidget(given: Record<string, unknown>): void {
  deliver(given).then(
    (isThere) => {
      const token = tokenNow()
      if (isThere && token && typeof given.id === 'string') void noteTakenDeliveries(token, [given.id])
    },
    (error: unknown) => console.error('[hooks] a delivery could not be kept yet:', error),
  )
}

let collecting: Promise<void> | null = null

/** Brings what came while no window was open. What belongs to a widget that only another computer has stays there. */
export function collectDeliveries(): Promise<void> {
  collecting ??= collect()
    .catch((error: unknown) => console.error('[hooks] what waits could not be brought:', error))
    .finally(() => {
      collecting = null
    })
  return collecting
}

async function collect(): Promise<void> {
  for (let skipped = 0; ; ) {
    const token = tokenNow()
    const waiting = token ? await waitingDeliveries(token, skipped) : []
    if (!token || !waiting.length) return
    const taken: string[] = []
    for (const delivery of waiting) if (typeof delivery.id === 'string' && (await deliver(delivery))) taken.push(delivery.id)
    if (taken.length && !(await noteTakenDeliveries(token, taken))) return
    skipped += waiting.length - taken.length
  }
}
