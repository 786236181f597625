// One document of the hub: opened by a press, dragged onto a desk.
import type { DragEvent } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { writeDocumentDrag } from '../../lib/services/dragTypes.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { DocFiledInChip } from '../index.ts'
import { useCollaborate } from './collaborate.ts'
import styles from './DocumentsView.module.css'
import { EditedAgo } from './EditedAgo.tsx'
import { faceOf } from './kinds.ts'

/** These come in one after the other; what scrolling brings is simply there. */
const FIRST = 12

interface DocumentCardProps {
  document: DocumentMeta
  index: number
  onOpen: (id: string) => void
  onFault: (sentence: string) => void
}

export function DocumentCard({ document, index, onOpen, onFault }: DocumentCardProps) {
  const { id, docType, title, updatedAt } = document
  const { icon, tone } = faceOf(docType)
  const collaborate = useCollaborate(onFault)
  const onDragStart = (event: DragEvent) => writeDocumentDrag(event.dataTransfer, { documentId: id, docType, title: title || 'Untitled' })
  return (
    <article
      className={styles.card}
      style={index < FIRST ? { animationDelay: `${35 * index}ms` } : { animation: 'none' }}
      data-testid="doc-recent-card"
      draggable
      onDragStart={onDragStart}
    >
      <button type="button" className={styles.open} onClick={() => onOpen(id)}>
        <span className={styles.tile} style={{ color: `var(--tone-${tone})` }}>
          <SymbolIcon name={icon} size={20} />
        </span>
        <span className={styles.words}>
          <b>{title || 'Untitled'}</b>
          <small>
            Edited <EditedAgo time={updatedAt} />
          </small>
        </span>
      </button>
      <DocFiledInChip documentId={id} compact className={styles.filed} />
      <span className={styles.tools}>
        <IconButton
          icon="group_add"
          label="Collaborate (share live)"
          aria-description={title}
          small
          data-testid="doc-collaborate"
          onClick={() => collaborate(id)}
        />
        <IconButton
          icon="delete"
          label="Move to trash (recoverable below)"
          aria-description={title}
          small
          onClick={() =>
            useDocumentsStore
              .getState()
              .remove(id)
              .catch(() => onFault('The document could not be moved to the trash.'))
          }
        />
      </span>
    </article>
  )
}
