// A web application or a program of this computer that the user keeps one click away.
export interface ConnectedApp {
  id: string
  orgId: string
  title: string
  url: string
  icon: string
  color: string | null
  sortOrder: number
  kind: 'web' | 'local'
  appPath: string | null
  bundleId: string | null
  iconPngBase64: string | null
  pinned: boolean
  useCount: number
  lastUsedAt: number | null
  vaultEntryId: string | null
  /** Whether its unread count shows in the sidebar. */
  notifications: boolean
  autofillEnabled: boolean
  createdAt: number
  updatedAt: number
}

export type ConnectedAppDraft = Pick<ConnectedApp, 'title' | 'url'> &
  Partial<
    Pick<ConnectedApp, 'icon' | 'color' | 'pinned' | 'notifications' | 'vaultEntryId' | 'kind' | 'appPath' | 'bundleId' | 'iconPngBase64'>
  >
export type ConnectedAppPatch = Partial<
  Pick<
    ConnectedApp,
    | 'title'
    | 'url'
    | 'icon'
    | 'color'
    | 'notifications'
    | 'pinned'
    | 'vaultEntryId'
    | 'autofillEnabled'
    | 'appPath'
    | 'bundleId'
    | 'iconPngBase64'
  >
>
