// The mail that concerns this desk. Nothing in the mailbox is moved or marked.
import { useCallback, useEffect, useRef, useState } from 'react'
import { describeMailFilter, type InboxRules } from '../../../../shared/mailFilter.ts'
import type { InboxItem, MailPart, MailTag } from '../../../../shared/records/mail.ts'
import { api } from '../../lib/api/index.ts'
import { formatTime } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Avatar } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useMailModalStore } from '../../lib/stores/mailModal.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { mailDate, useMailTagStore } from '../../mail/index.ts'
import { effectiveRules, readMailFilter, rulesOfDesk } from './filterContent.ts'
import { MailFilterEditor } from './MailFilterEditor.tsx'
import styles from './mail.module.css'

type State =
  { kind: 'loading' | 'no-account' } | { kind: 'error'; error: string } | { kind: 'ready'; items: InboxItem[]; count: number; at: number }

const MOST_SHOWN = 100
const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** Asks the server for its newest. What it does not tell, this computer may still have. */
async function lookForNews(scan: number): Promise<State> {
  try {
    const account = await api.mail.getAccount()
    if (!account.configured) return { kind: 'no-account' }
    const page = await api.mail.list(scan)
    return page.ok ? { kind: 'loading' } : { kind: 'error', error: page.error || 'The mailbox did not respond.' }
  } catch (error) {
    return { kind: 'error', error: reasonOf(error) }
  }
}

/** What a tag holds of the whole inbox, or the rules let through. */
async function readPart(wanted: MailPart, news: State): Promise<State> {
  if (news.kind === 'no-account') return news
  const part = await api.mail.listPart(wanted, MOST_SHOWN).catch((error: unknown) => ({ ok: false as const, error: reasonOf(error) }))
  if (!part.ok) return { kind: 'error', error: part.error }
  return news.kind === 'error' && !part.count ? news : { kind: 'ready', items: part.items, count: part.count, at: Date.now() }
}

