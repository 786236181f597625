// Share links, bundles of desks, and what others shared.
import type { SharedItem, SharedItemDraft, ShareLink, ShareLinkDraft, ShareScope } from '../../shared/records/desk.ts'
import { any, call, object, optional, type Page, string } from '../family.ts'

export const shares = {
  buildDeskBundle: call([string, optional(object)]),
  importBundle: call(null),
  listAll: call<() => ShareLink[]>(null),
  create: call<(draft: ShareLinkDraft) => ShareLink>([object]),
  revoke: call<(id: string) => boolean>([string]),
  setScope: call<(id: string, scope: ShareScope) => ShareLink | null>([string, any]),
  delete: call<(id: string) => boolean>([string]),
  inbox: call<() => SharedItem[]>(null),
  accept: call<(item: SharedItemDraft) => SharedItem>([object], { large: true }),
  removeInbox: call<(id: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly shares: Page<typeof shares>
  }
}
