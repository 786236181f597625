import type { webview } from '../../bridge/families/webview.ts'
import { leadsOutside } from '../files/outside.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof webview> = {
  // A name that nobody knows leads nowhere.
  isInside: async (address) => URL.canParse(address) && !(await leadsOutside(new URL(address)).catch(() => true)),
}
