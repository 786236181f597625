import type { webNotifications } from '../../bridge/families/webNotifications.ts'
import { setSiteNotifications, siteNotificationsAllowed } from '../web/notificationSites.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof webNotifications> = { get: siteNotificationsAllowed, set: setSiteNotifications }
