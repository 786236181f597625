// Which places the tray remembers. Two ways to one place have one key.
import { isSectionHub, NAV_SECTIONS } from '../../lib/catalogue/navSections.ts'
import type { Segment, View } from '../../lib/view/views.ts'

/** Screens that are also an office application. */
const sameAs: Readonly<Record<string, string>> = { 'office:mail': 'mail', 'office:chat': 'messages' }

const page = (kind: Segment, app?: string) => (isSectionHub(kind, app) ? null : `${kind}:${app}`)

export function trayKeyOf(view: View): string | null {
  switch (view.kind) {
    case 'task':
      return `task:${view.taskId}`
    case 'project-dashboard':
      return `project:${view.projectId}`
    case 'document':
      return `document:${view.documentId}`
    case 'livedoc':
      return `livedoc:${view.liveDocId}`
    case 'livefolder':
      return `livefolder:${view.liveFolderId}`
    case 'desks':
      return view.roomId ? `room:${view.roomId}` : null
    case 'connected-app':
      return `app:${view.appId}`
    case 'product':
      return `product:${view.productKey}`
    case 'knowledge':
      return view.entryId ? `knowledge:${view.entryId}` : null
    case 'office': {
      if (view.doc) return `document:${view.doc}`
      const key = page('office', view.app)
      return key && (sameAs[key] ?? key)
    }
    case 'ombridesk':
      // Its screen is the open desk, which has a tab of its own.
      return view.app === 'desk' ? null : page(view.kind, view.app)
    case 'ombripeople':
    case 'zuderuvoze':
      return page(view.kind, view.app)
    case 'messages':
    case 'mail':
      return view.kind
    default:
      return null
  }
}

/** The tab of what is shown: an application leads on to a screen of its own, which has no tab by itself. */
export function shownTrayKey(view: View): string | null {
  const app = NAV_SECTIONS.office.find(({ screen }) => screen === view.kind)
  return trayKeyOf(view) ?? (app ? trayKeyOf({ kind: 'office', app: app.key }) : null)
}
