// The choices of one desk in the dialog, and the visits to its websites that tell how each may show.
import { useCallback, useEffect, useRef, useState } from 'react'
import type { SiteListing, SitePreview } from '../../../../bridge/families/sitePreview.ts'
import type { SiteChoice } from '../../../../shared/webAddress/siteShows.ts'
import { api } from '../../lib/api/index.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import {
  type PresentationChoices,
  presentationRequest,
  readSharePresentationChoices,
  type ShareView,
  saveSharePresentationChoices,
} from './choices.ts'

const CHECKS_AT_ONCE = 3

export interface SiteRow extends SiteListing {
  state: 'checking' | 'ready' | 'failed'
  result?: Extract<SitePreview, { ok: true }>
  error?: string
}
const originOf = (address: string) => URL.parse(address)?.origin ?? ''

async function checkSites(
  rows: readonly SiteListing[],
  { force, isOver, tell }: { force: boolean; isOver: () => boolean; tell: (row: SiteRow) => void },
) {
  const waiting = [...rows]
  const work = async () => {
    for (let next = waiting.shift(); next && !isOver(); next = waiting.shift()) {
      const row = next
      const answer = await api.sitePreview
        .prepare(row.widgetId, originOf(cloudEndpoints.cloudAppUrl || cloudEndpoints.httpUrl), force)
        .catch((error: unknown) => ({ ok: false as const, error: error instanceof Error ? error.message : String(error) }))
      tell(answer.ok ? { ...row, state: 'ready', result: answer } : { ...row, state: 'failed', error: answer.error })
    }
  }
  await Promise.all(Array.from({ length: CHECKS_AT_ONCE }, work))
}

export interface SharePresentationState {
  choices: PresentationChoices
  setView: (view: ShareView) => void
  setLockView: (lockView: boolean) => void
  setSite: (widgetId: string, choice: SiteChoice) => void
  sites: readonly SiteRow[]
  /** How many are still being visited. */
  checking: number
  retake: () => void
  request: () => ReturnType<typeof presentationRequest>
  /** Grows with every change of the choices. */
  revision: number
}

export function useSharePresentation(
  { kind, id, viewMode }: { kind: string; id: string; viewMode: string },
  checksEnabled: boolean,
): SharePresentationState {
  const [choices, setChoices] = useState(() => readSharePresentationChoices(id, viewMode))
  const [revision, setRevision] = useState(0)
  const [sites, setSites] = useState<readonly SiteRow[]>([])
  const [round, setRound] = useState(0)
  const force = useRef(false)

  const change = (part: Partial<PresentationChoices>) => {
    const next = { ...choices, ...part }
    setChoices(next)
    setRevision((count) => count + 1)
    saveSharePresentationChoices(id, next)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round visits every site again
  useEffect(() => {
    if (!checksEnabled) return
    let isOver = false
    const isForced = force.current
    force.current = false
    const run = async () => {
      const listed = await api.sitePreview.list(id).catch((error: unknown) => {
        console.error('[sharing] the websites of the desk could not be listed:', error)
        return []
      })
      if (isOver) return
      setSites(listed.map((row) => ({ ...row, state: 'checking' })))
      const tell = (row: SiteRow) => {
        if (!isOver) setSites((rows) => rows.map((one) => (one.widgetId === row.widgetId ? row : one)))
      }
      await checkSites(listed, { force: isForced, isOver: () => isOver, tell })
    }
    void run()
    return () => {
      isOver = true
    }
  }, [id, checksEnabled, round])

  const request = useCallback(
    () =>
      presentationRequest(kind, choices, {
        accountId: useAccountStore.getState().account?.id ?? null,
        embedderOrigin: originOf(cloudEndpoints.cloudAppUrl || cloudEndpoints.httpUrl),
      }),
    [kind, choices],
  )
  return {
    choices,
    setView: (view) => change({ view }),
    setLockView: (lockView) => change({ lockView }),
    setSite(widgetId, choice) {
      const { [widgetId]: _before, ...others } = choices.sites
      change({ sites: choice === 'auto' ? others : { ...others, [widgetId]: choice } })
    },
    sites,
    checking: sites.filter(({ state }) => state === 'checking').length,
    retake() {
      force.current = true
      setRound((count) => count + 1)
    },
    request,
    revision,
  }
}
