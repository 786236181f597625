// What the window knows about the targets of shortcuts. Until a list has been read, everything that would be in it counts as there.
import { useEffect, useMemo, useState } from 'react'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { ShortcutLookup } from './shortcuts.ts'

const unknownNode = { title: '', archived: false, parentTitle: null }
const unknownDocument = { title: '', docType: 'doc', archived: false }

export function useShortcutLookup(): ShortcutLookup {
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
      app: (id) => apps.find((app) => app.id === id) ?? (appsLoaded ? null : { title: '' }),
    }
  }, [nodes, loaded, list, documentsLoaded, apps, appsLoaded])
}
