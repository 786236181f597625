// The documents that were worked on last.
import { useEffect } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { sourceLook } from '../../assistant/index.ts'
import { formatMoment } from '../../lib/dates.ts'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { Table } from '../../lib/kit/Table.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { DocTypeIcon } from '../../lib/services/DocTypeIcon.tsx'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { lookOfHit } from '../search/hitLook.ts'
import styles from './lists.module.css'

const MOST_RECENT = 50

function Row({ id, title, docType, widgetKind, updatedAt }: DocumentMeta) {
  const open = () => useViewStore.getState().goDocument(id)
  const type = widgetKind ?? docType
  const { icon, place } = sourceLook(type)
  const { tone } = lookOfHit({ type: widgetKind ? 'widget' : 'document', widgetKind, docType })
  return (
    <tr onClick={open}>
      <td>
        <button type="button" className={styles.name} style={toneStyle(tone)} onClick={open}>
          <DocTypeIcon type={type} size={20} fallback={icon} />
          <span>
            <b>{title || 'Untitled'}</b>
          </span>
        </button>
      </td>
      <td>{place}</td>
      <td>{formatMoment(updatedAt)}</td>
    </tr>
  )
}

export default function RecentView() {
  const list = useDocumentsStore((state) => state.list)
  useEffect(() => {
    useDocumentsStore
      .getState()
      .refresh()
      .catch(() => {})
  }, [])
  const recent = [...list].sort((a, b) => b.updatedAt - a.updatedAt).slice(0, MOST_RECENT)
  return (
    <div className={styles.page} data-testid="recent-screen">
      <PageHeader title="Recent" subtitle="The documents you last opened, newest first" />
      {recent.length ? (
        <div className={styles.paper}>
          <Table>
            <thead>
              <tr>
                <th>Name</th>
                <th>Type</th>
                <th>Last opened</th>
              </tr>
            </thead>
            <tbody>
              {recent.map((document) => (
                <Row key={document.id} {...document} />
              ))}
            </tbody>
          </Table>
        </div>
      ) : (
        <EmptyState icon="schedule" title="Nothing here yet" className={styles.empty}>
          Open or create a document and it will show up here so you can jump back to it quickly.
        </EmptyState>
      )}
    </div>
  )
}
