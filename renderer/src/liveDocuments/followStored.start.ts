// Shared documents that are written in outside their live editor, such as on a desk, by the assistant or without a connection, stay
// the same as what the others see.
import { PERSONAL_ORG_ID } from '../../../shared/records/common.ts'
import { api } from '../lib/api/index.ts'
import { liveTwinOf, liveTwins, onLiveTwins } from '../lib/documents/liveTwins.ts'
import { onRealtime } from '../lib/realtime/handlers.ts'
import { useRealtimeStore } from '../lib/realtime/socket.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { isDocumentOpen } from './openDocuments.ts'
import type { Ancestor } from './rowOfDocument.ts'
import type { StoredTwin } from './storedTwin.ts'

const LOOK_AFTER_MS = 400
/** How long a document is followed after a change that no screen shows. */
const FOLLOW_MS = 10_000

const isOnline = (): boolean => useAccountStore.getState().sessionToken !== null && useRealtimeStore.getState().state === 'open'

class StoredFollower {
  readonly #twins = new Map<string, StoredTwin>()
  /**
   * Documents of organisations that are open here as they are stored, or were until a moment ago. All others are left to whoever writes
   * in them: everybody gets their rows, and the same words brought by two people would stand there twice. With what was stored when they
   * were opened; null: there is no live one.
   */
  readonly #ofTeams = new Map<string, Ancestor | null>()
  readonly #starting = new Set<string>()
  readonly #changed = new Map<string, number>()
  #timer: ReturnType<typeof setTimeout> | undefined
  #again: ReturnType<typeof setTimeout> | undefined

  readonly look = (): void => {
    const { active } = useDocumentsStore.getState()
    const isOfTeam = active !== null && (active.orgId ?? PERSONAL_ORG_ID) !== PERSONAL_ORG_ID
    if (isOfTeam && !this.#ofTeams.has(active.id))
      this.#ofTeams.set(active.id, { body: active.body as Ancestor['body'], title: active.title, rev: active.bodyRev })
    if (!this.#twins.size && !this.#ofTeams.size && !Object.keys(liveTwins()).length) return
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      this.#settle()
    }, LOOK_AFTER_MS)
  }
  readonly noteChange = (documentId: string): void => {
    const liveId = this.#liveIdOf(documentId)
    if (!liveId) return
    const twin = this.#twins.get(documentId)
    if (twin) twin.read()
    else if (isDocumentOpen(liveId)) return
    this.#changed.set(documentId, Date.now())
    this.look()
  }

  /** An organisation's document and its live one have the same id. */
  readonly #liveIdOf = (documentId: string): string | null => liveTwinOf(documentId) ?? (this.#ofTeams.get(documentId) ? documentId : null)

  #wanted(): Set<string> {
    const { view } = useViewStore.getState()
    const onDesk = view.kind === 'task' ? useWidgetStore.getState().widgets.map(({ content }) => content) : []
    const { active } = useDocumentsStore.getState()
    // What was written without a line waits until there is one.
    for (const [id, at] of this.#changed)
      if (!this.#liveIdOf(id) || (Date.now() - at > FOLLOW_MS && this.#twins.get(id)?.isAtRest)) this.#changed.delete(id)
    const wanted = new Set([...onDesk, ...this.#changed.keys(), ...(active ? [active.id] : [])].filter(this.#liveIdOf))
    for (const id of this.#ofTeams.keys()) if (id !== active?.id && !this.#changed.has(id)) this.#ofTeams.delete(id)
    return wanted
  }
  #settle(): void {
    const wanted = this.#wanted()
    for (const [id, twin] of this.#twins) if (!wanted.has(id)) twin.end()
    if (isOnline()) for (const id of wanted) if (!this.#twins.has(id)) void this.#begin(id)
    if (!this.#changed.size) return
    this.#again ??= setTimeout(() => {
      this.#again = undefined
      this.look()
    }, FOLLOW_MS)
  }
  /** It is the live one's own matter, or there is none. */
  #leave(documentId: string): void {
    this.#changed.delete(documentId)
    if (this.#ofTeams.has(documentId)) this.#ofTeams.set(documentId, null)
  }
  async #begin(documentId: string): Promise<void> {
    const liveId = this.#liveIdOf(documentId)
    const { sessionToken } = useAccountStore.getState()
    if (!liveId || !sessionToken || this.#starting.has(documentId)) return
    if (isDocumentOpen(liveId)) return this.#leave(documentId)
    this.#starting.add(documentId)
    try {
      const [{ readLiveDocument }, { StoredTwin: Twin }] = await Promise.all([import('./service.ts'), import('./storedTwin.ts')])
      const answer = await readLiveDocument(sessionToken, liveId)
      if (answer.status === 'gone' || isDocumentOpen(liveId)) return this.#leave(documentId)
      if (answer.status !== 'ok') return
      const opened = this.#ofTeams.get(documentId) ?? null
      this.#twins.set(documentId, new Twin(answer.doc, () => void this.#twins.delete(documentId), opened))
      // It may have waited for a line until now.
      if (this.#changed.has(documentId)) this.#changed.set(documentId, Date.now())
    } catch (error) {
      console.error('[live documents] a shared document could not be followed:', error)
    } finally {
      this.#starting.delete(documentId)
    }
  }
}

export function followStoredDocuments(): void {
  const follower = new StoredFollower()
  let token: string | null = null
  let known = useDocumentsStore.getState().list
  // Again when documents came from another computer, which may have shared them too.
  const find = async () => {
    const { sessionToken } = useAccountStore.getState()
    const { list } = useDocumentsStore.getState()
    if (sessionToken === token && list === known) return
    token = sessionToken
    known = list
    if (token) await (await import('./shareDocument.ts')).findSharedDocuments(token)
  }
  const attempt = () => void find().catch((error) => console.error('[live documents] what is shared could not be read:', error))
  attempt()
  useAccountStore.subscribe(attempt)
  useDocumentsStore.subscribe(attempt)
  api.documents.onChanged(follower.noteChange)
  onRealtime('reconnect', follower.look)
  onLiveTwins(follower.look)
  useViewStore.subscribe(follower.look)
  useWidgetStore.subscribe(follower.look)
  useDocumentsStore.subscribe(follower.look)
  follower.look()
}
