// The inbox next to the work: ways of looking at it, its conversations, and the message that is open.
import { useEffect, useMemo, useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { openMenu } from '../lib/menu/openMenu.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { usePendingIntentStore } from '../lib/stores/pendingIntents.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { MailAccountSetup } from './account/MailAccountSetup.tsx'
import { ComposeDialog } from './compose/ComposeDialog.tsx'
import listStyles from './list/list.module.css'
import { MailSearchBox } from './list/MailSearchBox.tsx'
import { type MailSearch, useMailSearch } from './list/search.ts'
import { ThreadList } from './list/ThreadList.tsx'
import styles from './MailView.module.css'
import { InboxTriagePanel } from './organise/InboxTriagePanel.tsx'
import { MailTagEditor, type TagSubject } from './organise/MailTagEditor.tsx'
import { MailTagRail } from './organise/MailTagRail.tsx'
import { openTagMenu } from './organise/tagMenu.ts'
import { ReadingPane } from './reading/ReadingPane.tsx'
import { asRead, useMailStore } from './store/mailStore.ts'
import { inScope, useMailTagStore } from './store/tagStore.ts'
import { byBestMatch, groupMailThreads, groupWholeThreads, threadOf } from './store/threads.ts'
import { type InboxPart, useConversations, useInboxPart, useOverview } from './store/wholeInbox.ts'
import { useMailKeys } from './useMailKeys.ts'

const LOOK_MS = 30_000
/** While the screen shows, new mail comes by itself, and a list from this computer gives way once the server answers again. */
function watchInbox(): () => void {
  const look = () => {
    const { loadedAccount, look } = useMailStore.getState()
    if (loadedAccount && !document.hidden) void look()
  }
  look()
  const timer = setInterval(look, LOOK_MS)
  addEventListener('online', look)
  document.addEventListener('visibilitychange', look)
  return () => {
    clearInterval(timer)
    removeEventListener('online', look)
    document.removeEventListener('visibilitychange', look)
  }
}

export default function MailView() {
  const view = useViewStore((state) => state.view)
  const account = useMailStore((state) => state.account)
  const loadedAccount = useMailStore((state) => state.loadedAccount)
  const accountError = useMailStore((state) => state.accountError)
  const [showsAccount, setShowsAccount] = useState(false)

  useEffect(() => {
    const { loadedAccount: known, loadAccount } = useMailStore.getState()
    if (!known) void loadAccount()
    void useMailTagStore.getState().refresh()
  }, [])
  const isConnected = account !== null
  // The view itself is followed: a letter that is asked for again opens again.
  useEffect(() => {
    if (isConnected && view.kind === 'mail' && view.openUid) void useMailStore.getState().openMessage(Number(view.openUid))
  }, [isConnected, view])
  useEffect(watchInbox, [])
  const pending = usePendingIntentStore((state) => state.pending)
  useEffect(() => {
    if (pending !== 'mail' || !loadedAccount) return
    const { composing, startCompose } = useMailStore.getState()
    // One that is still being written comes first.
    if (usePendingIntentStore.getState().consume('mail') && account && !composing) startCompose()
  }, [pending, loadedAccount, account])

  if (accountError && !loadedAccount) {
    return (
      <EmptyState icon="error" title="Your mailbox could not be read" className={styles.setup}>
        {accountError}
        <Button onClick={() => void useMailStore.getState().loadAccount()}>Try again</Button>
      </EmptyState>
    )
  }
  if (!loadedAccount) return <Skeleton className={styles.loading} lines={6} />
  if (!account || showsAccount) {
    const back = () => setShowsAccount(false)
    return (
      <div className={styles.setup}>
        <MailAccountSetup onConnected={back} onCancel={account ? back : undefined} />
      </div>
    )
  }
  return <Inbox onAccount={() => setShowsAccount(true)} />
}

function Inbox({ onAccount }: { onAccount(): void }) {
  const { messages, openUid, composing, openMessage, closeCompose, refresh } = useMailStore()
  const { tags, scope } = useMailTagStore()
  const search = useMailSearch()
  const [tidying, setTidying] = useState(false)
  const [editing, setEditing] = useState<TagSubject | null>(null)
  const overview = useOverview()
  const [limit, setLimit] = useState(PART_PAGE)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another part begins at its top
  useEffect(() => setLimit(PART_PAGE), [scope])
  const part = useInboxPart(scope, limit)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is a new one whenever a message was read, found by a search or not
  const found = useMemo(() => asRead(search.results ?? []), [search.results, messages])
  const base = search.active ? found : messages
  const narrowed = useMemo(() => inScope(base, scope, tags), [base, scope, tags])
  const shown = search.active ? narrowed : (part?.items ?? narrowed)
  const uids = useMemo(() => [...shown.map(({ uid }) => uid), ...(openUid === null ? [] : [openUid])], [shown, openUid])
  const others = useConversations(uids)
  useMailKeys(!tidying, others)
  const threads = useMemo(() => {
    const grouped = groupWholeThreads(shown, others)
    return search.active ? byBestMatch(grouped, shown) : grouped
  }, [shown, others, search.active])
  const conversation = useMemo(() => threadOf(threads, openUid) ?? threadOf(groupMailThreads(others), openUid), [threads, others, openUid])
  const foot = part ? <PartFoot part={part} onMore={() => setLimit(limit + PART_PAGE)} /> : <Foot />
  return (
    <div className={styles.screen} data-reading={openUid === null ? undefined : ''}>
      <MailTagRail messages={messages} overview={overview} onEdit={setEditing} />
      <section className={listStyles.column} aria-label="Inbox">
        <Head
          shown={part && !search.active ? part.count : shown.length}
          unread={overview?.inbox.unread}
          search={search}
          onAccount={onAccount}
          onTidy={() => setTidying(true)}
        />
        <MailSearchBox search={search} />
        <Banner />
        <Unsent />
        {threads.length > 0 ? (
          <>
            <p className={listStyles.hint}>j / k move through the inbox, r replies, a archives</p>
            <ThreadList
              threads={threads}
              openUid={openUid}
              onOpen={(uid) => void openMessage(uid)}
              onTag={({ latest }, button) => openTagMenu(button, latest, setEditing)}
              foot={!search.active && foot}
            />
          </>
        ) : (
          <Nothing search={search} />
        )}
      </section>
      <ReadingPane thread={conversation} />
      {tidying && <InboxTriagePanel onClose={() => setTidying(false)} onChanged={() => void refresh()} />}
      {composing && <ComposeDialog draft={composing} onClose={closeCompose} onSent={() => void refresh()} />}
      {editing && <MailTagEditor {...editing} messages={messages} onClose={() => setEditing(null)} />}
    </div>
  )
}

const PART_PAGE = 100

interface HeadProps {
  shown: number
  /** In the whole inbox, as soon as that is known. */
  unread?: number
  search: MailSearch
  onAccount(): void
  onTidy(): void
}
function Head({ shown, unread: known, search, onAccount, onTidy }: HeadProps) {
  const { account, messages, loadingList, refresh, startCompose, disconnect } = useMailStore()
  const { tags, scope } = useMailTagStore()
  const unread = known ?? messages.filter(({ seen }) => !seen).length
  const tag = scope.kind === 'tag' ? tags.find(({ id }) => id === scope.id) : undefined
  const title = scope.kind === 'unsorted' ? 'Unsorted' : (tag?.name ?? 'Mail')
  const isReading = search.coverage !== null && !search.coverage.headersComplete
  const results = `${counted(shown, 'result')}${isReading ? ' · still reading older mail' : ''}`
  const line = search.active ? results : scope.kind === 'inbox' ? account?.email : counted(shown, 'message')
  return (
    <header className={listStyles.head}>
      <div>
        <h1>
          {title}
          {scope.kind === 'inbox' && unread > 0 && ` · ${unread.toLocaleString()} unread`}
        </h1>
        <p>{line}</p>
      </div>
      <IconButton icon="edit_square" label="Compose a new message" onClick={() => startCompose()} />
      <IconButton icon="cleaning_services" label="Suggest a tidy-up — proposes, does not act" onClick={onTidy} />
      <IconButton icon="refresh" label="Refresh" className={loadingList ? listStyles.turning : undefined} onClick={() => void refresh()} />
      <IconButton
        icon="manage_accounts"
        label="Account"
        onClick={(event) =>
          openMenu(event.currentTarget, [
            { label: 'Account settings', icon: 'settings', onClick: onAccount },
            { label: 'Disconnect mailbox', icon: 'link_off', danger: true, onClick: () => void askAndDisconnect(disconnect) },
          ])
        }
      />
    </header>
  )
}

async function askAndDisconnect(disconnect: () => Promise<void>) {
  const isSure = await askToConfirm({
    title: 'Disconnect this mailbox?',
    body: 'Nothing changes on the mail server. The mail kept on this computer stays here, and shows again when you connect the same mailbox.',
    confirmLabel: 'Disconnect',
    danger: true,
  })
  if (isSure) await disconnect()
}

function Banner() {
  const { error: failed, unreached, messages } = useMailStore()
  const stored = unreached && messages.length ? `${unreached} This is the mail kept on this computer.` : unreached
  const error = failed ?? stored
  return error ? (
    <p className={listStyles.error} role="alert">
      {error}
    </p>
  ) : null
}

function Unsent() {
  const { aside, writeOn } = useMailStore()
  if (!aside.length) return null
  return (
    <div className={listStyles.unsent}>
      {aside.map(({ id, draft: { written } }) => (
        <button key={id} type="button" onClick={() => writeOn(id)}>
          Unsent: {written.subject.trim() || written.to.trim() || written.text.trim().slice(0, 80) || 'New message'}
        </button>
      ))}
    </div>
  )
}

function Foot() {
  const { messages, total, hasMore, loadingMore, loadMore } = useMailStore()
  return (
    <footer className={listStyles.foot}>
      {hasMore ? (
        <Button small disabled={loadingMore} onClick={() => void loadMore()}>
          {loadingMore ? 'Fetching from the server…' : 'Show more'}
        </Button>
      ) : (
        <span>That is the whole inbox.</span>
      )}
      {total > 0 && (
        <span>
          {messages.length.toLocaleString()} of {total.toLocaleString()} messages
        </span>
      )}
    </footer>
  )
}

function PartFoot({ part: { items, count }, onMore }: { part: InboxPart; onMore(): void }) {
  return (
    <footer className={listStyles.foot}>
      {items.length < count ? (
        <Button small onClick={onMore}>
          Show more
        </Button>
      ) : (
        <span>That is all of it.</span>
      )}
      <span>
        {items.length.toLocaleString()} of {counted(count, 'message')}
      </span>
    </footer>
  )
}

function Nothing({ search: { active, results, coverage, error } }: { search: MailSearch }) {
  const { loadingList, unreached } = useMailStore()
  const { scope, setScope } = useMailTagStore()
  if (active ? !results : loadingList) return <Skeleton className={styles.loading} lines={6} />
  const words = () => {
    if (active && error) return 'The search did not work. Change a word to try again.'
    if (!active && unreached) return 'Could not load your inbox.'
    if (active && coverage && !coverage.headersComplete)
      return 'No matches yet in the mail read so far — older messages are still being read.'
    if (active) return 'No matches for that search.'
    if (scope.kind === 'unsorted') return 'Nothing unsorted. Every message carries a tag.'
    return scope.kind === 'tag' ? 'Nothing carries this tag yet.' : 'No messages.'
  }
  return (
    <div className={listStyles.empty}>
      <p>{words()}</p>
      {scope.kind !== 'inbox' && !unreached && <Button onClick={() => setScope({ kind: 'inbox' })}>Show all mail</Button>}
    </div>
  )
}
