// One live site and what its controls need to know of it.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { type GuestPane, guestPanes } from '../../lib/guests/panes.ts'
import { claimWebLayerPage, type LayerPage, releaseWebLayerPage } from '../layer/webLayer.ts'
import { historyAdmission } from './admission.ts'
import { answerSiteKey } from './siteKeys.ts'

export interface Navigation {
  url: string
  title: string
  /** Counts as a visit of its own. */
  admitted: boolean
  /** It is only sent on from there, and may never be shown. */
  isPassing?: boolean
}
export interface BrowserOptions {
  /** Known over closing and opening again: the same site is taken over. */
  surfaceId: string
  src: string
  partition: string
  taskId?: string | null
  onNav?(navigation: Navigation): void
  /** Others can change the address that it was given. */
  staysOutside?: boolean
  /** The guest, or null when it goes. */
  onPane?(pane: GuestPane | null): void
  /** "navigate": links that want a new window open in this one. */
  linkClicks?: 'ignore' | 'navigate'
}
export interface Browser {
  slot: RefObject<HTMLDivElement | null>
  /** Where its address stands, if it is shown. */
  field: RefObject<HTMLInputElement | null>
  /** How often somebody has asked to find words in it; 0 once they are done. */
  finding: number
  endFinding(): void
  /** The page itself, once it is there. */
  page: GuestPane | null
  address: string
  title: string
  loading: boolean
  can: { back: boolean; forward: boolean }
  state: 'opening' | 'open' | 'refused' | 'failed' | 'closed'
  go(step: 'back' | 'forward' | 'reload' | 'stop'): void
  load(address: string): void
}
const isWeb = (address: string) => /^https?:/i.test(address)

/** Brochures and pictures have no title. */
function nameOf(address: string): string {
  const url = URL.parse(address)
  const file = url?.pathname.split('/').findLast(Boolean) ?? ''
  try {
    return decodeURIComponent(file) || (url?.host ?? '')
  } catch {
    return file
  }
}

