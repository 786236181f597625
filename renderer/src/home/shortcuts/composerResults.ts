// What the composer of shortcuts offers for what is typed.
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import type { Tone } from '../../lib/kit/tones.ts'
import { personName } from '../../lib/services/personName.ts'
import type { PresencePeer } from '../../lib/stores/presence.ts'
import { documentLook } from '../cards/documentLook.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { isReady } from '../layout/offered.ts'
import { offeredSections } from './sections.ts'
import type { HomeShortcut, ShortcutAction } from './types.ts'

export interface ResultItem {
  target: HomeShortcut
  label: string
  icon: string
  tone: Tone
}
export interface ResultGroup {
  name: string
  items: ResultItem[]
}
export interface ComposerSources {
  nodes: readonly Node[]
  documents: readonly DocumentMeta[]
  apps: readonly ConnectedApp[]
  peers: readonly PresencePeer[]
  hits: readonly SearchHit[]
}

const ACTIONS: readonly (readonly [ShortcutAction, string, string, Tone])[] = [
  ['new-meeting', 'New meeting', 'ombrix:meet', 'violet'],
  ['transcribe', 'Transcribe', 'ombrix:mic', 'rose'],
]
const MOST = 5
const newest = (a: { updatedAt: number }, b: { updatedAt: number }) => b.updatedAt - a.updatedAt

function found<T extends { id: string; title: string; archived: boolean; updatedAt: number }>(
  list: readonly T[],
  hits: readonly SearchHit[],
  wanted: string,
): T[] {
  const live = list.filter(({ archived }) => !archived)
  const own = live.filter(({ title }) => title.toLowerCase().includes(wanted)).sort(newest)
  const others = hits.flatMap(({ id }) => live.find((one) => one.id === id) ?? []).filter((one) => !own.includes(one))
  return [...own, ...others].slice(0, MOST)
}

const item = (target: HomeShortcut, label: string, icon: string, tone: Tone): ResultItem => ({
  target: { ...target, label },
  label,
  icon,
  tone,
})

export function composerResultGroups(query: string, link: string | null, sources: ComposerSources): ResultGroup[] {
  if (link) return []
  const wanted = query.trim().toLowerCase()
  const fits = (text: string) => text.toLowerCase().includes(wanted)
  const { nodes, documents, apps, peers, hits } = sources
  const ofType = (type: SearchHit['type']) => hits.filter((hit) => hit.type === type)

  const group = (name: string, items: ResultItem[]): ResultGroup => ({ name, items })
  const actions = group(
    'Actions',
    ACTIONS.filter(([id, label]) => fits(label) && isReady(homeWidgetDef(id))).map(([action, label, icon, tone]) =>
      item({ kind: 'action', action }, label, icon, tone),
    ),
  )
  const sections = group(
    'OmbrixDesk sections',
    offeredSections()
      .filter(({ label }) => fits(label))
      .map(({ id, label, icon, tint }) => item({ kind: 'section', id }, label, icon, tint)),
  )
  const people = group(
    'People online',
    peers
      .map((peer) => ({ peer, name: personName(peer) }))
      .filter(({ name }) => fits(name))
      .slice(0, MOST)
      .map(({ peer: { accountId, handle }, name }) => item({ kind: 'person', accountId, handle }, name, 'account_circle', 'indigo')),
  )
  const connected = group(
    'Connected apps',
    apps
      .filter(({ title }) => fits(title))
      .slice(0, 6)
      .map(({ id, title }) => item({ kind: 'connected-app', appId: id }, title, 'apps', 'violet')),
  )
  if (!wanted) return [actions, connected, sections, people].filter(({ items }) => items.length)

  const places = (kind: Node['kind']) => nodes.filter((node) => node.kind === kind)
  const desks = found(places('task'), ofType('task'), wanted)
  const rooms = found(places('folder'), ofType('folder'), wanted)
  const widgets = ofType('widget').filter(({ taskId }) =>
    nodes.some(({ id, kind, archived }) => id === taskId && kind === 'task' && !archived),
  )
  return [
    actions,
    { ...sections, items: sections.items.slice(0, 4) },
    people,
    group(
      'Desks',
      desks.map(({ id, title }) => item({ kind: 'desk', nodeId: id }, title || 'Untitled desk', 'desk', 'sky')),
    ),
    group(
      'Rooms',
      rooms.map(({ id, title }) => item({ kind: 'room', roomId: id }, title || 'Untitled room', 'meeting_room', 'teal')),
    ),
    group(
      'Documents',
      found(documents, ofType('document'), wanted).map(({ id, title, docType }) => {
        const { icon, tone } = documentLook(docType)
        return item({ kind: 'document', documentId: id }, title || 'Untitled document', icon, tone)
      }),
    ),
    group(
      'Desk widgets',
      widgets
        .slice(0, MOST)
        .map(({ id, taskId, title }) =>
          item({ kind: 'desk-widget', nodeId: taskId ?? '', widgetId: id }, title || 'Untitled widget', 'dashboard_customize', 'emerald'),
        ),
    ),
    connected,
  ].filter(({ items }) => items.length)
}
