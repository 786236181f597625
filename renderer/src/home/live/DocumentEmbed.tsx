// One document, to be read and edited in place.
import { useMemo } from 'react'
import type { Document } from '../../../../shared/records/document.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { OfficeDocWidget } from '../../documents/index.ts'
import { api } from '../../lib/api/index.ts'
import { PresentationContext } from '../../lib/widgetFrame/surroundings.ts'
import { useEmbedded } from './DeskObjectEmbed.tsx'
import { EmbedEmptyState, EmbedLoading, LiveCard } from './EmbedEmptyState.tsx'
import styles from './live.module.css'
import { useAnswer } from './useAnswer.ts'

/** Stands for a widget that hosts the document, and is stored nowhere. */
const hostOf = ({ id, docType, title, createdAt, updatedAt }: Omit<Document, 'body' | 'bodyRev'>): Widget => ({
  ...{ id: `dashboard-doc-${id}`, taskId: '', kind: docType, title, content: id },
  ...{ x: 0, y: 0, width: 640, height: 420, zIndex: 0, color: null, status: null },
  ...{ pinned: false, pinnedScreenX: null, pinnedScreenY: null, pinnedZone: null, parentSectionId: null, layout: null },
  ...{ sourceAppId: null, mode: null, livingQuery: null, livingGeneratedAt: null, livingPaused: false },
  ...{ createdAt, updatedAt, archived: false, syncGroupId: null },
})

interface Props {
  documentId: string | null
  documentTitle: string | null
  onChoose?: () => unknown
}

export function DocumentEmbed({ documentId, documentTitle, onChoose }: Props) {
  const document = useAnswer(documentId, (id) => api.documents.get(id))
  const host = useMemo(() => document && hostOf(document), [document])
  const embedded = useEmbedded()
  if (!documentId) {
    const hint = 'Pick a document, spreadsheet, deck, design, drawing or diagram to edit here.'
    return <EmbedEmptyState icon="description" title="No document chosen" hint={hint} action="Choose a document" onChoose={onChoose} />
  }
  if (document === undefined) return <EmbedLoading />
  const again = { action: 'Choose another', onChoose }
  if (!document || !host) {
    const title = documentTitle ? `"${documentTitle}" is unavailable` : 'Document unavailable'
    return <EmbedEmptyState icon="link_off" title={title} hint="It may have been deleted." {...again} />
  }
  if (document.docType === 'widget') {
    const title = `"${document.title || 'Untitled'}" can't be edited here`
    return <EmbedEmptyState icon="block" title={title} hint="Open it from Documents instead." {...again} />
  }
  return (
    <LiveCard>
      <div className={styles.body}>
        <PresentationContext value={embedded}>
          {/* Another document gets an editor of its own, and this one keeps what was typed last. */}
          <OfficeDocWidget key={host.id} widget={host} inline />
        </PresentationContext>
      </div>
    </LiveCard>
  )
}
