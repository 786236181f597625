// What other people shared with the user, and the way to a copy of one's own.
import { useCallback, useEffect, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import type { SharedItem } from '../../../../shared/records/desk.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { askForText } from '../../lib/prompt/prompts.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { acceptShare } from '../../lib/services/shareDialog.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { publicAddress, useShareLinkStore } from '../../sharing/index.ts'
import styles from './SharedIndexView.module.css'
import { parseShareLink } from './shareLink.ts'
import { takeSharedItem } from './takeShared.ts'
import { useInvitedShares } from './useInvitedShares.ts'

const KINDS: Partial<Record<string, { label: string; icon: string }>> = {
  folder: { label: 'Room', icon: 'meeting_room' },
  task: { label: 'Desk', icon: 'desk' },
  document: { label: 'Document', icon: 'article' },
  docfolder: { label: 'Folder', icon: 'folder' },
  file: { label: 'File', icon: 'description' },
}
const kindOf = (kind: string) => KINDS[kind] ?? { label: 'Work widget', icon: 'widgets' }
/** What was sent along with a meeting is called a room, and may be a desk. */
const kindIn = ({ snapshot, kind }: SharedItem) => (isObject(snapshot) && typeof snapshot.kind === 'string' ? snapshot.kind : kind)
function titleOf(item: SharedItem): string {
  const { snapshot } = item
  const kind = kindIn(item)
  // What is shared stands in the snapshot under the name of its kind.
  const key = kind === 'docfolder' ? 'folder' : kind
  const shared = isObject(snapshot) && isObject(snapshot[key]) ? snapshot[key] : snapshot
  const name = isObject(shared) ? shared.title || shared.name : null
  return typeof name === 'string' && name ? name : kindOf(kind).label
}
const saying = (error: unknown) => (error instanceof Error ? error.message : String(error))

export default function SharedIndexView() {
  const [items, setItems] = useState<readonly SharedItem[] | null>(null)
  const [fault, setFault] = useState('')
  const [busy, setBusy] = useState<string | null>(null)
  const load = useCallback(async () => {
    try {
      setItems(await api.shares.inbox())
    } catch (error) {
      setFault(`What others shared could not be read: ${saying(error)}`)
    }
  }, [])
  useInvitedShares()
  // A link that was opened meanwhile puts another one there.
  const inbox = useShareLinkStore((state) => state.inbox)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again when something arrives
  useEffect(() => void load(), [load, inbox])

  const paste = async () => {
    setFault('')
    const text = await askForText({
      title: 'Paste a share link',
      placeholder: 'https://example.org/share/…',
      confirmLabel: 'Add share',
      isSecret: true,
    })
    if (!text?.trim()) return
    const link = parseShareLink(text)
    if (!link) return setFault('That does not look like a Ombrix share link.')
    if (link.kind === 'use') {
      return setFault(
        'That link opens a desk in a browser, so it is not added here. Open it, and choose Download this desk to bring it into Ombrix.',
      )
    }
    if (link.kind === 'live') {
      return setFault(
        'That is a live desk, so it is not added here. Open it in a browser to watch it, and choose Download this desk to bring a copy into Ombrix.',
      )
    }
    try {
      await acceptShare(link.token)
      await load()
    } catch (error) {
      setFault(`Could not accept share: ${saying(error)}`)
    }
  }

  const add = async (item: SharedItem) => {
    if (busy) return
    setBusy(item.id)
    setFault('')
    try {
      await takeSharedItem(item)
    } catch (error) {
      setFault(`Could not add this to your workspace: ${saying(error)}`)
    } finally {
      setBusy(null)
    }
  }
  const remove = async (item: SharedItem) => {
    let { id } = item
    const takeAway = () => api.shares.removeInbox(id).then(load)
    const bringBack = async () => {
      id = (await api.shares.accept(item)).id
      await load()
    }
    try {
      await takeAway()
      recordUndoWithToast({ label: `Remove “${titleOf(item)}”`, undo: bringBack, redo: takeAway })
    } catch (error) {
      setFault(`“${titleOf(item)}” could not be removed: ${saying(error)}`)
    }
  }

  return (
    <div className={styles.page}>
      <PageHeader
        title="Shared with me"
        subtitle="Rooms and desks other people have shared with you. Add one to your workspace to keep and edit your own copy."
        actions={
          <Button icon="content_paste" onClick={paste}>
            Paste a share link
          </Button>
        }
      />
      {fault && (
        <p role="alert" className={styles.fault}>
          {fault}
        </p>
      )}
      {items?.length === 0 && (
        <EmptyState className={styles.empty} icon="folder_shared" title="Nothing shared with you yet">
          When a collaborator sends you a room or desk, get their link and paste it here.
        </EmptyState>
      )}
      <div className={styles.cards}>
        {items?.map((item) => {
          const { label, icon } = kindOf(kindIn(item))
          return (
            <article key={item.id} className={styles.card}>
              <div className={styles.picture}>
                <SymbolIcon name={icon} size={40} />
              </div>
              <IconButton small icon="close" label="Remove from Shared with me" className={styles.remove} onClick={() => remove(item)} />
              <h2>{titleOf(item)}</h2>
              <p>
                {label} · from {item.fromHandle ?? 'someone'} · {item.scope === 'copy' ? 'can copy' : 'view only'}
              </p>
              {item.scope === 'copy' ? (
                <Button small icon={busy === item.id ? 'hourglass_empty' : 'add'} disabled={busy === item.id} onClick={() => add(item)}>
                  Add to my workspace
                </Button>
              ) : (
                <Button small icon="open_in_new" onClick={() => void openAddress(publicAddress('share', item.token))}>
                  Open in the browser
                </Button>
              )}
            </article>
          )
        })}
      </div>
    </div>
  )
}
