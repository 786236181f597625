// A desk packed for strangers, as both kinds of links send it.
import type { BuiltBundle, SiteOmission } from '../../bridge/families/shares.ts'
import { OMITTED_FOR_SIZE } from '../../shared/sharing/bundle.ts'
import type { PrivateKeptWidget } from '../../shared/sharing/privateKinds.ts'
import { resolvePresentation } from '../web/sitePreview/presentation.ts'
import { buildDeskBundle } from './buildBundle.ts'

const PICTURE_OMITTED_FOR_SIZE = `the link had no room left for it (${OMITTED_FOR_SIZE})`
const hostOf = (url: string) => URL.parse(url)?.hostname.replace(/^www\./, '') || url

export async function buildSendableBundle(deskId: string, request?: unknown): Promise<BuiltBundle> {
  try {
    const resolved = request ? await resolvePresentation(deskId, request) : null
    const privateKept: PrivateKeptWidget[] = []
    const bundle = await buildDeskBundle(deskId, { audience: 'public', privateKept, ...(resolved && { presentation: resolved.input }) })
    const left: SiteOmission[] = Object.entries(resolved?.input.sites ?? {})
      .filter(([id, site]) => site.picture && bundle.presentation?.sites?.[id]?.show !== 'picture')
      .map(([widgetId, { url }]) => ({ widgetId, host: hostOf(url), why: PICTURE_OMITTED_FOR_SIZE }))
    return {
      ok: true,
      json: JSON.stringify(bundle),
      title: bundle.desk.title,
      counts: bundle.counts,
      filesOmitted: bundle.filesOmitted,
      sitesOmitted: [...(resolved?.notes ?? []), ...left],
      privateKept,
    }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
