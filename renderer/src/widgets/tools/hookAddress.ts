// The address of an inbound hook, which everybody who has it can post to.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { readInboundHook } from '../../../../shared/widgetContent/inboundHook.ts'
import { closeInboundHook } from '../../lib/cloud/organisations.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

/** Closes the old address. The widget gets a new one by itself as soon as it has none. */
export async function replaceAddress({ id, content }: Widget): Promise<void> {
  const token = useAccountStore.getState().sessionToken
  if (!token) return void showNotice({ text: 'Sign in to replace this address.', icon: 'info' })
  const question = { title: 'Replace this address?', body: 'Whoever has the old one can no longer post to it.', confirmLabel: 'Replace' }
  if (!(await askToConfirm(question))) return
  const closed = await closeInboundHook(token, readInboundHook(content).hookId)
  if (!closed.ok) return void showNotice({ text: `The address is still the old one. ${closed.error}`, icon: 'error' }, 8000)
  const stored = parseJson(content)
  const { hookId: _, url: __, ...rest } = isObject(stored) ? stored : {}
  await useWidgetStore.getState().update(id, { content: JSON.stringify(rest) }, { record: false })
}
