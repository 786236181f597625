// What the window knows about the targets of shortcuts. Until a list has been read, everything that would be in it counts as there.
import { useEffect, useMemo, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { widgetName } from '../../lib/widgetKinds.ts'
import type { ShortcutLookup } from './shortcuts.ts'
import type { HomeShortcut } from './types.ts'

const unknownNode = { title: '', archived: false, parentTitle: null }
const unknownDocument = { title: '', docType: 'doc', archived: false }

type Names = ReadonlyMap<string, { title: string } | null>

/** Those on desks that are not open are in no list of the window. */
function useWidgetNames(targets: readonly HomeShortcut[]): Names {
  const [names, setNames] = useState<Names>(new Map())
  const key = targets.flatMap((target) => (target.kind === 'desk-widget' ? target.widgetId : [])).join(' ')
  useEffect(() => {
    if (!key) return
    let isWanted = true
    const read = async (id: string) => {
      const widget = await api.widgets.get(id)
      return [id, widget && { title: widgetName(widget) }] as const
    }
    Promise.all(key.split(' ').map(read)).then(
      (found) => isWanted && setNames(new Map(found)),
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [key])
  return names
}

export function useShortcutLookup(targets: readonly HomeShortcut[]): ShortcutLookup {
  const widgets = useWidgetNames(targets)
  const { nodes, loaded } = useNodeStore()
  const { list, refresh } = useDocumentsStore()
  const apps = useConnectedAppStore((state) => state.apps)
  const appsLoaded = useConnectedAppStore((state) => state.loaded)
  const [documentsLoaded, setDocumentsLoaded] = useState(list.length > 0)
  useEffect(() => {
    refresh().then(
      () => setDocumentsLoaded(true),
      () => {},
    )
  }, [refresh])
  return useMemo(() => {
    const byId = new Map(nodes.map((node) => [node.id, node]))
    return {
      node(id) {
        const node = byId.get(id)
        if (!node) return loaded ? null : unknownNode
        return { title: node.title, archived: node.archived, parentTitle: byId.get(node.parentId ?? '')?.title || null }
      },
      document: (id) => list.find((document) => document.id === id) ?? (documentsLoaded ? null : unknownDocument),
      widget: (id) => widgets.get(id),
      app: (id) => apps.find((app) => app.id === id) ?? (appsLoaded ? null : { title: '' }),
    }
  }, [nodes, loaded, list, documentsLoaded, apps, appsLoaded, widgets])
}
