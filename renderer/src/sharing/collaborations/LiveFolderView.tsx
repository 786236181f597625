// One shared live folder: everybody in it can browse, add, rename and delete.
import { useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { childrenOf, idsUnder, openLiveFolderDoc, openSharedFolderFile, type SharedFolderEntry, sizeLabel } from '../../files/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { NameField } from '../../lib/NameField.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { inviteToLiveDoc, useDocCollabStore } from '../../liveDocuments/index.ts'
import { LiveMembersDialog } from '../people/LiveMembersDialog.tsx'
import { endFolderSharing } from './endSharing.ts'
import styles from './LiveFolderView.module.css'
import { useLiveFolder } from './useLiveFolder.ts'

const iconOf = ({ kind, docType }: SharedFolderEntry): string => {
  if (kind === 'folder') return 'folder'
  if (kind === 'file') return 'draft'
  if (docType === 'sheet') return 'table_chart'
  return docType === 'slides' ? 'slideshow' : 'description'
}
const countFiles = (count: number) => (count === 1 ? '1 file' : `${count} files`)

export default function LiveFolderView({ liveFolderId }: { liveFolderId: string }) {
  const { meta, manifest, fault, isSaved, isSignedIn, acts } = useLiveFolder(liveFolderId)
  const [folderId, setFolderId] = useState<string | null>(null)
  const [renaming, setRenaming] = useState<string | null>(null)
  const [status, setStatus] = useState('')
  const [error, setError] = useState('')
  const [isInviting, setInviting] = useState(false)
  const [showsPeople, setShowsPeople] = useState(false)
  const picker = useRef<HTMLInputElement>(null)

  const isGone = folderId !== null && manifest !== null && !manifest.entries.some(({ id }) => id === folderId)
  useEffect(() => {
    if (isGone) setFolderId(null)
  }, [isGone])

  const back = () => useViewStore.getState().goDocuments()
  if (!isSignedIn)
    return (
      <EmptyState
        icon="folder_shared"
        title="This folder is shared"
        action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
      >
        Sign in to open it together with the others.
      </EmptyState>
    )
  if (fault)
    return (
      <EmptyState
        icon={fault === 'gone' ? 'group_off' : 'cloud_off'}
        title={fault === 'gone' ? 'This folder is no longer shared with you' : 'The account service does not answer'}
        action={<Button onClick={back}>Go to Documents</Button>}
      >
        {fault === 'gone' ? 'It was deleted, or somebody took you off its list.' : 'Open it again once the connection is back.'}
      </EmptyState>
    )
  if (!manifest || !meta) return <p className={styles.loading}>Loading shared folder…</p>

  const mayWrite = meta.role !== 'viewer'
  const path: SharedFolderEntry[] = []
  for (let at = folderId; at !== null; ) {
    const entry = manifest.entries.find(({ id }) => id === at)
    if (!entry) break
    path.unshift(entry)
    at = entry.parentId
  }
  const entries = childrenOf(manifest, isGone ? null : folderId).sort(
    (a, b) => Number(b.kind === 'folder') - Number(a.kind === 'folder') || a.name.localeCompare(b.name),
  )

  const open = async (entry: SharedFolderEntry) => {
    setError('')
    if (entry.kind === 'folder') return setFolderId(entry.id)
    const { sessionToken } = useAccountStore.getState()
    const ready = openWhenReady()
    setStatus(`Opening ${entry.name}…`)
    try {
      if (entry.kind === 'doc') {
        const id = await openLiveFolderDoc(entry)
        if (id) ready(`“${entry.name}” is there.`, () => useViewStore.getState().goDocument(id))
        else setError('Could not open this document.')
      } else if (sessionToken) setError((await openSharedFolderFile(sessionToken, liveFolderId, entry)) ?? '')
    } catch (reason) {
      console.error('[live folder] an entry could not be opened:', reason)
      setError(entry.kind === 'doc' ? 'Could not open this document.' : 'Could not open this file.')
    } finally {
      setStatus('')
    }
  }
  /** It is gone from the others' computers, too: nothing brings it back. */
  const remove = async ({ id, name, kind }: SharedFolderEntry) => {
    const inside = kind === 'folder' ? idsUnder(manifest, id).size : 0
    const body = `${inside ? `${counted(inside, 'item')} in it ${inside === 1 ? 'goes' : 'go'} too. ` : ''}It disappears for everyone who shares this folder.`
    if (await askToConfirm({ title: `Delete “${name}”?`, body, confirmLabel: 'Delete', danger: true })) acts.remove(id)
  }
  const addFiles = async (files: readonly File[]) => {
    setError('')
    const failed = await acts.addFiles(files, folderId, setStatus)
    setStatus('')
    if (failed) setError(`${countFiles(failed)} could not be uploaded.`)
  }
  return (
    <div className={styles.view} data-testid="live-folder">
      <header className={styles.head}>
        <IconButton icon="arrow_back" label="Back to Documents" onClick={back} />
        <SymbolIcon name="folder_shared" size={20} />
        <h1>{meta.title || manifest.rootName}</h1>
        <Chip tone="info">Live folder</Chip>
        {!isSaved && (
          <span role="status" className={styles.quiet}>
            Not saved yet. It is tried again.
          </span>
        )}
        <span className={styles.grow} />
        <IconButton icon="group" label="People with access" onClick={() => setShowsPeople(true)} />
        {meta.role === 'owner' && (
          <Button icon="person_add" aria-expanded={isInviting} onClick={() => setInviting(!isInviting)}>
            Invite someone
          </Button>
        )}
      </header>
      {isInviting && <InviteRow liveId={liveFolderId} onDone={() => setInviting(false)} />}
      {showsPeople && (
        <LiveMembersDialog
          meta={meta}
          onClose={() => setShowsPeople(false)}
          onEnd={meta.orgId ? undefined : () => void endFolderSharing(meta, manifest)}
        />
      )}
      <p className={styles.banner}>Live folder. Everyone here can organise it together, changes sync as you go.</p>
      <div className={styles.bar}>
        <nav aria-label="Folders above">
          {[null, ...path].map((entry, at) => (
            <span key={entry?.id ?? ''}>
              {at > 0 && <SymbolIcon name="chevron_right" size={14} />}
              <button
                type="button"
                aria-current={at === path.length ? 'location' : undefined}
                onClick={() => setFolderId(entry?.id ?? null)}
              >
                {entry ? entry.name : manifest.rootName}
              </button>
            </span>
          ))}
        </nav>
        {mayWrite && (
          <>
            <Button icon="create_new_folder" onClick={() => setRenaming(acts.addFolder(folderId))}>
              New folder
            </Button>
            <Button icon="upload" onClick={() => picker.current?.click()}>
              Add files
            </Button>
          </>
        )}
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          onChange={({ currentTarget }) => {
            const files = [...(currentTarget.files ?? [])]
            // So that the same file can be chosen again.
            currentTarget.value = ''
            void addFiles(files)
          }}
        />
      </div>
      {status && (
        <p role="status" className={styles.quiet}>
          {status}
        </p>
      )}
      {error && (
        <p role="alert" className={styles.bad}>
          {error}
        </p>
      )}
      {!entries.length && <p className={styles.quiet}>This folder is empty.</p>}
      <ul className={styles.entries}>
        {entries.map((entry) => (
          <li key={entry.id}>
            <SymbolIcon name={iconOf(entry)} size={20} />
            {renaming === entry.id ? (
              <NameField
                start={entry.name}
                isOfFile={entry.kind === 'file'}
                className="zv-field"
                onSave={(name) => name !== '' && name !== entry.name && acts.rename(entry.id, name)}
                onDone={() => setRenaming(null)}
              />
            ) : (
              <button type="button" className={styles.name} onClick={() => void open(entry)}>
                {entry.name || 'Untitled'}
              </button>
            )}
            {entry.kind === 'file' && !entry.blobId && <Chip tone="warn">not uploaded</Chip>}
            {entry.sizeBytes !== undefined && <span className={styles.quiet}>{sizeLabel(entry.sizeBytes)}</span>}
            {mayWrite && (
              <>
                <IconButton icon="edit" label="Rename" small onClick={() => setRenaming(entry.id)} />
                <IconButton icon="delete" label="Delete" small onClick={() => void remove(entry)} />
              </>
            )}
          </li>
        ))}
      </ul>
    </div>
  )
}

function InviteRow({ liveId, onDone }: { liveId: string; onDone: () => void }) {
  const [handle, setHandle] = useState('')
  const [message, setMessage] = useState('')
  const invite = async () => {
    const { sessionToken } = useAccountStore.getState()
    const wanted = handle.trim().replace(/^@/, '')
    if (!wanted || !sessionToken) return
    const answer = await inviteToLiveDoc(sessionToken, liveId, wanted)
    if (!answer.ok) return setMessage(answer.error || 'Could not invite that handle.')
    const { showNotice } = await import('../../lib/notice/notices.ts')
    showNotice({ text: `Invited ${answer.handle ?? wanted}`, icon: 'person_add' })
    void useDocCollabStore.getState().refresh()
    onDone()
  }
  return (
    <form
      className={styles.invite}
      onSubmit={(event) => {
        event.preventDefault()
        void invite()
      }}
    >
      <input
        className="zv-field"
        aria-label="Handle"
        placeholder="Invite by handle, e.g. @alex"
        value={handle}
        // biome-ignore lint/a11y/noAutofocus: the user has just asked for it
        autoFocus
        onChange={({ target }) => setHandle(target.value)}
      />
      <Button type="submit" disabled={!handle.trim()}>
        Invite
      </Button>
      {message && <p role="alert">{message}</p>}
    </form>
  )
}
