// Chooses a document, or a work widget that lives in Files.
import { useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { findNamed } from '../../lib/page/FindField.tsx'
import { DocTypeIcon } from '../../lib/services/DocTypeIcon.tsx'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { documentLook } from '../cards/documentLook.ts'
import { Picker, type PickerProps } from './Picker.tsx'
import { useAnswer } from './useAnswer.ts'

const MOST = 40

function newestOf<T extends { title: string; updatedAt: number }>(list: readonly T[], query: string): T[] {
  const newest = list.toSorted((a, b) => b.updatedAt - a.updatedAt)
  return findNamed(newest, query, ({ title }) => title).slice(0, MOST)
}

export default function DocumentPicker({ answer }: PickerProps) {
  const [query, setQuery] = useState('')
  const list = useAnswer('all', () => api.documents.list())
  const documents = (list ?? []).filter(({ archived, docType }) => !archived && docType !== 'widget')
  const found = newestOf(documents, query)
  const none = documents.length ? 'Nothing matches.' : 'No documents yet.'
  return (
    <Picker
      label="Choose a document"
      title="Which document?"
      search={{ placeholder: 'Search documents…', value: query, onChange: setQuery }}
      said={list === undefined ? 'Loading documents…' : !found.length && none}
      onCancel={() => answer(null)}
    >
      {found.map(({ id, title, docType }) => (
        <Row
          key={id}
          lead={<DocTypeIcon type={docType} size={18} fallback={documentLook(docType).icon} />}
          label={title || 'Untitled'}
          end={documentLook(docType).label}
          onClick={() => answer({ documentId: id, documentTitle: title })}
        />
      ))}
    </Picker>
  )
}

export function WidgetFilePicker({ answer }: PickerProps) {
  const [query, setQuery] = useState('')
  const list = useAnswer('all', () => api.widgetFiles.list())
  const files = (list ?? []).filter(({ trashed }) => !trashed)
  const found = newestOf(files, query)
  const none = files.length ? 'Nothing matches.' : 'No work widgets in Files yet. Drag one here from the side menu.'
  return (
    <Picker
      label="Choose a work widget"
      title="Which work widget?"
      search={{ placeholder: 'Search work widgets…', value: query, onChange: setQuery }}
      said={list === undefined ? 'Loading work widgets…' : !found.length && none}
      onCancel={() => answer(null)}
    >
      {found.map(({ id, title, kind }) => {
        const entry = findWidgetKind(kind)
        return (
          <Row
            key={id}
            icon={entry?.icon ?? 'widgets'}
            tone={entry?.tone}
            label={title || 'Untitled'}
            end={entry?.label ?? kind}
            onClick={() => answer({ widgetFileId: id })}
          />
        )
      })}
    </Picker>
  )
}
