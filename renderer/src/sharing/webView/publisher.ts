// Publishes one desk and follows it: what changes is sent after a moment of quiet, and a look every 15 seconds catches the rest.
import { useEffect, useSyncExternalStore } from 'react'
import type { LiveDeskRecord } from '../../../../bridge/families/liveDesk.ts'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import type { LiveDeskProjection } from '../../../../shared/sharing/projection.ts'
import { api } from '../../lib/api/index.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { onNodeChange } from '../../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { onWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { senderHandle } from '../dialog/subject.ts'
import { presentationRequest, readSharePresentationChoices } from '../presentation/choices.ts'
import { buildLiveDeskProjection } from './projection.ts'
import { captureChanged, type LiveDeskCache, noteDataChange, resolveLiveDeskResources, resolversOf } from './resources.ts'

const DEBOUNCE_MS = 1500
const PASS_MS = 15_000
const BUNDLE_MS = 60_000
const MOST_REASON = 80

export interface PublisherStatus extends Pick<LiveDeskRecord, 'revision' | 'lastPublishedAt' | 'lastError' | 'paused'> {
  token: string | null
  busy: boolean
}
const OFF: PublisherStatus = { token: null, revision: 0, lastPublishedAt: null, lastError: null, paused: false, busy: false }
const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error)).slice(0, MOST_REASON)
/** Two builds of the same desk differ in their time alone. */
const comparable = (projection: LiveDeskProjection) => JSON.stringify({ ...projection, publishedAt: 0 })

interface Contents {
  widgets: Widget[]
  wires: WidgetLink[]
}

class LiveDeskPublisher {
  status = OFF
  private readonly listeners = new Set<() => void>()
  private readonly cache: LiveDeskCache = new Map()
  private published = ''
  private bundled = ''
  private bundledAt = 0
  private keepsBundles = true
  private isCapturing = false
  private isSendingBundle = false
  private runs = 0
  private stopFollowing: (() => void) | undefined
  private debounce: ReturnType<typeof setTimeout> | undefined
  /** One pass after the other: two would send the same revision, and one of them would be refused. */
  private turn: Promise<unknown> = Promise.resolve()

  readonly deskId: string

  constructor(deskId: string) {
    this.deskId = deskId
  }

  readonly subscribe = (run: () => void) => {
    this.listeners.add(run)
    return () => void this.listeners.delete(run)
  }
  readonly read = () => this.status

