// The documents the user changed last.

import { useEffect } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { useNow } from '../../focusLists/index.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { HomeSize } from '../types.ts'
import { documentLook } from './documentLook.ts'
import { Empty, HomeCard } from './HomeCard.tsx'
import { PlaceRow, Rows } from './PlaceRow.tsx'

export function ContinueCard({ size = 'lg' }: { size?: HomeSize }) {
  const { list, loadingList, refresh } = useDocumentsStore()
  const now = useNow()
  useEffect(() => {
    refresh().catch(() => {})
  }, [refresh])
  // What one writes in comes before timers and lists, which change by themselves.
  const isWidget = (document: DocumentMeta) => Number(document.docType === 'widget')
  const recent = list
    .filter(({ archived }) => !archived)
    .sort((a, b) => isWidget(a) - isWidget(b) || b.updatedAt - a.updatedAt)
    .slice(0, size === 'md' ? 2 : 4)
  const view = useViewStore.getState()
  const all = hasScreen('documents') ? { label: 'All documents', run: view.goDocuments } : undefined
  return (
    <HomeCard title="Continue where you left off" icon="history" tone="indigo" action={all}>
      {recent.length > 0 ? (
        <Rows>
          {recent.map((document) => {
            const { icon, tone, label } = documentLook(document.docType, document.widgetKind)
            return (
              <PlaceRow
                key={document.id}
                icon={icon}
                tone={tone}
                title={document.title || 'Untitled'}
                detail={`${label}, edited ${formatTimeAgo(document.updatedAt, now)}`}
                onClick={() => view.goDocument(document.id)}
              />
            )
          })}
        </Rows>
      ) : (
        !loadingList && <Empty>Nothing to pick up yet. Create a document and it will wait for you here.</Empty>
      )}
    </HomeCard>
  )
}
