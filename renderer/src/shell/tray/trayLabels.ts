// How each open place is called and pictured in its tab.
import { useEffect, useState } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import { api } from '../../lib/api/index.ts'
import { findAppOfDocument, findSectionEntry } from '../../lib/catalogue/navSections.ts'
import type { SuiteProduct } from '../../lib/catalogue/suite.ts'
import { useLiveName } from '../../lib/documents/liveNames.ts'
import { solidIcon } from '../../lib/icons/solidIcon.ts'
import type { Tone } from '../../lib/kit/tones.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { View } from '../../lib/view/views.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { usePlaceElsewhere, useTrashedPlace } from './otherWorkspaces.ts'
import { trayKeyOf } from './trayKeys.ts'

export interface TrayLabel {
  label: string
  icon: string
  tone?: Tone
  /** The place is no longer there. */
  missing?: boolean
  /** Shows its own picture. */
  app?: ConnectedApp
}

/** The screens whose name does not depend on anything stored. */
const fixed: Partial<Record<View['kind'], TrayLabel>> = {
  livedoc: { label: 'Live doc', icon: 'sync', tone: 'sky' },
  livefolder: { label: 'Live folder', icon: 'folder_open', tone: 'sky' },
  knowledge: { label: 'Knowledge', icon: 'psychology', tone: 'indigo' },
  messages: { label: 'OmbrixChat', icon: 'forum', tone: 'sky' },
  mail: { label: 'Mail', icon: 'mail', tone: 'rose' },
}

const readable = (id: string) => id.replace(/[-_]+/g, ' ').replace(/^./, (letter) => letter.toUpperCase())

function useNode(id: string | null) {
  const node = useNodeStore(({ nodes }) => (id === null ? undefined : nodes.find((other) => other.id === id)))
  const known = useNodeStore(({ nodes, loaded }) => loaded || nodes.length > 0)
  return { node, missing: id !== null && known && !node }
}

/** What a desk or room was called that lies in the Trash, by itself or with the room around it. */
function useTrashedTitle(id: string | null): string | undefined {
  const [title, setTitle] = useState<string>()
  useEffect(() => {
    setTitle(undefined)
    if (id === null) return
    let isCurrent = true
    api.nodes.get(id).then((node) => isCurrent && setTitle(node?.title), console.warn)
    return () => {
      isCurrent = false
    }
  }, [id])
  return title
}

const documentIdOf = (view: View) => (view.kind === 'document' ? view.documentId : view.kind === 'office' && view.doc ? view.doc : null)

export function useTrayDocument(view: View) {
  const id = documentIdOf(view)
  const found = useDocumentsStore(({ list }) => (id === null ? undefined : list.find((other) => other.id === id)))
  const known = useDocumentsStore(({ list }) => list.length > 0)
  const elsewhere = usePlaceElsewhere(`document:${id}`)?.document
  const document = found ?? elsewhere
  return { document, isDocument: id !== null, missing: id !== null && known && !document }
}

export function useTrayLabel(view: View): TrayLabel {
  const desk = useNode(view.kind === 'task' ? view.taskId : null)
  const room = useNode(view.kind === 'desks' ? (view.roomId ?? null) : view.kind === 'project-dashboard' ? view.projectId : null)
  const { document, isDocument, missing } = useTrayDocument(view)
  const apps = useConnectedAppStore((state) => state.apps)
  const shared = useLiveName(view.kind === 'livedoc' ? view.liveDocId : view.kind === 'livefolder' ? view.liveFolderId : null)
  const elsewhere = usePlaceElsewhere(trayKeyOf(view) ?? '')
  const gone = view.kind === 'task' ? desk.missing && view.taskId : view.kind === 'desks' && room.missing && view.roomId
  const trashed = useTrashedTitle((!elsewhere && gone) || null)
  const trashedDocument = useTrashedPlace(trayKeyOf(view) ?? '')?.title
  const product = useProduct(view.kind === 'product' ? view.productKey : null)

  if (isDocument) {
    if (!document) return { label: trashedDocument || 'Document', icon: 'description', tone: 'purple', missing }
    const label = document.title || 'Untitled'
    if (document.docType === 'widget') {
      const kind = findWidgetKind(document.widgetKind ?? '')
      return { label, icon: kind?.icon ?? 'widgets', tone: kind?.tone }
    }
    const app = findAppOfDocument(document.docType)
    return { label, icon: solidIcon(app?.icon ?? 'description'), tone: app?.tone }
  }
  switch (view.kind) {
    case 'livedoc':
    case 'livefolder': {
      const look = fixed[view.kind] as TrayLabel
      return shared?.title ? { ...look, label: shared.title } : look
    }
    case 'task': {
      const known = desk.node ?? elsewhere
      return {
        label: known ? known.title || 'Untitled desk' : trashed || 'Desk',
        icon: 'desk',
        tone: 'sky',
        missing: desk.missing && !elsewhere,
      }
    }
    case 'project-dashboard':
      return { label: room.node?.title || 'Project', icon: 'dashboard', tone: 'violet' }
    case 'desks':
      return { label: room.node?.title || trashed || 'Room', icon: 'meeting_room', tone: 'teal', missing: room.missing && !elsewhere }
    case 'connected-app': {
      const app = apps.find((other) => other.id === view.appId)
      return { label: app?.title || shortAddress(app?.url) || 'App', icon: app?.icon || 'apps', missing: !app && apps.length > 0, app }
    }
    case 'office':
    case 'ombridesk':
    case 'ombripeople':
    case 'zuderuvoze': {
      const entry = findSectionEntry(view.kind, view.app)
      if (entry) return { label: entry.label, icon: solidIcon(entry.icon), tone: entry.tone }
      return { label: view.app ? readable(view.app) : 'Office', icon: 'apps', tone: 'indigo' }
    }
    case 'product':
      return { label: product?.name ?? readable(view.productKey), icon: product?.icon ?? 'apps', tone: 'indigo' }
    default:
      return fixed[view.kind] ?? { label: 'Open', icon: 'circle' }
  }
}

/** The catalogue of products is long, and seldom needed with the first picture. */
function useProduct(key: string | null): SuiteProduct | undefined {
  const [products, setProducts] = useState<readonly SuiteProduct[]>([])
  useEffect(() => {
    if (key !== null) import('../../lib/catalogue/suite.ts').then(({ SUITE_PRODUCTS }) => setProducts(SUITE_PRODUCTS), console.warn)
  }, [key])
  return products.find((one) => one.key === key)
}

const shortAddress = (url = '') => (URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') : url)
