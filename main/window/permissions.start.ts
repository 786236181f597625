import { platform } from '../platform/contract.ts'
import { notificationsAllowed } from '../web/notificationSites.ts'
import { offerNotifications } from '../web/notifications.ts'
import { guestRules } from './guests.ts'
import { setNotificationSites } from './permissions.ts'

export function startPermissionPolicy(): void {
  setNotificationSites(notificationsAllowed)
  platform().guests.setRules(guestRules)
  offerNotifications()
}
