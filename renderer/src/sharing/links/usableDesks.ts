// Links that open a whole desk in a browser, and hand it to the application of whoever wants to keep it.
import type { SiteOmission } from '../../../../bridge/families/shares.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { UsableDesk } from '../../../../shared/service/sharing.ts'
import type { OmittedFile } from '../../../../shared/sharing/bundle.ts'
import { LINK_SHARE_LIMIT_WORDS } from '../../../../shared/sharing/linkSize.ts'
import type { PresentationRequest } from '../../../../shared/sharing/presentationRequest.ts'
import type { PrivateKeptWidget } from '../../../../shared/sharing/privateKinds.ts'
import { api } from '../../lib/api/index.ts'
import { type CloudAnswer, cloudRequest } from '../../lib/cloud/accountService.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { type Expiry, endOf } from './expiry.ts'
import { publicAddress } from './shareServiceClient.ts'

/** One as the service reports it. */
export type EphemeralShare = UsableDesk
interface Sent {
  ok: true
  share: EphemeralShare
  url: string
  filesOmitted: OmittedFile[]
  sitesOmitted: SiteOmission[]
  privateKept: PrivateKeptWidget[]
}
export type DeskLinkResult = Sent | { ok: false; error: string }

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

export function readEphemeralShare(value: unknown): EphemeralShare | null {
  if (!isObject(value)) return null
  const createdAt = number(value.createdAt)
  return {
    token: text(value.token),
    rootId: text(value.rootId),
    title: text(value.title),
    sizeBytes: number(value.sizeBytes),
    createdAt,
    expiresAt: number(value.expiresAt) || null,
    updatedAt: number(value.updatedAt) > 0 ? number(value.updatedAt) : createdAt,
    opens: number(value.opens),
    lastOpenedAt: number(value.lastOpenedAt) || null,
  }
}

type Mode = 'share' | 'update'
const SIGN_IN = { share: 'Sign in to share a desk.', update: 'Sign in to update a link.' }
function errorOf({ status, json, reason }: CloudAnswer, mode: Mode): string {
  if (!status) return `The share server could not be reached: ${reason ?? 'the connection failed'}.`
  if (json?.ok === false && text(json.error).trim()) return text(json.error).trim()
  if (status === 413)
    return `This desk is too large to send as a link: a link can carry at most ${LINK_SHARE_LIMIT_WORDS}. Move its largest files to another desk and try again.`
  if (status === 401) return `Sign in again to ${mode === 'share' ? 'share this desk' : 'update this link'}.`
  if (status === 429) return 'Too many requests just now. Wait a minute and try again.'
  if (status >= 500) return 'The share server could not take this just now. Try again in a moment.'
  if (mode === 'update' && (status === 404 || status === 410)) return 'This link has ended. Make a new one.'
  return `The server refused the ${mode} (${status}).`
}

async function send(mode: Mode, rootId: string, presentation: PresentationRequest, target: { method: string; path: string; more: object }) {
  const session = useAccountStore.getState().sessionToken
  if (!session) return { ok: false as const, error: SIGN_IN[mode] }
  try {
    const built = await api.shares.buildDeskBundle(rootId, presentation)
    if (!built.ok) return built
    const { json: bundle, title, filesOmitted, sitesOmitted, privateKept } = built
    const answer = await cloudRequest(target.method, target.path, session, { ...target.more, title, bundle })
    const share = answer.ok && answer.json?.ok === true ? readEphemeralShare(answer.json.share) : null
    if (!share) return { ok: false as const, error: errorOf(answer, mode) }
    return { ok: true as const, share, url: publicAddress('use', share.token), filesOmitted, sitesOmitted, privateKept }
  } catch (error) {
    return { ok: false as const, error: error instanceof Error ? error.message : String(error) }
  }
}

/** Visits to websites take many seconds. They show as links at first, so that nobody waits for them. */
async function withoutVisits(rootId: string, presentation: PresentationRequest): Promise<PresentationRequest | null> {
  const sites = await api.sitePreview.list(rootId).catch(() => [])
  const waiting = sites.filter(({ widgetId }) => presentation.sites?.[widgetId] !== 'link')
  return waiting.length ? { ...presentation, sites: Object.fromEntries(sites.map(({ widgetId }) => [widgetId, 'link'])) } : null
}

/** `settled` hears when the websites show as they were meant to, or why they don't. */
export async function createDeskLinkShare(
  rootId: string,
  expiry: Expiry,
  presentation: PresentationRequest,
  settled: (result: DeskLinkResult) => void = () => {},
): Promise<DeskLinkResult> {
  const expiresAt = endOf(expiry)
  const quick = await withoutVisits(rootId, presentation)
  const sent = await send('share', rootId, quick ?? presentation, {
    method: 'POST',
    path: '/shares/ephemeral',
    more: { rootId, ...(expiresAt !== null && { expiresAt }) },
  })
  if (sent.ok && quick) void updateDeskLinkShare(sent.share.token, rootId, presentation).then(settled)
  return sent
}
export const updateDeskLinkShare = (token: string, rootId: string, presentation: PresentationRequest): Promise<DeskLinkResult> =>
  send('update', rootId, presentation, { method: 'PUT', path: `/shares/ephemeral/${encodeURIComponent(token)}`, more: {} })

/** Rejects when the service did not say. */
export async function listDeskLinkShares(rootId: string): Promise<EphemeralShare[]> {
  const session = useAccountStore.getState().sessionToken
  if (!session) return []
  const answer = await cloudRequest('GET', `/shares/ephemeral?rootId=${encodeURIComponent(rootId)}`, session)
  if (!answer.ok || !Array.isArray(answer.json?.shares)) throw new Error('Earlier links could not be read. Check your connection.')
  return answer.json.shares.map(readEphemeralShare).filter((share) => share !== null)
}

export async function stopDeskLinkShare(token: string): Promise<void> {
  const answer = await cloudRequest('DELETE', `/shares/ephemeral/${encodeURIComponent(token)}`, useAccountStore.getState().sessionToken)
  if (!answer.ok && answer.status !== 404) throw new Error('The link still works: the server could not be told to stop it. Try again.')
}
