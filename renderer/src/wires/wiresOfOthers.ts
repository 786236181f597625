// A wire on a desk that others have too runs here by itself, whoever has drawn it: it neither reads nor changes what is this person's alone,
// and sends nothing to an address that they have not agreed to.
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { api } from '../lib/api/index.ts'
import { canOthersChange, mayRunByItself } from '../lib/services/othersOnDesk.ts'

export function webhookAddress({ content }: Pick<Widget, 'content'>): string {
  const stored = parseJson(content)
  return isObject(stored) && typeof stored.url === 'string' ? stored.url.trim() : ''
}

/** Fails with the sentence that the wire keeps. */
export async function requireAgreement(source: Widget, target: Widget): Promise<void> {
  if (!canOthersChange(source.taskId)) return
  if (!(await api.wires.isForAll(source.id, target.id)))
    throw new Error('Others have this desk too, and one end of this wire shows something that is yours alone. So it carries nothing.')
  const address = target.kind === 'webhook' ? webhookAddress(target) : ''
  if (!address) return
  const isAllowed = mayRunByItself(source.taskId, address, {
    text: 'A wire on a shared desk wants to send what is written there to a webhook.',
    title: 'Let this desk send to the webhook?',
    body: `Whatever changes at the other end of its wires is then sent from your computer to:\n\n${address}\n\nOthers can change the desk, but not this address without your being asked again.`,
  })
  if (!isAllowed) throw new Error('Others can change where this webhook sends, so it waits until you allow the address.')
}
