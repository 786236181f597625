// What each screen is called where nothing more particular is known of it.
import { findSectionEntry, NAV_SECTIONS } from '../../lib/catalogue/navSections.ts'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import type { View, ViewKind } from '../../lib/view/views.ts'

export interface PlaceName {
  label: string
  icon: string
}

const names: Partial<Record<ViewKind, [label: string, icon: string]>> = {
  home: ['Home', 'home'],
  'all-tasks': ['All desks', 'checklist'],
  rooms: ['Rooms', 'meeting_room'],
  desks: ['Desks', 'desk'],
  shared: ['Shared with me', 'folder_shared'],
  trash: ['Trash', 'delete'],
  attention: ['Focus', 'notifications'],
  calendar: ['Calendar', 'calendar_month'],
  'project-dashboard': ['Plan', 'dashboard'],
  task: ['Desk', 'desk'],
  'connected-app': ['Connected app', 'hub'],
  vault: ['OmbrixVault', 'lock'],
  browser: ['Browser', 'public'],
  messages: ['OmbrixChat', 'forum'],
  'messages-feed': ['OmbrixChat', 'forum'],
  inbox: ['Inbox', 'inbox'],
  mail: ['Mail', 'mail'],
  documents: ['Documents', 'description'],
  office: ['Office', 'apps'],
  ombridesk: ['OmbrixDesk', 'desktop_windows'],
  ombripeople: ['People', 'groups'],
  zuderuvoze: ['OmbrixBrain', 'neurology'],
  ombrix: ['Ombrix', 'auto_awesome'],
  design: ['OmbrixDesign', 'palette'],
  draw: ['OmbrixDraw', 'brush'],
  document: ['Document', 'description'],
  livedoc: ['Live document', 'description'],
  livefolder: ['Live folder', 'folder_shared'],
  collaborations: ['Collaborations', 'groups'],
  insights: ['Insights', 'insights'],
  files: ['Files', 'folder'],
  organization: ['Organisation', 'apartment'],
  'people-map': ['Organisation Map', 'account_tree'],
  product: ['Product', 'apps'],
  recent: ['Recent', 'schedule'],
  ops: ['Agentic Ops', 'monitoring'],
  apps: ['OmbrixBuild', 'construction'],
  sign: ['OmbrixSign', 'ink_pen'],
  search: ['Search', 'search'],
  projects: ['Plans', 'account_tree'],
  flows: ['Flows', 'bolt'],
  api: ['APIs', 'api'],
  marketplace: ['Marketplace', 'storefront'],
  mdext: ['Markdown', 'markdown'],
}

const sections = Object.values(NAV_SECTIONS).flat()

export function placeNameOf(view: View): PlaceName {
  if (view.kind === 'office' || view.kind === 'ombridesk' || view.kind === 'ombripeople' || view.kind === 'zuderuvoze') {
    const section = findSectionEntry(view.kind, view.app)
    if (section) return { label: section.label, icon: solidIcon(section.icon) }
  }
  const inMenus = names[view.kind] ? undefined : sections.find(({ screen }) => screen === view.kind)
  if (inMenus) return { label: inMenus.label, icon: solidIcon(inMenus.icon) }
  // A kind that nobody knows leads home.
  const [label, icon] = names[view.kind] ?? (hasScreen(view.kind) ? ['This place', 'construction'] : ['Home', 'home'])
  return { label, icon }
}
