// Two small dialogs of the Files screen: the tags of an entry, and a document that is to be filed here.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { SuggestedTags } from '../../../bridge/families/files.ts'
import type { DocumentMeta } from '../../../shared/records/document.ts'
import type { EntryTag, FileEntry } from '../../../shared/records/file.ts'
import { api, stoppable } from '../lib/api/index.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { join } from '../lib/kit/join.ts'
import { Row } from '../lib/kit/Row.tsx'
import { DocTypeIcon } from '../lib/services/DocTypeIcon.tsx'
import { attempt } from './actions.ts'
import styles from './dialogs.module.css'
import { useFilesViewStore } from './store/filesView.ts'
import { documentIcon } from './store/kinds.ts'

export function TagsDialog({ entry, onClose }: { entry: FileEntry; onClose: () => void }) {
  const [tags, setTags] = useState<readonly EntryTag[]>([])
  const [text, setText] = useState('')
  const known = useFilesViewStore((state) => state.tags)
  const { addTags, removeTag } = useFilesViewStore.getState()
  // Adding none gives those that are there.
  const read = () => api.fileManager.addTags(entry.id, []).then(setTags)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read once for each entry
  useEffect(() => attempt(read(), 'The tags could not be read'), [entry.id])

  const change = (work: Promise<unknown>) => attempt(work.then(read), 'The tags were not changed')
  const add = () => {
    const wanted = text.split(',').filter((tag) => tag.trim())
    setText('')
    if (wanted.length) change(addTags(entry.id, wanted))
  }
  const finish = () => {
    add()
    onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ',') return
    event.preventDefault()
    if (text.trim()) add()
    else if (event.key === 'Enter') onClose()
  }
  const own = new Set(tags.map(({ tag }) => tag))
  const offered = known.filter(({ tag }) => !own.has(tag) && tag.toLowerCase().includes(text.trim().toLowerCase())).slice(0, 8)
  return (
    <Dialog
      title={`Tags of “${entry.name || 'Untitled'}”`}
      label="Tags"
      onClose={onClose}
      onPressBeside={finish}
      actions={
        <Button tone="primary" onClick={finish}>
          Done
        </Button>
      }
    >
      <input
        className={join('zv-field', styles.field)}
        aria-label="Add a tag"
        placeholder="Add a tag"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {tags.length > 0 && (
        <ul className={styles.tags} aria-label="Tags of this entry">
          {tags.map(({ tag }) => (
            <li key={tag}>
              {tag}
              <IconButton small icon="close" iconSize={14} label={`Remove ${tag}`} onClick={() => change(removeTag(entry.id, tag))} />
            </li>
          ))}
        </ul>
      )}
      {offered.length > 0 && (
        <div className={styles.offered}>
          <span>Used before</span>
          {offered.map(({ tag }) => (
            <Button key={tag} small onClick={() => change(addTags(entry.id, [tag]))}>
              {tag}
            </Button>
          ))}
        </div>
      )}
      <Suggestions entryId={entry.id} own={own} onTake={(tag) => change(addTags(entry.id, [tag], 'ai'))} />
    </Dialog>
  )
}

interface SuggestionsProps {
  entryId: string
  own: ReadonlySet<string>
  onTake: (tag: string) => void
}

/** Tags that AI finds in the words of a document or in the name of a file. Each is taken by hand. */
function Suggestions({ entryId, own, onTake }: SuggestionsProps) {
  const [tags, setTags] = useState<SuggestedTags['tags'] | null>(null)
  const [error, setError] = useState('')
  const [asking, setAsking] = useState<AbortController | null>(null)
  const current = useRef<AbortController | null>(null)
  useEffect(() => () => current.current?.abort(), [])

  const ask = async () => {
    const run = new AbortController()
    current.current = run
    setAsking(run)
    setError('')
    try {
      const answer = await stoppable(run.signal, () => api.files.suggestTags(entryId))
      if (run.signal.aborted) return
      if (answer.ok) setTags(answer.tags)
      else setError(answer.error || 'Add an AI key in Settings to have tags suggested.')
    } catch (fault) {
      if (run.signal.aborted) return
      console.error('[files] no tags were suggested', fault)
      setError('No tags could be suggested. Try again.')
    } finally {
      setAsking((now) => (now === run ? null : now))
    }
  }
  const stop = () => {
    asking?.abort()
    setAsking(null)
  }
  const left = tags?.filter(({ name }) => !own.has(name))
  return (
    <div className={styles.offered}>
      <Button small tone="plain" icon={asking ? 'stop' : 'auto_awesome'} onClick={() => (asking ? stop() : void ask())}>
        {asking ? 'Stop' : 'Suggest tags'}
      </Button>
      {left?.map(({ name, reason }) => (
        <Button key={name} small data-tip={reason || undefined} onClick={() => onTake(name)}>
          {name}
        </Button>
      ))}
      {tags?.length === 0 && !asking && <span role="status">Nothing here calls for a tag.</span>}
      {error && <span role="alert">{error}</span>}
    </div>
  )
}

export function FilingDialog({ onClose }: { onClose: () => void }) {
  const [documents, setDocuments] = useState<readonly Pick<DocumentMeta, 'id' | 'title' | 'docType'>[] | null>(null)
  useEffect(() => attempt(api.fileManager.unfiledDocuments().then(setDocuments), 'The documents could not be read'), [])
  const { fileExistingDocument } = useFilesViewStore.getState()
  return (
    <Dialog
      title="File an existing document here"
      width={520}
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
    >
      {documents?.length === 0 && <p>Every document is already filed in a folder. Create new docs from the Documents area.</p>}
      <div className={styles.documents}>
        {documents?.map(({ id, title, docType }) => (
          <Row
            key={id}
            lead={<DocTypeIcon type={docType} size={18} fallback={documentIcon(docType)} />}
            label={title || 'Untitled'}
            onClick={() => {
              attempt(fileExistingDocument(id), 'The document was not filed')
              onClose()
            }}
          />
        ))}
      </div>
    </Dialog>
  )
}
