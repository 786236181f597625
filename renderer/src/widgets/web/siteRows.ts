// What the menu of a live site offers for the site itself.
import { MENU } from '../../../../shared/commands.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { guestIdOfWidget } from '../../lib/guests/deskWebviews.ts'
import { guestPanes } from '../../lib/guests/panes.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askForText } from '../../lib/prompt/prompts.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useWebPanel } from '../../lib/stores/webPanel.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { buildWebViewMenu } from '../kit/menus.ts'

function paneOf(widgetId: string) {
  const guest = guestIdOfWidget(widgetId)
  return guest === null ? null : guestPanes.card(guest)
}

async function changeAddress({ id, content }: Widget): Promise<void> {
  const typed = await askForText({ title: 'Change URL', initial: content, placeholder: 'Address or search', confirmLabel: 'Open' })
  if (!typed?.trim()) return
  const { whereTo } = await import('../../web/index.ts')
  const address = whereTo(typed, useWebPanel.getState().engine)
  if (!address) return
  await useWidgetStore.getState().update(id, { content: address })
  // A page that was shown here before is not opened by the change alone.
  paneOf(id)?.load(address)
}

const tellFailure = (fault: unknown) => {
  console.error('[site menu]', fault)
  showNotice({ text: 'That could not be saved. Please try again.', icon: 'error' }, 8000)
}

/** Whether the site may notify stands among the rows of the desk. */
export function siteRows(widget: Widget): ContextMenuItem[] {
  const { id, content, sourceAppId } = widget
  const address = toHttpUrl(content)?.href
  const rows = buildWebViewMenu(
    { hasUrl: !!address, boundToApp: !!sourceAppId },
    {
      // The page itself goes there, with all that was done in it.
      openFull: () => useWidgetStore.getState().setFocused(id),
      reload: () => paneOf(id)?.go('reload'),
      changeUrl: () => changeAddress(widget).catch(tellFailure),
      pinToApps: () => import('./attachToApp.ts').then(({ attachToConnectedApp }) => attachToConnectedApp(id)).catch(tellFailure),
    },
  )
  if (address)
    rows.push({ label: 'Open in your system browser', icon: 'open_in_new', onClick: () => openAddress(paneOf(id)?.address() || address) })
  // What was pressed on the page, such as a link, has its own rows at the top.
  const [first, ...others] = rows
  const more = { label: MENU.moreActions.label, icon: 'more_horiz' }
  return address && first ? [first, { ...more, children: others }] : [{ ...more, children: rows }]
}