  private set(part: Partial<PublisherStatus>) {
    this.status = { ...this.status, ...part }
    for (const run of this.listeners) run()
  }
  async refresh(): Promise<void> {
    const record = await api.liveDesk.get(this.deskId)
    if (!record) return this.set({ ...OFF })
    const { token, revision, lastPublishedAt, lastError, paused } = record
    this.set({ token, revision, lastPublishedAt, lastError, paused, busy: false })
  }
  private readonly note = (text: string | null) => void api.liveDesk.note(this.deskId, text).catch(() => {})
  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const next = this.turn.then(work, work)
    this.turn = next.catch(() => {})
    return next
  }

  // ── following the desk ─────────────────────────────────────────────────────
  /** Until the answer is called. */
  readonly run = (): (() => void) => {
    if (this.runs++ === 0) this.follow()
    return () => {
      if (--this.runs > 0) return
      this.stopFollowing?.()
      clearTimeout(this.debounce)
    }
  }
  private follow() {
    const soon = () => {
      clearTimeout(this.debounce)
      this.debounce = setTimeout(() => void this.inTurn(() => this.pass()), DEBOUNCE_MS)
    }
    const later = () => {
      noteDataChange()
      soon()
    }
    const stops = [
      onWidgetChange(({ taskId }, { type }) => taskId === this.deskId && type !== 'loaded' && soon()),
      onNodeChange(({ type }) => type !== 'opened' && later()),
      api.documents.onChanged(soon),
      api.tables.onChanged(later),
      api.tables.onRowsChanged(later),
    ]
    const timer = setInterval(() => void this.inTurn(() => this.pass()), PASS_MS)
    this.stopFollowing = () => {
      for (const stop of stops) stop()
      clearInterval(timer)
    }
    void this.inTurn(() => this.pass())
  }

  private async contents(): Promise<Contents | null> {
    try {
      const [widgets, wires] = await Promise.all([api.widgets.listByTask(this.deskId), api.widgetLinks.listByTask(this.deskId)])
      return { widgets, wires }
    } catch {
      return null
    }
  }
  private project({ widgets, wires }: Contents): LiveDeskProjection | null {
    const title = useNodeStore.getState().nodes.find(({ id }) => id === this.deskId)?.title
    if (title === undefined) return null
    const links = wires.map(({ id, sourceWidgetId, targetWidgetId }) => ({
      id,
      fromWidgetId: sourceWidgetId,
      toWidgetId: targetWidgetId,
      label: null,
    }))
    return buildLiveDeskProjection({ deskId: this.deskId, title, widgets, links, resolvers: resolversOf(this.cache) })
  }

  /** What is read quickly goes out at once; pictures of widgets take over a second each and follow. */
  private async pass(): Promise<void> {
    await this.refresh()
    const { token, paused } = this.status
    if (!token || paused) return this.note(paused ? 'paused' : 'no share token loaded')
    const contents = await this.contents()
    if (!contents) return this.note('desk contents unknown')
    await resolveLiveDeskResources(this.deskId, contents.widgets, this.cache)
    const first = this.project(contents)
    if (!first) return this.note('desk not loaded yet')
    await this.send(first)
    void this.sendCaptures(contents)
    void this.sendBundle()
  }

  /** Beside the turns: what is typed meanwhile must not wait for them. */
  private async sendCaptures({ widgets }: Contents): Promise<void> {
    if (this.isCapturing) return
    this.isCapturing = true
    const isNew = await captureChanged(this.deskId, widgets, this.cache)
    this.isCapturing = false
    if (!isNew) return
    await this.inTurn(async () => {
      const contents = await this.contents()
      const projection = contents && this.status.token && !this.status.paused ? this.project(contents) : null
      if (projection) await this.send(projection)
    })
  }

  private async send(projection: LiveDeskProjection): Promise<void> {
    const text = comparable(projection)
    if (text === this.published) return this.note(null)
    try {
      let sent = await api.liveDesk.publish(this.deskId, projection)
      // Another device was first. The core knows its revision now, and this desk is the newer one.
      if (!sent.ok && /newer version/i.test(sent.error)) sent = await api.liveDesk.publish(this.deskId, projection)
      if (sent.ok) this.published = text
      this.note(sent.ok ? null : sent.error.slice(0, MOST_REASON))
    } catch (error) {
      this.note(`publish threw: ${reasonOf(error)}`)
    }
    await this.refresh()
  }

  /** The whole desk, for visitors who want to take it along. */
  private async sendBundle(): Promise<void> {
    const isSoon = Date.now() - this.bundledAt < BUNDLE_MS
    if (!this.keepsBundles || this.isSendingBundle || this.bundled === this.published || isSoon) return
    this.isSendingBundle = true
    const text = this.published
    this.bundledAt = Date.now()
    const { useDeskViewModeStore } = await import('../../desk/index.ts')
    const choices = readSharePresentationChoices(this.deskId, useDeskViewModeStore.getState().get(this.deskId))
    const accountId = useAccountStore.getState().account?.id ?? null
    const sent = await api.liveDesk
      .publishBundle(this.deskId, presentationRequest('task', choices, { accountId, embedderOrigin: '' }))
      .catch((error: unknown) => ({ ok: false as const, error: reasonOf(error) }))
    this.isSendingBundle = false
    if (sent.ok) this.bundled = text
    else {
      if ('unsupported' in sent && sent.unsupported) this.keepsBundles = false
      this.note(`desk not sent: ${sent.error.slice(0, MOST_REASON)}`)
    }
  }

  // ── what the panel does ────────────────────────────────────────────────────
  readonly start = async (): Promise<void> => {
    this.set({ busy: true, lastError: null })
    const started = await api.liveDesk.start(this.deskId, senderHandle())
    if (!started.ok) return this.set({ busy: false, lastError: started.error || 'Could not publish.' })
    await this.inTurn(() => this.pass())
  }
  readonly stop = async (): Promise<void> => {
    this.set({ busy: true })
    const stopped = await this.inTurn(() => api.liveDesk.stop(this.deskId))
    await this.refresh()
    if (stopped.ok) {
      this.cache.clear()
      this.published = ''
      this.bundled = ''
      this.bundledAt = 0
    } else this.set({ lastError: stopped.error })
  }
  readonly setPaused = async (paused: boolean): Promise<void> => {
    const answer = await api.liveDesk.setPaused(this.deskId, paused)
    await this.refresh()
    if (!answer.ok) this.set({ lastError: answer.error })
    else if (!paused) void this.inTurn(() => this.pass())
  }
  readonly publishNow = async (): Promise<void> => {
    this.set({ busy: true })
    this.published = ''
    await this.inTurn(() => this.pass())
    this.set({ busy: false })
  }
}

const publishers = new Map<string, LiveDeskPublisher>()
export function publisherOf(deskId: string): LiveDeskPublisher {
  const known = publishers.get(deskId) ?? new LiveDeskPublisher(deskId)
  publishers.set(deskId, known)
  return known
}

export function useLiveDeskPublisher(deskId: string) {
  const publisher = publisherOf(deskId)
  const status = useSyncExternalStore(publisher.subscribe, publisher.read)
  useEffect(() => {
    publisher.refresh().catch((error: unknown) => console.error('[live desks] the state could not be read:', error))
  }, [publisher])
  const { start, stop, setPaused, publishNow } = publisher
  return { status, start, stop, setPaused, publishNow }
}
