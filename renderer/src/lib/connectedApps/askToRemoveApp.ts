import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { askToConfirm } from '../prompt/prompts.ts'

/** What the site has stored goes with it, its sign-in too. */
export function askToRemoveApp({ title }: Pick<ConnectedApp, 'title'>): Promise<boolean> {
  const body = 'It disappears from Connected Apps. You can add it again any time.'
  return askToConfirm({ title: `Remove "${title}"?`, body, confirmLabel: 'Remove', danger: true })
}
