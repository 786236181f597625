import type { siteIcon } from '../../bridge/families/siteIcon.ts'
import { getSiteIcon } from '../web/siteIcons.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof siteIcon> = {
  get: (address, network) => (address.length < 4096 ? getSiteIcon(address, network) : null),
}
