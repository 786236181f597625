// The full page of a document that several people write in: its head with who is there, and the editor of its type.
import { lazy, Suspense, useCallback, useEffect, useMemo, useState } from 'react'
import type { DocType } from '../../../../shared/records/document.ts'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { createDocumentActions, type DocumentActions } from '../../lib/documents/actions.ts'
import { documentEditorOf } from '../../lib/documents/editors.tsx'
import { documentOfLive } from '../../lib/documents/liveTwins.ts'
import { ErrorBoundary } from '../../lib/error/ErrorBoundary.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { useRealtimeStore } from '../../lib/realtime/socket.ts'
import { useSavedText } from '../../lib/savedText.ts'
import { DocumentChatButton } from '../../lib/services/DocumentChatButton.tsx'
import { accountName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import {
  anchorHere,
  followRow,
  keepOpenAsOwn,
  LiveDocument,
  marksOf,
  nameOfPlace,
  placeOfAnchor,
  RowOfDocument,
  saveLiveBody,
  useDocCollabStore,
  useLiveComments,
} from '../../liveDocuments/index.ts'
import { loadCommentsPane, loadLiveWriting } from '../../writing/index.ts'
import { LiveMembersDialog } from '../people/LiveMembersDialog.tsx'
import { endSharing } from './endSharing.ts'
import { collaborationKind } from './kinds.ts'
import { LiveCollaboratorsStrip } from './LiveCollaboratorsStrip.tsx'
import styles from './LiveDocEditorView.module.css'
import { useSharedDrawing } from './useSharedDrawing.ts'
import { useTeamMembers } from './useTeamMembers.ts'

const LiveWriting = lazy(loadLiveWriting)
/**
 * lazy expects a module with a default export, so the named pane is wrapped into one.
 */
const CommentsPane = lazy(async () => ({ default: (await loadCommentsPane()).CommentsPane }))

/**
 * Decides which page stands for the document: a request to sign in, a fault, a loading line or the
 * editor. The order of the checks matters, because the store may still hold the state of another
 * document.
 */
export function LiveDocEditorView({ liveDocId }: { liveDocId: string }) {
  const token = useAccountStore((state) => state.sessionToken)
  const { meta, fault, openId } = useDocCollabStore()
  const isSignedIn = token !== null
  // A renewed session is no reason to take the editor away.
  useEffect(() => {
    // Opening and closing belong to one effect, so a change of the id closes the former document
    // before the next one opens. The store has room for one open document.
    const { openLive, closeLive, refresh } = useDocCollabStore.getState()
    if (isSignedIn) void openLive(liveDocId)
    // Whoever changes a person's rights closes their line, which comes back at once.
    const forget = onRealtime('reconnect', () => void refresh())
    return () => {
      forget()
      closeLive()
    }
  }, [liveDocId, isSignedIn])

  const leave = () => useViewStore.getState().goCollaborations()
  if (!isSignedIn)
    return (
      <EmptyState
        icon="group"
        title="This document is shared"
        action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
      >
        Sign in to open it together with the others.
      </EmptyState>
    )
  // A fault counts only if it belongs to this document. One left over from the document before
  // would otherwise flash up here.
  if (openId === liveDocId && fault)
    return (
      <EmptyState
        icon={fault === 'gone' ? 'group_off' : 'cloud_off'}
        title={fault === 'gone' ? 'This document is no longer shared with you' : 'The account service does not answer'}
        action={
          fault === 'gone' ? (
            <Button onClick={leave}>Go to Collaborations</Button>
          ) : (
            <Button onClick={() => void useDocCollabStore.getState().openLive(liveDocId)}>Try again</Button>
          )
        }
      >
        {fault === 'gone' ? 'It was deleted, or somebody took you off its list.' : 'Shared documents open once the connection is back.'}
      </EmptyState>
    )
  // The store's meta can lag behind the id, and the editor must not start with the wrong document.
  // The key below holds the id and whether the person is a viewer: going from editor to owner
  // keeps “d1 false” and the editor stays, while becoming a viewer gives “d1 true” and mounts a
  // new one.
  if (meta?.id !== liveDocId) return <p className={styles.loading}>Loading…</p>
  // Another right needs another editor: one that can be typed in, or one that cannot.
  return <OpenDocument key={`${liveDocId} ${meta.role === 'viewer'}`} meta={meta} />
}
export default LiveDocEditorView

/** It is no longer shared with this person, or only to be read. */
function isTaken({ id, role }: LiveDocMeta): boolean {
  // Compares the meta that was handed in, which is the earlier one, with what the store says now.
  // If the role was not viewer and the store now says viewer, the right to write has been taken.
  const { openId, fault, meta } = useDocCollabStore.getState()
  return openId === id && (fault === 'gone' || (role !== 'viewer' && meta?.role === 'viewer'))
}

/**
 * Ties a live document to the component: it is made when the id appears and ended when the id
 * changes or the component goes. live stays null until the document is ready, so no editor starts
 * on an unfilled body.
 */
function useLiveDocument(meta: LiveDocMeta) {
  const [open, setOpen] = useState<{ live: LiveDocument; isReady: boolean } | null>(null)
  const [isKept, setKept] = useState(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: newer people and times change nothing of what is open
  useEffect(() => {
    const { account } = useAccountStore.getState()
    const name = (account && accountName(account)) || account?.handle || 'Someone'
    // Exists before the live document because the callbacks below use it.
    const row = new RowOfDocument(meta)
    const live: LiveDocument = new LiveDocument(
      meta,
      { name, color: colourOfPerson(account?.handle ?? name) },
      {
        // The row takes in the live document before the editor may appear, and the editor appears
        // even if that fails. The comparison drops a late answer from a document that has since
        // been replaced. This must not be called from within the constructor, where live has no
        // value yet.
        onReady: () => void row.takeIn(live).finally(() => setOpen((now) => (now?.live === live ? { live, isReady: true } : now))),
        onKept: setKept,
        onCopy: (body, isOwn) => row.keep(live, body, isOwn),
      },
    )
    // Has to be set for onReady to find its own document here and mark it ready. The page shows
    // bones until then.
    setOpen({ live, isReady: false })
    const stop = followRow(row, live)
    // The order counts. The row stops following first, then a copy is begun if there is news, no
    // document of one's own and the right is gone, and only then does the document end. The meta
    // used here is the one the effect started with, so its role is the one from before the change.
    return () => {
      stop()
      if (live.connection.hasNews && !ownIdOf(meta) && isTaken(meta)) void keepOpenAsOwn(meta, live)
      live.end()
    }
  }, [meta.id])
  return { live: open?.isReady ? open.live : null, isKept }
}

/** The document here that it belongs to has all that any other one has. */
const ownIdOf = ({ id, orgId }: LiveDocMeta): string | null => documentOfLive(id) ?? (orgId && id)

/**
 * Gives the menu actions of the person's own document. Without such a document there is nothing to
 * act on, and the editors get undefined.
 */
function useOwnActions(meta: LiveDocMeta): DocumentActions | undefined {
  const { id, docType } = meta
  const own = ownIdOf(meta)
  return useMemo(() => {
    if (!own) return undefined
    const { goDocument, goDocuments } = useViewStore.getState()
    return createDocumentActions({
      id: own,
      docType: docType as DocType,
      // Read from the store at the moment it is needed. With the title itself in here, the actions
      // would have to be made anew at each renaming, or would show an old title.
      title: () => useDocCollabStore.getState().meta?.title ?? '',
      onOpen: goDocument,
      onTrashed: goDocuments,
      onRenamed: (title) => renameShared(id, title),
    })
  }, [own, id, docType])
}

/**
 * Resolves to whether the title was saved. Without a session nothing is sent and the answer is
 * false. The refresh runs in either case, so the page returns to the title that the service has.
 */
async function renameShared(id: string, title: string): Promise<boolean> {
  const { sessionToken } = useAccountStore.getState()
  const isKept = sessionToken !== null && (await saveLiveBody(sessionToken, id, { title }))
  await useDocCollabStore.getState().refresh()
  return isKept
}

/**
 * Lays out the head and picks the editor by type: “doc” and “draw” have their own, everything else
 * goes to OfficeEditor. The strip and the editors get the meta from useTeamMembers, while the
 * title, the state and the dialog get the plain one.
 */
function OpenDocument({ meta }: { meta: LiveDocMeta }) {
  const { live, isKept } = useLiveDocument(meta)
  const team = useTeamMembers(meta)
  const [showsPeople, setShowsPeople] = useState(false)
  const kind = collaborationKind(meta.docType)
  const documentOps = useOwnActions(meta)
  const isOwnDocument = ownIdOf(meta) !== null
  // Whoever has a document of their own behind this one goes back to Documents, the others to
  // Collaborations. The label of the button follows the same test.
  const back = () => {
    const { goDocuments, goCollaborations } = useViewStore.getState()
    if (isOwnDocument) goDocuments()
    else goCollaborations()
  }
  return (
    <div className={styles.view} data-testid="live-document">
      <header className={styles.head}>
        <IconButton icon="arrow_back" label={isOwnDocument ? 'Back to Documents' : 'Back to Collaborations'} onClick={back} />
        <SymbolIcon name={kind.icon} size={20} />
        <Title meta={meta} />
        <State meta={meta} isKept={isKept} />
        <span className={styles.grow} />
        <DocumentChatButton id={meta.id} title={meta.title} />
        <LiveCollaboratorsStrip meta={team} people={live?.people} />
        <Button icon="group_add" onClick={() => setShowsPeople(true)} data-testid="live-people">
          {meta.role === 'owner' ? 'Share' : 'People'}
        </Button>
      </header>
      <div className={styles.editor}>
        <ErrorBoundary scope="screen" resetKey={meta.id}>
          <Suspense fallback={<Skeleton className={styles.bones} lines={8} />}>
            {!live && <Skeleton className={styles.bones} lines={8} />}
            {live && meta.docType === 'doc' && <LiveWriting live={live} meta={team} documentOps={documentOps} />}
            {live && meta.docType === 'draw' && <Drawing live={live} meta={team} documentOps={documentOps} />}
            {live && meta.docType !== 'doc' && meta.docType !== 'draw' && (
              <OfficeEditor live={live} meta={team} documentOps={documentOps} />
            )}
          </Suspense>
        </ErrorBoundary>
      </div>
      {showsPeople && (
        <LiveMembersDialog
          meta={meta}
          onClose={() => setShowsPeople(false)}
          onEnd={live && !meta.orgId ? () => void endSharing(meta, live) : undefined}
        />
      )}
    </div>
  )
}

/**
 * The first case that fits wins. A viewer has nothing to save, so neither “Offline” nor “Saving”
 * is shown to them; offline comes before saving because changes cannot be on their way without a
 * connection.
 */
function State({ meta, isKept }: { meta: LiveDocMeta; isKept: boolean }) {
  const isOnline = useRealtimeStore(({ state }) => state === 'open')
  const [text, tip] =
    meta.role === 'viewer'
      ? ['View only', 'You can read this document. Its owner decides who may change it.']
      : !isOnline
        ? ['Offline', 'What you write stays on this computer and goes to the others as soon as the connection is back.']
        : isKept
          ? ['Saved', 'Everybody has your latest changes.']
          : ['Saving', 'Your latest changes are on their way.']
  return (
    <span role="status" className={styles.state} data-tip={tip} data-testid="live-state">
      {text}
    </span>
  )
}

/**
 * A title that is saved as it is typed. The function given to useSavedText answers true when
 * nothing is left to save and false when the title was not taken.
 */
function Title({ meta }: { meta: LiveDocMeta }) {
  const { text, type, flush } = useSavedText(meta.title, async (typed) => {
    // Spaces at the ends do not count: “ Plan ” beside a stored “Plan” is no change and sends
    // nothing.
    const next = typed.trim()
    const own = ownIdOf(meta)
    if (next === meta.title) return true
    // An empty title is refused without a request. A failed save ends here too, so the person's
    // own document is not renamed when the shared one was not.
    if (!next || !(await renameShared(meta.id, next))) return false
    // The own document carries a title of its own in its store, which has to follow the shared
    // one.
    if (own) await useDocumentsStore.getState().renameById(own, next)
    return true
  })
  if (meta.role === 'viewer') return <h1 className={styles.title}>{meta.title || 'Untitled'}</h1>
  return (
    <input
      aria-label="Title"
      className={styles.title}
      value={text}
      placeholder="Untitled"
      spellCheck={false}
      onChange={({ target }) => type(target.value)}
      onBlur={() => void flush()}
      onKeyDown={(event) => {
        // Enter leaves the field, and leaving it flushes the title. While an input method is
        // composing, Enter only confirms the word, so it must not end the typing.
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.currentTarget.blur()
      }}
    />
  )
}

/** Comments are marked at their places, whether or not their pane is open. */
function useCommentMarks(live: LiveDocument, meta: LiveDocMeta) {
  const { comments } = useLiveComments(meta)
  const { members } = meta
  // Marks are set once at the start and again at every change of the body, because an edit can
  // move or remove the place a comment belongs to. New comments or members start the effect over,
  // and the returned function ends the old listener.
  useEffect(() => {
    // The name of somebody who is no longer a member cannot be found, so “Someone” stands in.
    const nameOf = (id: string) => members.find(({ accountId }) => accountId === id)?.name || 'Someone'
    const mark = () => live.people.markComments(marksOf(live, comments, nameOf))
    mark()
    return live.body.onChange(mark)
  }, [live, comments, members])
}

interface Together {
  live: LiveDocument
  meta: LiveDocMeta
  documentOps: DocumentActions | undefined
}

/**
 * Joins the editors other than text and drawing to the shared body.
 */
function OfficeEditor({ live, meta, documentOps }: Together) {
  // Keeps handing the editor the same object for as long as the live document is the same,
  // whatever else makes this component render.
  const editing = useMemo(() => live.editing, [live])
  // A body can also arrive as a function, which is passed over here. A plain object is handed back
  // as the new body, without a look at the shared one that change offers.
  const onChange = useCallback(
    (body: unknown) => {
      // What is still being typed into a cell is shared once it is written.
      if (typeof body === 'object' && body !== null) live.body.change(() => body as Readonly<Record<string, unknown>>)
    },
    [live],
  )
  return <EditorTogether live={live} meta={meta} documentOps={documentOps} editing={editing} onChange={onChange} />
}

/**
 * A component of its own, so that the hook for shared drawings runs for drawings alone. It
 * supplies both editing and onChange.
 */
function Drawing({ live, meta, documentOps }: Together) {
  return <EditorTogether live={live} meta={meta} documentOps={documentOps} {...useSharedDrawing(live)} />
}

/**
 * The common end of the two components above: it finds the editor for the type, marks the comments
 * and adds their pane. A viewer gets a read-only editor and a callback that drops changes, so
 * nothing they do reaches the shared body.
 */
function EditorTogether({ live, meta, documentOps, editing, onChange }: Together & ReturnType<typeof useSharedDrawing>) {
  const Editor = documentEditorOf(meta.docType as DocType)?.component
  const mayWrite = meta.role !== 'viewer'
  useCommentMarks(live, meta)
  // The panes stay the same array until the document or its meta changes, so an ordinary render
  // does not hand the editor new ones.
  const panes = useMemo(
    () => [{ id: 'comments', title: 'Comments', icon: 'comment', render: () => <Comments live={live} meta={meta} /> }],
    [live, meta],
  )
  // A type without an editor draws nothing. The check stands after the hooks because React needs
  // them in the same order at every render.
  if (!Editor) return null
  return (
    <Editor
      documentId={meta.id}
      body={editing.body}
      title={meta.title}
      onChange={mayWrite ? onChange : ignore}
      readOnly={!mayWrite}
      live={editing}
      documentOps={documentOps}
      panes={panes}
    />
  )
}
/**
 * Lives outside the component so that it is the same function at each render.
 */
const ignore = () => {}

/**
 * Fills the comments pane. Threads come from the service, and their places are worked out against
 * the document as it is now.
 */
function Comments({ live, meta }: { live: LiveDocument; meta: LiveDocMeta }) {
  const { comments, threads, add, acts } = useLiveComments(meta)
  // A comment that is unknown or has no anchor is looked up as null, and the callers below must
  // expect to get no place back.
  const placeOf = (id: string) => placeOfAnchor(live, comments.find((one) => one.id === id)?.anchor ?? null)
  // A thread whose place cannot be found stays in the list, just without the name of a place.
  const placed = threads.map((thread) => {
    const place = placeOf(thread.id)
    return place ? { ...thread, where: nameOfPlace(live, place) } : thread
  })
  const onJump = (id: string) => {
    const place = placeOf(id)
    if (place) live.people.go(place)
  }
  const mayWrite = meta.role !== 'viewer'
  const onAdd = async () => {
    const { askUntilUsed, NEW_COMMENT } = await import('../../lib/prompt/prompts.ts')
    // Taken before the question opens, so the comment belongs to what was selected then and not to
    // what is selected once the text is written.
    const anchor = anchorHere(live)
    await askUntilUsed(NEW_COMMENT, (text) => add(text, { anchor }))
  }
  const hint = 'Select a cell, a shape or a slide and say something about it. Everybody who can open the document reads along.'
  // A viewer may still reply, so onReply is passed on its own. The other acts are added only for
  // those who may write; spreading false adds nothing.
  const commenting = { threads: placed, canComment: mayWrite, hint, onAdd, onJump, onReply: acts.onReply, ...(mayWrite && acts) }
  return (
    <Suspense>
      <CommentsPane commenting={commenting} />
    </Suspense>
  )
}
