// The pages of each segment of the application, in the order in which menus, tiles and titles show them.
import type { DocType } from '../../../../shared/records/document.ts'
import type { Tone } from '../kit/tones.ts'
import type { Segment, ViewKind } from '../view/views.ts'

export interface NavSection {
  /** Unique within its segment; the `app` of the segment's view. */
  key: string
  label: string
  icon: string
  tone: Tone
  /** The segment's own home page. */
  hub?: true
  /** Why the menus of the sidebar leave it out. */
  notInMenu?: string
  /** The menus show it once this is remembered here: for what only some people have. */
  shownOnce?: string
  /** The widgets that stand for the application on a desk. */
  widgetKinds?: readonly string[]
  /** The screen that draws the page, where it has one of its own. */
  screen?: ViewKind
  /** What the application makes. */
  docType?: DocType
}

export const NAV_SECTIONS: Readonly<Record<Segment, readonly NavSection[]>> = {
  ombridesk: [
    {
      key: 'home',
      label: 'Home',
      icon: 'ombrix:home',
      tone: 'indigo',
      hub: true,
      notInMenu: 'the Desk area has its own Home row',
      screen: 'home',
    },
    { key: 'desk', label: 'My Desk', icon: 'space_dashboard', tone: 'sky', screen: 'my-desk' },
    {
      key: 'workspaces',
      label: 'Workspaces',
      icon: 'apartment',
      tone: 'teal',
      notInMenu: 'reached from the workspace switcher',
      screen: 'organization',
    },
    { key: 'plans', label: 'Plans', icon: 'account_tree', tone: 'violet', screen: 'projects' },
    {
      key: 'tasks',
      label: 'Desks',
      icon: 'checklist',
      tone: 'emerald',
      notInMenu: 'rooms and desk lists already list every desk',
      screen: 'all-tasks',
    },
    { key: 'recent', label: 'Recent', icon: 'schedule', tone: 'rose', notInMenu: 'Home shows recent documents', screen: 'recent' },
  ],
  ombripeople: [
    { key: 'home', label: 'People Home', icon: 'groups', tone: 'indigo', hub: true, screen: 'people-dashboard' },
    { key: 'directory', label: 'Directory', icon: 'badge', tone: 'sky', screen: 'people-home' },
    { key: 'workspaces', label: 'Organisation', icon: 'apartment', tone: 'teal', screen: 'organization' },
    { key: 'map', label: 'Organisation Map', icon: 'account_tree', tone: 'violet', screen: 'people-map' },
  ],
  zuderuvoze: [
    { key: 'home', label: 'OmbrixBrain Home', icon: 'ombrix:home', tone: 'indigo', hub: true, screen: 'brain-home' },
    { key: 'ask', label: 'Ask OmbrixBrain', icon: 'neurology', tone: 'indigo', screen: 'knowledge' },
    { key: 'search', label: 'Search', icon: 'search', tone: 'sky', screen: 'search' },
    { key: 'map', label: 'OmbrixBrain Map', icon: 'bubble_chart', tone: 'fuchsia', screen: 'brain-map' },
    { key: 'decisions', label: 'Decisions', icon: 'gavel', tone: 'red', screen: 'decisions' },
    { key: 'assemble', label: 'Assemble a desk', icon: 'dashboard_customize', tone: 'lime', screen: 'assemble' },
    { key: 'flows', label: 'Flows', icon: 'bolt', tone: 'violet', screen: 'flows' },
    { key: 'agents', label: 'Agents', icon: 'smart_toy', tone: 'emerald', screen: 'agents' },
    { key: 'ops', label: 'Agentic Ops', icon: 'monitoring', tone: 'cyan', screen: 'ops', shownOnce: 'zv.opsConsole.answered' },
    { key: 'connect', label: 'Connect', icon: 'hub', tone: 'cyan', screen: 'connect' },
    { key: 'api', label: 'APIs', icon: 'api', tone: 'amber', screen: 'api' },
    { key: 'insights', label: 'Insights', icon: 'insights', tone: 'rose', screen: 'insights' },
  ],
  office: [
    { key: 'home', label: 'Office Home', icon: 'ombrix:home', tone: 'indigo', hub: true },
    { key: 'mail', label: 'Mail', icon: 'mail', tone: 'rose', widgetKinds: ['inbox', 'mail-thread', 'email'], screen: 'mail' },
    { key: 'inbox', label: 'Inbox', icon: 'inbox', tone: 'amber', widgetKinds: ['inbox'], screen: 'inbox' },
    { key: 'chat', label: 'OmbrixChat', icon: 'forum', tone: 'sky', widgetKinds: ['chat-thread'], screen: 'messages' },
    { key: 'meet', label: 'OmbrixCall', icon: 'video_call', tone: 'violet', widgetKinds: ['meeting-record'], screen: 'meetings' },
    { key: 'sign', label: 'OmbrixSign', icon: 'ombrix:sign', tone: 'teal', screen: 'sign' },
    {
      key: 'browser',
      label: 'Browser',
      icon: 'public',
      tone: 'indigo',
      widgetKinds: ['webview', 'pdf', 'gdoc', 'gsheet', 'gslide'],
      screen: 'browser',
    },
    { key: 'calendar', label: 'Calendar', icon: 'calendar_month', tone: 'violet', widgetKinds: ['calendar'], screen: 'calendar' },
    { key: 'files', label: 'Files', icon: 'folder', tone: 'sky', widgetKinds: ['drive', 'file', 'image', 'video'], screen: 'files' },
    { key: 'vault', label: 'OmbrixVault', icon: 'lock', tone: 'slate', screen: 'vault' },
    { key: 'docs', label: 'OmbrixWrite', icon: 'description', tone: 'purple', widgetKinds: ['doc'], docType: 'doc' },
    { key: 'sheets', label: 'OmbrixCells', icon: 'table_chart', tone: 'cyan', widgetKinds: ['sheet'], docType: 'sheet' },
    { key: 'slides', label: 'OmbrixDeck', icon: 'slideshow', tone: 'pink', widgetKinds: ['slides'], docType: 'slides' },
    { key: 'diagrams', label: 'OmbrixDiagrams', icon: 'account_tree', tone: 'violet', widgetKinds: ['map', 'diagram'], docType: 'map' },
    {
      key: 'design',
      label: 'OmbrixDesign',
      icon: 'ombrix:design',
      tone: 'fuchsia',
      widgetKinds: ['design'],
      screen: 'design',
      docType: 'design',
    },
    { key: 'draw', label: 'OmbrixDraw', icon: 'brush', tone: 'rose', widgetKinds: ['draw'], screen: 'draw', docType: 'draw' },
    { key: 'forms', label: 'OmbrixForms', icon: 'dynamic_form', tone: 'teal', screen: 'forms' },
    { key: 'reports', label: 'OmbrixReports', icon: 'bar_chart', tone: 'sky', screen: 'reports' },
    { key: 'build', label: 'OmbrixBuild', icon: 'construction', tone: 'emerald', screen: 'apps' },
    { key: 'marketplace', label: 'Marketplace', icon: 'storefront', tone: 'amber', screen: 'marketplace' },
    { key: 'suite', label: 'OmbrixSuite', icon: 'apps', tone: 'indigo', screen: 'suite' },
  ],
}

export const findSectionEntry = (segment: Segment, key?: string): NavSection | null =>
  (key && NAV_SECTIONS[segment].find((section) => section.key === key)) || null

/** The application that makes documents of a type; widgets that are kept as documents have none. */
export const findAppOfDocument = (docType: DocType | undefined): NavSection | undefined =>
  docType && NAV_SECTIONS.office.find((section) => section.docType === docType)

/** The segment's own home page, also when no page is named. */
export const isSectionHub = (segment: Segment, key?: string): boolean => !key || findSectionEntry(segment, key)?.hub === true
