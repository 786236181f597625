// Stands in for a screen whose file is not there yet, and is gone as soon as it is.
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { ViewKind } from '../../lib/view/views.ts'
import styles from './NotBuiltYet.module.css'

const names: Partial<Record<string, [name: string, icon: string]>> = {
  home: ['Home', 'home'],
  'all-tasks': ['All desks', 'checklist'],
  rooms: ['Rooms', 'meeting_room'],
  desks: ['Desks', 'desk'],
  shared: ['Shared with me', 'group'],
  trash: ['Trash', 'delete'],
  attention: ['Attention', 'notifications'],
  calendar: ['Calendar', 'calendar_month'],
  'project-dashboard': ['The desk', 'desk'],
  task: ['The desk', 'desk'],
  'connected-app': ['Connected apps', 'hub'],
  vault: ['OmbrixVault', 'lock'],
  messages: ['OmbrixChat', 'forum'],
  inbox: ['Inbox', 'inbox'],
  mail: ['Mail', 'mail'],
  documents: ['Documents', 'description'],
  office: ['Office', 'apps'],
  ombridesk: ['My Desk', 'space_dashboard'],
  ombripeople: ['People', 'groups'],
  zuderuvoze: ['OmbrixBrain', 'neurology'],
  ombrix: ['Ombrix', 'auto_awesome'],
  design: ['OmbrixDesign', 'palette'],
  draw: ['OmbrixDraw', 'brush'],
  document: ['The document editor', 'description'],
  livedoc: ['Live documents', 'description'],
  livefolder: ['Live folders', 'folder_shared'],
  collaborations: ['Collaborations', 'groups'],
  insights: ['Insights', 'insights'],
  files: ['Files', 'folder'],
  organization: ['Organisation', 'apartment'],
  'people-map': ['The organisation map', 'account_tree'],
  suite: ['The suite home', 'apps'],
  product: ['This product', 'apps'],
  knowledge: ['Knowledge', 'menu_book'],
  meetings: ['Meetings', 'video_call'],
  apps: ['Apps', 'apps'],
  forms: ['Forms', 'dynamic_form'],
  sign: ['OmbrixSign', 'draw'],
  search: ['Search', 'search'],
  projects: ['Plans', 'account_tree'],
  reports: ['Reports', 'bar_chart'],
  flows: ['Flows', 'bolt'],
  api: ['APIs', 'api'],
  marketplace: ['Marketplace', 'storefront'],
  mdext: ['The Markdown editor', 'markdown'],
} satisfies Partial<Record<ViewKind, [string, string]>>

export const isPlanned = (kind: string) => kind in names

export function NotBuiltYet({ kind }: { kind: string }) {
  const back = useViewStore((state) => (state.past.length ? state.back : null))
  const [name, icon] = names[kind] ?? ['This place', 'construction']
  return (
    <div className={styles.place}>
      <EmptyState icon={icon} title={`${name} is not ready yet`} action={back && <Button onClick={back}>Go back</Button>}>
        It comes with one of the next versions. Everything you have made is safe.
      </EmptyState>
    </div>
  )
}