function useInbox(scan: number, rules: InboxRules, tag: MailTag | null): [State, () => void] {
  const [news, setNews] = useState<State | null>(null)
  const [state, setState] = useState<State>({ kind: 'loading' })
  const running = useRef(false)
  const load = useCallback(async () => {
    // Reading can itself be what brings the news of new mail.
    if (running.current) return
    running.current = true
    setNews(await lookForNews(scan))
    running.current = false
  }, [scan])
  useEffect(() => {
    void load()
    const stops = [
      api.mail.onNewMail(() => void load()),
      // What was read there is no longer new.
      useMailModalStore.subscribe(({ uid }) => uid === null && void load()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [load])
  // With all of the tag: whatever changes in it, the list is read anew.
  const wanted = JSON.stringify(tag ? { ...tag, tagId: tag.id } : { rules })
  useEffect(() => {
    if (!news) return
    let isWanted = true
    void readPart(JSON.parse(wanted), news).then((found) => isWanted && setState(found))
    return () => {
      isWanted = false
    }
  }, [news, wanted])
  return [state, () => void load()]
}

export default function MailFilterWidget({ widget, inline }: WidgetBodyProps) {
  const content = readMailFilter(widget.content)
  const [editing, setEditing] = useState(content.editing)
  const [wasEditing] = useState(editing)
  const { editable } = usePresentation()
  const { tags, loaded } = useMailTagStore()
  useEffect(() => {
    if (!loaded) void useMailTagStore.getState().refresh()
  }, [loaded])
  const deskTitle = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === widget.taskId)?.title ?? '')
  const { rules, tag } = effectiveRules(content.rules, tags, { id: widget.taskId, title: deskTitle })
  const [state, refresh] = useInbox(content.scan, rules, tag)

  /** From the first save on the filter is the widget's own, and follows no tag any more. */
  const save = (change: { rules?: InboxRules; editing?: boolean }) => {
    if (!editable) return
    const stored = { scan: content.scan, editing, rules, ...change }
    void useWidgetStore.getState().update(widget.id, { content: JSON.stringify(stored) })
  }
  const edit = (next: boolean) => {
    setEditing(next)
    save({ editing: next })
  }
  const matching = state.kind === 'ready' ? state.items : []
  const count = state.kind === 'ready' ? state.count : 0
  const fresh = matching.filter(({ seen }) => !seen).length
  const described = describeMailFilter(rules)
  const narrowsNothing = described === describeMailFilter({})

  return (
    <WidgetBodyFrame
      widget={widget}
      label={count ? `${count.toLocaleString()} matching` : 'Inbox'}
      inline={inline}
      flush
      aside={
        <>
          {fresh > 0 && <Chip tone="accent">{fresh} new</Chip>}
          <IconButton small icon="refresh" label="Refresh" onClick={refresh} />
          {editable && <IconButton small icon="filter_list" label="Edit filter" on={editing} onClick={() => edit(!editing)} />}
        </>
      }
    >
      {!editing && (
        <button type="button" className={styles.summary} disabled={!editable} onClick={() => setEditing(true)}>
          <SymbolIcon name={tag ? 'label' : 'filter_list'} size={14} />
          {tag ? `Following the “${tag.name}” mail tag` : described}
          {narrowsNothing && !tag && ' — tap to narrow'}
        </button>
      )}
      {editing && (
        <MailFilterEditor
          takesKeys={!wasEditing}
          rules={rules}
          onChange={(next) => save({ rules: next })}
          onReset={() => save({ rules: rulesOfDesk(deskTitle) })}
          onDone={() => edit(false)}
        />
      )}
      {!editing && matching.length > 0 && (
        <>
          <ul className={styles.list}>
            {matching.map((message) => (
              <MessageLine key={message.uid} message={message} />
            ))}
          </ul>
          {state.kind === 'ready' && (
            <p className={styles.scanned}>
              {matching.length < count && `The newest ${matching.length} · `}updated {formatTime(state.at)}
            </p>
          )}
        </>
      )}
      {!editing && !matching.length && (
        <Nothing state={state} described={described} onRetry={refresh} onEdit={editable ? () => setEditing(true) : undefined} />
      )}
    </WidgetBodyFrame>
  )
}

function MessageLine({ message }: { message: InboxItem }) {
  const { uid, fromName, fromAddress, subject, date, seen, hasAttachments, flagged } = message
  const name = fromName || fromAddress
  return (
    <li>
      <button
        type="button"
        title="Open in Mail"
        className={join(styles.mail, !seen && styles.unseen)}
        onClick={() => useMailModalStore.getState().open(uid)}
      >
        <Avatar name={name} named={false} />
        <span>
          <span className={styles.sender}>
            <strong>{name}</strong>
            {flagged && <SymbolIcon name="flag" size={13} filled />}
            {hasAttachments && <SymbolIcon name="attach_file" size={13} />}
            <time>{mailDate(date)}</time>
          </span>
          <small>{subject || '(no subject)'}</small>
        </span>
      </button>
    </li>
  )
}

interface NothingProps {
  state: State
  described: string
  onRetry(): void
  onEdit?: () => void
}
function Nothing({ state, described, onRetry, onEdit }: NothingProps) {
  if (state.kind === 'loading') return <p className={styles.waiting}>Reading the mailbox…</p>
  const shown = {
    'no-account': {
      title: 'No mailbox connected',
      note: 'Connect an account in Mail and this desk will filter it.',
      action: { label: 'Open Mail', run: () => void useViewStore.getState().goMail() },
    },
    error: {
      title: 'Couldn’t read the mailbox',
      note: state.kind === 'error' ? state.error : '',
      action: { label: 'Try again', run: onRetry },
    },
    ready: {
      title: 'Nothing matches',
      note: `No message in your inbox · ${described}`,
      action: onEdit && { label: 'Edit filter', run: onEdit },
    },
  }[state.kind]
  return (
    <div className={styles.nothing}>
      <SymbolIcon name="inbox" size={24} />
      <strong>{shown.title}</strong>
      <p>{shown.note}</p>
      {shown.action && (
        <Button small onClick={shown.action.run}>
          {shown.action.label}
        </Button>
      )}
    </div>
  )
}
