// Desks that others can watch in a browser.
import type { PresentationRequest } from '../../shared/sharing/presentationRequest.ts'
import type { LiveDeskProjection } from '../../shared/sharing/projection.ts'
import { any, boolean, call, event, nullable, object, optional, type Page, string } from '../family.ts'

export interface LiveDeskRecord {
  deskId: string
  token: string
  /** The last one that the service has taken. */
  revision: number
  lastPublishedAt: number | null
  lastError: string | null
  paused: boolean
  createdAt: number
}
export type Answered<Success, Failure = object> = ({ ok: true } & Success) | ({ ok: false; error: string } & Failure)
export type LiveDeskResult<Success = object> = Answered<Success>

export const liveDesk = {
  get: call<(deskId: string) => LiveDeskRecord | null>([string]),
  publishBundle: call<
    (deskId: string, presentation?: PresentationRequest) => Answered<{ bundleUpdatedAt: number }, { unsupported?: true }>
  >([string, optional(object)]),
  start: call<(deskId: string, fromHandle?: string) => LiveDeskResult<{ token: string }>>([string, optional(string)]),
  publish: call<(deskId: string, projection: LiveDeskProjection) => LiveDeskResult<{ revision: number }>>([string, any], { large: true }),
  uploadAsset: call<(deskId: string, assetId: string, mime: string, bytes: Uint8Array) => LiveDeskResult>([string, string, string, any], {
    large: true,
  }),
  /** Those of the ids named on a desk that are this person's alone, although others have the desk too. */
  keptOff: call<(deskId: string, ids: string[]) => string[]>([string, any]),
  setPaused: call<(deskId: string, paused: boolean) => LiveDeskResult>([string, boolean]),
  stop: call<(deskId: string) => LiveDeskResult>([string]),
  /** Why a look at the desk did not publish it; "*" for all desks. */
  note: call<(deskId: string, skip: string | null) => void>([string, nullable(string)]),
  onDesks: event<[desks: LiveDeskRecord[]]>('liveDesk:desks'),
}

declare module '../api.ts' {
  interface Api {
    readonly liveDesk: Page<typeof liveDesk>
  }
}
