// Share links, bundles of desks, and what others shared.
import type { SharedItem, SharedItemDraft, ShareLink, ShareLinkDraft, ShareScope } from '../../shared/records/desk.ts'
import type { DeskBundle, OmittedFile } from '../../shared/sharing/bundle.ts'
import type { PresentationRequest } from '../../shared/sharing/presentationRequest.ts'
import type { PrivateKeptWidget } from '../../shared/sharing/privateKinds.ts'
import { any, call, object, optional, type Page, string } from '../family.ts'

/** Why a website went out as a plain link. */
export interface SiteOmission {
  widgetId: string
  host: string
  why: string
}
export type BuiltBundle =
  | {
      ok: true
      /** The text of the bundle. */
      json: string
      title: string
      counts: DeskBundle['counts']
      filesOmitted: OmittedFile[]
      sitesOmitted: SiteOmission[]
      privateKept: PrivateKeptWidget[]
    }
  | { ok: false; error: string }
export interface BundleImportResult {
  ok: boolean
  deskId: string
  imported: number
  skipped: number
  filesWritten: number
  byTable: Record<string, { imported: number; skipped: number }>
  reason?: string
}

export const shares = {
  buildDeskBundle: call<(deskId: string, presentation?: PresentationRequest) => BuiltBundle>([string, optional(object)]),
  importBundle: call<(bundle: unknown) => BundleImportResult>([object], { large: true }),
  listAll: call<() => ShareLink[]>(null),
  create: call<(draft: ShareLinkDraft) => ShareLink>([object]),
  revoke: call<(id: string) => boolean>([string]),
  setScope: call<(id: string, scope: ShareScope) => ShareLink | null>([string, any]),
  delete: call<(id: string) => boolean>([string]),
  inbox: call<() => SharedItem[]>(null),
  accept: call<(item: SharedItemDraft) => SharedItem>([object], { large: true }),
  removeInbox: call<(id: string) => boolean>([string]),
  /** Tokens of links that were taken back while the service could not be reached. */
  waitingRevokes: call<() => string[]>(null),
  setRevokeWaiting: call<(token: string, isWaiting: boolean) => void>([string, any]),
}

declare module '../api.ts' {
  interface Api {
    readonly shares: Page<typeof shares>
  }
}
