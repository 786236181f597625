// Fields that name office files.
import { useEffect, useRef, useState } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { MenuRow } from '../../lib/kit/Menu.tsx'
import { findNamed } from '../../lib/page/FindField.tsx'
import { DocTypeIcon } from '../../lib/services/DocTypeIcon.tsx'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { ChoiceList, ChoiceSearch, FurtherChoices } from './ChoiceList.tsx'
import type { EditorProps } from './fieldProps.ts'
import styles from './fields.module.css'
import { RemoveButton } from './options.tsx'

/** Title and type of a document; undefined while they are not known. */
export function useDocumentMeta(id: string): DocumentMeta | undefined {
  const document = useDocumentsStore(({ list }) => list.find((one) => one.id === id))
  const isKnown = !!document
  useEffect(() => {
    if (isKnown) return
    const { loadingList, refresh } = useDocumentsStore.getState()
    if (!loadingList) refresh().catch(() => {})
  }, [isKnown])
  return document
}

export function DocumentChip({ id, onRemove }: { id: string; onRemove?: () => void }) {
  const document = useDocumentMeta(id)
  const title = document ? document.title || 'Untitled' : 'Document'
  return (
    <span className={styles.chip}>
      <button
        type="button"
        className={styles.go}
        title={document ? `Open ${title}` : 'Open document'}
        onClick={(event) => {
          event.stopPropagation()
          useViewStore.getState().goDocument(id)
        }}
      >
        {document ? <DocTypeIcon type={document.docType} size={13} /> : <SymbolIcon name="description" size={13} />}
        <span>{title}</span>
      </button>
      {onRemove && <RemoveButton label="Remove" onClick={onRemove} />}
    </span>
  )
}

export function DocRefEditor({ def, value, variant, onCommit, autoFocus, onDone }: EditorProps<string[]>) {
  const isMulti = def.config.multi !== false
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(!!autoFocus && (isMulti || !value.length))
  const close = () => {
    setIsOpen(false)
    onDone?.()
  }
  const pick = (id: string) => {
    if (!value.includes(id)) onCommit(isMulti ? [...value, id] : [id])
    close()
  }
  return (
    <div className={join(styles.chips, variant === 'widget' && styles.roomy)}>
      {value.map((id) => (
        <DocumentChip key={id} id={id} onRemove={() => onCommit(value.filter((one) => one !== id))} />
      ))}
      {(isMulti || !value.length) && (
        <button
          ref={button}
          type="button"
          className={styles.add}
          title="Reference an office file"
          aria-label="Reference an office file"
          aria-expanded={isOpen}
          onClick={() => (isOpen ? close() : setIsOpen(true))}
        >
          <SymbolIcon name="add" size={14} /> {!value.length && 'Office file'}
        </button>
      )}
      {isOpen && <DocumentChoice anchor={button} docType={def.config.docType} onPick={pick} onClose={close} />}
    </div>
  )
}

const MOST = 50

interface DocumentChoiceProps {
  anchor: React.RefObject<Element | null>
  docType?: string
  onPick: (id: string) => void
  onClose: () => void
}
function DocumentChoice({ anchor, docType, onPick, onClose }: DocumentChoiceProps) {
  const list = useDocumentsStore((state) => state.list)
  const [wanted, setWanted] = useState('')
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .catch(() => {})
  }, [])
  const files = list.filter((one) => one.docType !== 'widget' && (!docType || one.docType === docType))
  const fitting = findNamed(files, wanted, ({ title }) => title)
  const found = fitting.slice(0, MOST)
  return (
    <ChoiceList
      anchor={anchor}
      label="Reference an office file"
      onClose={onClose}
      head={
        <ChoiceSearch
          label="Find an office file"
          value={wanted}
          onChange={setWanted}
          onEnter={() => found[0] && onPick(found[0].id)}
          onLeave={onClose}
        />
      }
      empty={!found.length && (wanted.trim() ? 'No office file has that name.' : 'No office files yet.')}
    >
      {found.map(({ id, title, docType: type }) => (
        <MenuRow key={id} picture={<DocTypeIcon type={type} size={16} />} label={title || 'Untitled'} onClick={() => onPick(id)} />
      ))}
      <FurtherChoices count={fitting.length - found.length} />
    </ChoiceList>
  )
}
