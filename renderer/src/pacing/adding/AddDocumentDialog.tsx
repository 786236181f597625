// Adds a document of one type to the place that asked: blank, from a file, or one that exists.
import { useEffect, useState } from 'react'
import type { DocType, DocumentDraft, DocumentMeta } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { takeFirst } from '../../lib/kit/takeFirst.ts'
import { findWords } from '../../lib/page/FindField.tsx'
import { useAddDocumentStore } from '../../lib/services/addDocument.ts'
import { DocTypeIcon } from '../../lib/services/DocTypeIcon.tsx'
import styles from './adding.module.css'
import { fileReaders } from './readFile.ts'

const LABELS: Partial<Record<DocType, string>> = {
  doc: 'Document',
  sheet: 'Spreadsheet',
  slides: 'Presentation',
  design: 'Design',
  draw: 'Artwork',
}

export default function RequestedDocument() {
  const { request, close } = useAddDocumentStore()
  if (!request) return null
  const pick = (documentId: string) => {
    close()
    void request.onPicked(documentId)
  }
  return <AddDocumentDialog docType={request.docType} onPicked={pick} onClose={close} />
}

interface Props {
  docType: DocType
  onPicked(documentId: string): void
  onClose(): void
}
export function AddDocumentDialog({ docType, onPicked, onClose }: Props) {
  const label = LABELS[docType] ?? 'Diagram'
  const name = label.toLowerCase()
  const reader = fileReaders[docType]
  const [documents, setDocuments] = useState<DocumentMeta[] | null>(null)
  const [status, setStatus] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [query, setQuery] = useState('')
  useEffect(() => {
    api.documents.list().then(
      (all) => setDocuments(all.filter((document) => document.docType === docType)),
      (fault: unknown) => {
        console.error('[documents] the list could not be read', fault)
        setDocuments([])
        setError('Your documents could not be read. A new one can be made all the same.')
      },
    )
  }, [docType])

  /** A file that was not chosen after all is no failure. */
  async function add(doing: string, find: () => Promise<DocumentDraft | { error?: string }>) {
    setStatus(doing)
    setError(null)
    try {
      const draft = await find()
      if ('docType' in draft) return onPicked((await api.documents.create(draft)).id)
      setError(draft.error ?? null)
    } catch (fault) {
      setError(fault instanceof Error ? fault.message : String(fault))
    }
    setStatus(null)
  }
  const isSought = findWords(query)
  const shown = documents?.filter(({ title }) => isSought(title)) ?? []
  const isBusy = status !== null
  return (
    <Dialog
      title={`Add ${name}`}
      testId="add-document"
      onClose={onClose}
      corner={<IconButton icon="close" label="Close" disabled={isBusy} onClick={onClose} />}
    >
      <div className={styles.ways}>
        <Row
          icon="add"
          label="Create new"
          detail="Start blank with our editor"
          disabled={isBusy}
          onClick={() => void add('Creating…', async () => ({ docType, title: `Untitled ${name}` }))}
        />
        {reader && (
          <Row
            icon="upload_file"
            label="Import a file"
            detail={`${reader.label}, formatting kept`}
            disabled={isBusy}
            onClick={() => void add('Importing…', reader.read)}
          />
        )}
      </div>
      {status && <p role="status">{status}</p>}
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <SectionLabel>Place an existing one</SectionLabel>
      {!documents && <p>Loading…</p>}
      {documents && documents.length > 0 && (
        <input
          type="search"
          className="zv-field"
          placeholder={`Search ${name}s…`}
          aria-label={`Search ${name}s`}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onKeyDown={takeFirst}
        />
      )}
      {documents?.length === 0 && !error && <p>No {name}s yet.</p>}
      {documents && documents.length > 0 && !shown.length && <p>No matches.</p>}
      <div className={styles.existing}>
        {shown.map(({ id, title }) => (
          <Row key={id} lead={<DocTypeIcon type={docType} />} label={title || 'Untitled'} disabled={isBusy} onClick={() => onPicked(id)} />
        ))}
      </div>
    </Dialog>
  )
}
