// Two small dialogs of the Files screen: the tags of an entry, and a document that is to be filed here.
import { type KeyboardEvent, useEffect, useState } from 'react'
import type { DocumentMeta } from '../../../shared/records/document.ts'
import type { EntryTag, FileEntry } from '../../../shared/records/file.ts'
import { api } from '../lib/api/index.ts'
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
      actions={
        <Button
          tone="primary"
          onClick={() => {
            add()
            onClose()
          }}
        >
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
    </Dialog>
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
