// Everything that is shared live with the signed-in person.
import { useCallback, useEffect, useState } from 'react'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { ConfirmAddress } from '../../account/index.ts'
import { documentOfLive } from '../../lib/documents/liveTwins.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import type { Tone } from '../../lib/kit/tones.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { ownerOfDesk, useDeskOwnerStore } from '../../lib/stores/deskOwners.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { listLiveDocuments } from '../../liveDocuments/index.ts'
import styles from './CollaborationsView.module.css'
import { collaborationKind, sharedAge, untitled } from './kinds.ts'
import { desksOfCanvases, openSharedLiveDesk } from './openSharedDesk.ts'

/**
 * Brings two sources into one list: shared desks that are already among the nodes here, and the
 * live documents that the service lists for this account. Both become rows of the same shape, each
 * with its own way to open.
 */
export default function CollaborationsView() {
  const token = useAccountStore((state) => state.sessionToken)
  const myId = useAccountStore((state) => state.account?.id)
  const ownerNames = useDeskOwnerStore((state) => state.names)
  // A node counts when it is the root of its own sharing. One that carries another node's id as
  // its shared root gets no row of its own.
  const desks = useNodeStore((state) => state.nodes).filter(({ id, sharedRootId }) => sharedRootId === id)
  // Null means that no list has arrived yet. The empty page waits for an array, so “Nothing shared
  // live yet” never stands in for a first load that is still running or has failed.
  const [items, setItems] = useState<readonly LiveDocMeta[] | null>(null)
  const [isLoading, setLoading] = useState(false)
  const [error, setError] = useState('')

  const load = useCallback(async () => {
    // Without a session there is nothing to ask for, and the items of the person who signed out
    // must not stay.
    if (!token) return setItems([])
    setLoading(true)
    setError('')
    // A failure shows as a missing list and not as a rejection. That is why the result is tested
    // below and an empty array still counts as an answer.
    const list = await listLiveDocuments(token)
    setLoading(false)
    // What is listed already stays: failed is not empty.
    if (list) setItems(list.toSorted((a, b) => b.updatedAt - a.updatedAt))
    else setError('The list could not be loaded. Check your connection and try again.')
  }, [token])
  useEffect(() => {
    // load changes with the token. The effect then drops the old handlers, loads again and
    // registers new ones, so an event does not fetch with the former session.
    void load()
    // Something was shared just now, or taken back.
    const ends = [onRealtime('sharedWorkspace', () => void load()), onRealtime('reconnect', () => void load())]
    // Both handlers have to end here, or each change of the token would leave a further pair
    // behind.
    return () => {
      for (const end of ends) end()
    }
  }, [load])

  if (!token)
    return (
      <EmptyState
        icon="groups"
        title="Collaborations"
        className={styles.out}
        action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
      >
        Sign in to see the desks, folders and documents shared live with you, and to collaborate on them in real time.
      </EmptyState>
    )

  // Chooses the way by type. Folders and documents open at once; a canvas first needs a desk here,
  // which takes a request and can fail.
  const open = async ({ id, docType }: LiveDocMeta) => {
    setError('')
    const { goDocument, goLiveDoc, goLiveFolder, goTask } = useViewStore.getState()
    if (docType === 'folder') return goLiveFolder(id)
    // One's own has one place, wherever it is opened.
    const own = documentOfLive(id)
    // For a text, table or drawing the person's own document comes first and the shared page
    // second. A canvas goes on below.
    if (docType !== 'canvas') return own ? goDocument(own) : goLiveDoc(id)
    // Called before the wait begins. The function it gives back receives the way to the desk only
    // once the desk's id is known.
    const ready = openWhenReady()
    // A rejection is logged and turned into null, so a thrown error and a missing id end in the
    // same message.
    const deskId = await openSharedLiveDesk(id, token, myId ?? '').catch((reason: unknown) => {
      console.error('[sharing] a shared desk could not be opened:', reason)
      return null
    })
    if (deskId) ready('The shared desk is there.', () => goTask(deskId))
    else setError('Could not open this shared desk. Check your connection and try again.')
  }
  // A canvas that was opened here can appear twice, as a desk and in the list of the service. If
  // d1 is among these desk ids, the row of desk d1 is left out and the item from the list stands
  // for it.
  const openedCanvases = new Set(Object.values(desksOfCanvases()))
  // Sorted once more after joining: either source alone may be in order, but the newest of both
  // has to come first. The array is new, so sorting it in place touches no store.
  const rows = [
    ...desks
      .filter(({ id }) => !openedCanvases.has(id))
      .map((node) => ({
        id: node.id,
        docType: node.kind === 'folder' ? 'room' : 'canvas',
        title: node.title,
        updatedAt: node.updatedAt,
        from: node.sharedFromHandle && ownerOfDesk(node, ownerNames),
        onClick: () => (node.kind === 'folder' ? useViewStore.getState().goRoom(node.id) : useViewStore.getState().goTask(node.id)),
      })),
    ...(items ?? []).map((item) => {
      const { id, docType, title, updatedAt, members, ownerAccountId } = item
      // What the person owns shows no name at the end of its row. For the rest the name comes
      // first, then the handle, and nothing if the owner is not among the members.
      const owner = ownerAccountId === myId ? null : members.find(({ accountId }) => accountId === ownerAccountId)
      return { id, docType, title, updatedAt, from: owner?.name || owner?.handle, onClick: () => void open(item) }
    }),
  ].sort((a, b) => b.updatedAt - a.updatedAt)
  return (
    <div className={styles.view} data-testid="collaborations">
      <PageHeader
        title="Collaborations"
        subtitle="Desks, folders and documents shared live with you. Open one to work on it together."
        actions={
          <Button icon="refresh" disabled={isLoading} onClick={() => void load()}>
            Refresh
          </Button>
        }
      />
      {error && (
        <p role="alert" className={styles.bad}>
          {error}
        </p>
      )}
      <ConfirmAddress />
      {isLoading && !rows.length && <p className={styles.quiet}>Loading…</p>}
      {items !== null && !rows.length && !isLoading && !error && (
        <EmptyState icon="groups" title="Nothing shared live yet.">
          Right-click a desk under <b>Desks</b> and choose <b>Share…</b>, or a folder in Files and choose <b>Collaborate live</b>. Anything
          shared with you shows up here.
        </EmptyState>
      )}
      <div className={styles.list}>
        {rows.map(({ id, docType, title, updatedAt, from, onClick }) => {
          // Desks from this computer arrive here as “room” or “canvas”, so the same lookup serves
          // both sources. It also names a row that has no title.
          const { label, icon, tone } = collaborationKind(docType)
          return (
            <Row
              key={id}
              icon={icon}
              tone={tone as Tone}
              label={title || untitled(docType)}
              detail={`${label} · ${sharedAge(updatedAt)}`}
              end={from}
              data-testid="collaboration"
              onClick={onClick}
            />
          )
        })}
      </div>
    </div>
  )
}
