// Every screen the window can show, with what it needs to know. An area with a screen of its own adds a member to ViewKinds.
export interface ViewKinds {
  home: object
  'all-tasks': object
  rooms: object
  desks: { roomId?: string }
  shared: object
  trash: object
  attention: { filter?: string }
  /** `day`: a moment of the day that is looked at first. */
  calendar: { day?: number }
  'project-dashboard': { projectId: string }
  task: { taskId: string }
  'connected-app': { appId: string }
  vault: object
  messages: object
  inbox: object
  mail: { openUid?: string }
  documents: { inTrash?: boolean }
  office: { app?: string; doc?: string }
  ombridesk: { app?: string }
  ombripeople: { app?: string }
  zuderuvoze: { app?: string }
  ombrix: object
  design: object
  draw: object
  document: { documentId: string }
  livedoc: { liveDocId: string }
  livefolder: { liveFolderId: string }
  collaborations: object
  insights: object
  /** `entryId`: what is chosen in its folder. `only`: the one type that is shown. `inTrash`: what was thrown away. */
  files: { folderId?: string; entryId?: string; only?: 'widgets'; inTrash?: boolean }
  organization: object
  'people-map': object
  suite: object
  product: { productKey: string }
  knowledge: { entryId?: string }
  meetings: object
  apps: object
  forms: object
  sign: { requestId?: string }
  search: object
  projects: object
  reports: object
  flows: object
  api: object
  marketplace: object
  mdext: { path: string }
}
export type ViewKind = keyof ViewKinds
export type ViewOf<K extends ViewKind> = { kind: K } & ViewKinds[K]
export type View = { [K in ViewKind]: ViewOf<K> }[ViewKind]

export type Segment = 'ombridesk' | 'ombripeople' | 'zuderuvoze' | 'office'

/** Some pages are reached through one segment and drawn by another. */
export function resolveSegmentView(kind: Segment, app?: string): View {
  if (kind === 'ombridesk' && app === 'ops') return { kind: 'zuderuvoze', app }
  return app ? { kind, app } : { kind }
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null && !Array.isArray(value)

/** The screen of the last run; kinds of an earlier layout lead to where their screens are now. */
export function readStoredView(text: string | null): View {
  const fallback: View = { kind: 'home' }
  let value: unknown
  try {
    value = JSON.parse(text || 'null')
  } catch {
    return fallback
  }
  if (!isRecord(value) || typeof value.kind !== 'string') return fallback
  const app = typeof value.app === 'string' ? value.app : undefined
  const moved = (kind: Segment, to = app): View => (to ? { kind, app: to } : { kind })
  switch (value.kind) {
    case 'ombriwork':
      return app === 'reports' ? moved('zuderuvoze', 'insights') : moved('ombridesk', app === 'projects' ? 'plans' : app)
    case 'ombriconnect':
      return moved('office')
    case 'ombriflow':
      return moved('zuderuvoze', app === 'flow' ? 'flows' : app)
    case 'ombridesk':
    case 'zuderuvoze':
    case 'ombripeople':
      return { ...value, ...resolveSegmentView(value.kind, app) } as View
    default:
      return value as View
  }
}
