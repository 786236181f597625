// Asks where the new piece of work goes, and whether the widget it comes from goes along.
import { type KeyboardEvent, useRef, useState } from 'react'
import type { Node } from '../../../../../shared/records/node.ts'
import { isUntitled } from '../../../../../shared/titles.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import { Check, Radio } from '../../../lib/kit/Check.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { TextField } from '../../../lib/kit/Field.tsx'
import { useKeptWords } from '../../../lib/kit/keptWords.ts'
import { MenuRow } from '../../../lib/kit/Menu.tsx'
import { findWords } from '../../../lib/page/FindField.tsx'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useViewStore } from '../../../lib/view/viewStore.ts'
import styles from './deskMenu.module.css'
import { type MadeSoFar, type MakeDeskRequest, makeDeskFrom } from './makeDesk.ts'

const MAKE_DESK_LAYER = 250

export function MakeDeskDialog({ request, onClose }: { request: MakeDeskRequest; onClose: () => void }) {
  const { seedTitle, source } = request
  const nodes = useNodeStore((state) => state.nodes)
  const openDesk = useNodeStore((state) => state.nodes.find(({ id, kind }) => id === state.activeTaskId && kind === 'task'))
  const folders = nodes.filter(({ kind, archived }) => kind === 'folder' && !archived)
  const ownFolder = folders.find(({ id }) => id === openDesk?.parentId)
  const [title, setTitle, forgetTitle] = useKeptWords(`desk from ${seedTitle}`, seedTitle.trim())
  const [isHere, setHere] = useState(!!openDesk)
  const [folderId, setFolderId] = useState<string | null>((ownFolder ?? folders[0])?.id ?? null)
  const [newFolder, setNewFolder] = useState('')
  const [withCopy, setWithCopy] = useState(!!source)
  const [isSynced, setSynced] = useState(true)
  const [goesThere, setGoesThere] = useState(!!source)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const made = useRef<MadeSoFar>({})
  const finish = () => {
    forgetTitle()
    onClose()
  }

  const submit = async () => {
    if (busy) return
    const name = title.trim()
    if (isUntitled(name)) return setError('Give it a name — this is how you will find it later.')
    if (!isHere && !folderId && !newFolder.trim()) return setError('Give the new folder a name.')
    setBusy(true)
    setError(null)
    try {
      const folder = isHere ? null : folderId ? { id: folderId } : { name: newFolder.trim() }
      const copy = withCopy ? (isSynced ? 'synced' : 'independent') : null
      const desk = await makeDeskFrom(source, openDesk?.id ?? null, { title: name, folder, copy }, made.current)
      finish()
      if (!isHere && goesThere) useViewStore.getState().goTask(desk.id)
    } catch (reason) {
      setError((reason instanceof Error && reason.message) || 'Failed to create desk')
      setBusy(false)
    }
  }
  const onEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    void submit()
  }
  const place = (here: boolean, label: string, detail: string) => (
    // biome-ignore lint/a11y/useSemanticElements: a radio input cannot hold two lines
    <button type="button" role="radio" aria-checked={isHere === here} className={styles.choice} onClick={() => setHere(here)}>
      {label}
      <small>{detail}</small>
    </button>
  )
  return (
    <Dialog
      title="Make this a desk"
      width={380}
      z={MAKE_DESK_LAYER}
      onClose={onClose}
      actions={
        <>
          <Button onClick={finish}>Cancel</Button>
          <Button tone="primary" disabled={busy} onClick={() => void submit()}>
            {busy ? 'Creating…' : 'Create task'}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <TextField label="Task title" placeholder="What is the desk for?" value={title} onChange={setTitle} onKeyDown={onEnter} />
        {openDesk && (
          <div className={styles.choices} role="radiogroup" aria-label="Add it">
            {place(true, 'To this desk', openDesk.title || 'Untitled desk')}
            {place(false, 'As a new desk', 'Its own canvas')}
          </div>
        )}
        {!isHere && (
          <FolderChoice
            {...{ folders, folderId, newFolder, setFolderId, setNewFolder, onEnter }}
            ownId={ownFolder?.id}
            fallback={(ownFolder ?? folders[0])?.id}
          />
        )}
        {!isHere && source && (
          <div className={styles.copy}>
            <Check
              label="Copy this work widget into the new desk"
              data-tip="Bring this work widget onto the new desk. Choose whether it stays in sync or becomes its own copy."
              checked={withCopy}
              onChange={setWithCopy}
            />
            {withCopy && (
              <div className={styles.inner}>
                <Radio
                  name="copy"
                  checked={isSynced}
                  data-tip="Content, title and colour mirror both ways. Unlink anytime from the work widget menu."
                  label={
                    <>
                      Keep in sync <small>(live)</small>
                    </>
                  }
                  onChange={() => setSynced(true)}
                />
                <Radio
                  name="copy"
                  checked={!isSynced}
                  data-tip="A snapshot of the current state. The two never affect each other."
                  label={
                    <>
                      Independent copy <small>(point-in-time)</small>
                    </>
                  }
                  onChange={() => setSynced(false)}
                />
              </div>
            )}
            <Check
              label="Switch to the new desk"
              data-tip="Otherwise it just appears in your sidebar — you’ll stay on the current desk."
              checked={goesThere}
              onChange={setGoesThere}
            />
          </div>
        )}
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </div>
    </Dialog>
  )
}

interface FolderProps {
  folders: readonly Node[]
  /** Null while a new one is named. */
  folderId: string | null
  newFolder: string
  ownId?: string
  fallback?: string
  setFolderId: (id: string | null) => void
  setNewFolder: (name: string) => void
  onEnter: (event: KeyboardEvent) => void
}

function FolderChoice({ folders, folderId, newFolder, ownId, fallback, setFolderId, setNewFolder, onEnter }: FolderProps) {
  const [search, setSearch] = useState('')
  const wanted = search.trim()
  if (!folderId) {
    return (
      <div>
        <TextField
          label="New folder name"
          placeholder="New folder name — e.g. Q3 outreach"
          value={newFolder}
          onChange={setNewFolder}
          onKeyDown={onEnter}
        />
        {fallback && (
          <Button tone="plain" small icon="arrow_back" onClick={() => setFolderId(fallback)}>
            Pick an existing folder
          </Button>
        )}
      </div>
    )
  }
  const isSought = findWords(wanted)
  const found = folders.filter(({ title }) => isSought(title))
  return (
    <div>
      <TextField type="search" label="Folder" placeholder="Search folders…" value={search} onChange={setSearch} />
      <div className={styles.folders} role="radiogroup" aria-label="Folder">
        {found.map(({ id, title }) => (
          <MenuRow
            key={id}
            role="radio"
            aria-checked={id === folderId}
            tabIndex={0}
            icon={id === folderId ? 'check' : 'meeting_room'}
            label={title || '(untitled folder)'}
            end={id === ownId ? 'current' : undefined}
            onClick={() => setFolderId(id)}
          />
        ))}
        {!found.length && <p className={styles.alone}>No folders match.</p>}
      </div>
      <MenuRow
        role="button"
        tabIndex={0}
        icon="add"
        label={`Create new folder${wanted ? ` "${wanted}"` : '…'}`}
        onClick={() => {
          if (wanted) setNewFolder(wanted)
          setFolderId(null)
        }}
      />
    </div>
  )
}
