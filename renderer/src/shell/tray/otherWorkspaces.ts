// Places that belong to another workspace than the open one. Its lists do not have them, so the core is asked whose they are: their tabs
// wait until that workspace is open again.
import { useEffect } from 'react'
import { isSameOrg } from '../../../../shared/organisation.ts'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import type { OpenTrayEntry } from './openTray.ts'

export interface PlaceElsewhere {
  orgId: string
  title: string
  document?: DocumentMeta
  isTrashed?: boolean
}
/** By the key of the tab; null for what is nowhere. */
const usePlaces = createWindowStore<{ places: Readonly<Record<string, PlaceElsewhere | null>> }>(() => ({ places: {} }))

const OF_NODES = ['task', 'project', 'room']
const partsOf = (key: string) => [key.slice(0, key.indexOf(':')), key.slice(key.indexOf(':') + 1)] as const

async function findPlace(key: string): Promise<PlaceElsewhere | null> {
  const [kind, id] = partsOf(key)
  if (kind === 'document') {
    const document = await api.documents.about(id)
    if (document) return { orgId: document.orgId, title: document.title, document }
    const trashed = await api.documents.get(id)
    return trashed && { orgId: trashed.orgId ?? '', title: trashed.title, isTrashed: true }
  }
  const node = await api.nodes.get(id)
  return node && { orgId: node.orgId, title: node.title, isTrashed: node.trashedAt !== null }
}

const usePlace = (key: string) => usePlaces(({ places }) => places[key])
export function usePlaceElsewhere(key: string): PlaceElsewhere | undefined {
  const place = usePlace(key)
  return place?.isTrashed ? undefined : (place ?? undefined)
}
export function useTrashedPlace(key: string): PlaceElsewhere | undefined {
  const place = usePlace(key)
  return place?.isTrashed ? place : undefined
}

/** The entries whose tabs are shown; the open place always has its own. `isRead`: the lists of this workspace have been read. */
export function useEntriesHere(entries: readonly OpenTrayEntry[], current: string | null, isRead: boolean): readonly OpenTrayEntry[] {
  const activeOrgId = useOrgStore((state) => state.activeOrgId)
  const nodes = useNodeStore((state) => state.nodes)
  const documents = useDocumentsStore((state) => state.list)
  const connected = useConnectedAppStore()
  const places = usePlaces((state) => state.places)
  const isListed = (key: string) => {
    const [kind, id] = partsOf(key)
    if (kind === 'document') return documents.some((document) => document.id === id)
    return !OF_NODES.includes(kind) || nodes.some((node) => node.id === id)
  }
  const unknown = isRead ? entries.flatMap(({ key }) => (isListed(key) ? [] : key)).join(' ') : ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is elsewhere may have moved with each change of workspace
  useEffect(() => {
    let isOver = false
    const keys = unknown ? unknown.split(' ') : []
    const find = async (key: string) => [key, await findPlace(key).catch(() => null)] as const
    if (keys.length)
      void Promise.all(keys.map(find)).then((found) => {
        if (!isOver) usePlaces.setState((state) => ({ places: { ...state.places, ...Object.fromEntries(found) } }))
      })
    return () => {
      isOver = true
    }
  }, [unknown, activeOrgId])
  const isElsewhere = (key: string) => {
    // One that was removed doesn't come back either: it has no Trash.
    const [kind, id] = partsOf(key)
    if (kind === 'app') return connected.loaded && !connected.apps.some((app) => app.id === id)
    const place = places[key]
    if (!place || isListed(key)) return false
    return !isSameOrg(place.orgId, activeOrgId)
  }
  return entries.filter(({ key }) => key === current || !isElsewhere(key))
}