export function useBrowser(options: BrowserOptions): Browser {
  const { surfaceId, partition } = options
  /** The first address that was typed where none was given. */
  const [begun, setBegun] = useState('')
  const src = options.src || begun
  const slot = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const [finding, setFinding] = useState(0)
  const pane = useRef<GuestPane | null>(null)
  const layerPage = useRef<LayerPage | null>(null)
  const latest = useRef(options)
  latest.current = options
  const [address, setAddress] = useState(src)
  const [title, setTitle] = useState('')
  const [loading, setLoading] = useState(false)
  const [can, setCan] = useState({ back: false, forward: false })
  const [state, setState] = useState<Browser['state']>('opening')
  const [page, setPage] = useState<GuestPane | null>(null)
  const hasAddress = isWeb(src)
  /** Rises when a site that has closed itself is opened again, and where. */
  const [turn, setTurn] = useState(0)
  const again = useRef<string | null>(null)
  /** Where its user has sent it, until that has come to something. One that never lets go is ended, and another goes there. */
  const sentTo = useRef<string | null>(null)
  /** Typed before the page could go there. */
  const wanted = useRef<string | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each turn is a page of its own
  useEffect(() => {
    const place = slot.current
    if (!place || !hasAddress) return
    const first = again.current ?? src
    again.current = null
    const removals: (() => void)[] = []
    let isHere = true
    const claimed = claimWebLayerPage(surfaceId, place, first, partition, { staysOutside: latest.current.staysOutside === true })
    layerPage.current = claimed
    const opening = claimed?.pane ?? openInPlace(place, first, partition)

    void opening.then((opened) => {
      if (!isHere) return
      if (!opened) return setState('refused')
      pane.current = opened
      if (wanted.current) opened.load(wanted.current)
      wanted.current = null
      setPage(opened)
      // One that is taken over may have failed while nobody listened.
      setState(opened.hasFailed() ? 'failed' : 'open')
      latest.current.onPane?.(opened)
      const known = { url: opened.address() || first, title: '' }
      const tell = (isPassing: boolean) => {
        if (!isWeb(known.url)) return
        const { taskId = null, onNav } = latest.current
        const admitted = historyAdmission.admit({ widgetId: surfaceId, url: known.url }, Date.now())
        api.history.record(known.url, known.title, taskId, admitted).catch(() => {})
        onNav?.({ ...known, admitted, isPassing })
      }
      const named = (name: string) => {
        const isFirst = !known.title
        known.title = name
        setTitle(name)
        // The browser's own excuse for a page that did not come is called by its host.
        if (!name || !isWeb(known.url) || opened.hasFailed()) return
        const { taskId = null, onNav } = latest.current
        // Some sites blink with theirs.
        if (isFirst) api.history.record(known.url, name, taskId, false).catch(() => {})
        onNav?.({ ...known, admitted: false })
      }
      const readTitle = () => {
        const { url } = known
        void opened.run<string>('document.title').then((given) => {
          const name = given || nameOf(url)
          if (isHere && known.url === url && name !== known.title) named(name)
        })
      }
      const look = () => {
        if (!isHere) return
        setAddress(known.url)
        setCan(opened.canGo())
      }
      removals.push(
        opened.onMove((to, kind) => {
          sentTo.current = null
          if (!isWeb(to)) return
          if (!opened.hasFailed()) setState('open')
          // Until the new page has told its own, it has none.
          if (kind !== 'in-page' && to !== known.url) {
            known.title = ''
            setTitle('')
          }
          known.url = to
          look()
          tell(kind === 'redirect')
        }),
        opened.onTitle(named),
        opened.onKey((key) =>
          answerSiteKey(opened, key, {
            goToAddress() {
              field.current?.focus()
              return field.current !== null
            },
            find: () => setFinding((times) => times + 1),
          }),
        ),
        opened.on('loading', () => setLoading(true)),
        opened.on('stopped', () => {
          sentTo.current = null
          setLoading(false)
        }),
        opened.on('loaded', () => {
          look()
          readTitle()
        }),
        opened.on('failed', () => {
          setLoading(false)
          setState('failed')
        }),
        opened.on('closed', () => {
          latest.current.onPane?.(null)
          pane.current = null
          again.current = known.url
          setPage(null)
          setLoading(false)
          setState('closed')
          if (sentTo.current) reopen(sentTo.current)
          sentTo.current = null
        }),
      )
      look()
      // One that is taken over has told its title long ago.
      if (opened.address()) readTitle()
    })
    return () => {
      isHere = false
      for (const remove of removals) remove()
      if (pane.current) latest.current.onPane?.(null)
      pane.current = null
      setPage(null)
      layerPage.current = null
      if (claimed) releaseWebLayerPage(surfaceId, place)
      else place.replaceChildren()
    }
  }, [surfaceId, partition, hasAddress, turn])

  useEffect(() => {
    // Often only an echo: what the site showed by itself, saved and handed back late, would send it back there.
    if (!isWeb(src) || !pane.current || pane.current.address() === src || layerPage.current?.visited.has(src)) return
    // On a shared desk somebody else may have put it there.
    pane.current.load(src, false)
  }, [src])

  useEffect(
    () =>
      api.webview.onLinkClicked(async ({ sourceWebContentsId, url }) => {
        const own = pane.current
        if (latest.current.linkClicks === 'navigate' && own && isWeb(url) && (await own.id) === sourceWebContentsId) own.load(url)
      }),
    [],
  )
  const reopen = (to: string | null) => {
    again.current = to
    setTurn((before) => before + 1)
  }
  return {
    slot,
    field,
    finding,
    endFinding: () => setFinding(0),
    page,
    address: address || src,
    title,
    loading,
    can,
    state: hasAddress ? state : 'open',
    go: (step) => (state === 'closed' ? step === 'reload' && reopen(again.current) : pane.current?.go(step)),
    load(to) {
      if (pane.current) {
        sentTo.current = to
        pane.current.load(to)
      } else if (!hasAddress) setBegun(to)
      else if (state === 'opening') wanted.current = to
      else reopen(to)
    },
  }
}

/** Outside a desk nothing moves the place, so the site can stand in it. */
async function openInPlace(place: HTMLElement, src: string, partition: string): Promise<GuestPane | null> {
  const opened = await guestPanes.open(src, partition)
  if (!opened || !place.isConnected) return null
  opened.element.style.cssText = 'display: block; width: 100%; height: 100%'
  place.append(opened.element)
  return opened
}
