// Two lists to choose from: a work widget from any desk or from Files, and an office document.
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { DOC_TYPES, type DocType, type DocumentMeta } from '../../../../shared/records/document.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { isStandaloneWidgetKind } from '../../../../shared/widgetFileTypes.ts'
import { api } from '../../lib/api/index.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { Row } from '../../lib/kit/Row.tsx'
import { SectionLabel } from '../../lib/kit/SectionLabel.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { takeFirst } from '../../lib/kit/takeFirst.ts'
import { findWords } from '../../lib/page/FindField.tsx'
import { DocTypeIcon } from '../../lib/services/DocTypeIcon.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { docTypeOfKind } from '../../lib/widgetFrame/bodyHelpers.ts'
import { findWidgetKind, widgetName } from '../../lib/widgetKinds.ts'
import { messageOf } from '../store/browser.ts'
import { documentIcon } from '../store/kinds.ts'
import styles from './pickers.module.css'

interface Group {
  id: string
  title: string
  widgets: readonly Widget[]
}

const labelOf = ({ kind }: Widget) => findWidgetKind(kind)?.label ?? kind

async function loadWidgets(): Promise<Group[]> {
  const [nodes, files] = await Promise.all([api.nodes.list(), api.widgetFiles.list()])
  const desks = nodes.filter(({ kind, archived }) => kind === 'task' && !archived)
  const placements = files.length ? await api.widgetFiles.placements(files.map(({ id }) => id)) : {}
  // One question for all: of thousands of desks most may be empty.
  const counts = await api.widgets.countsByTask(desks.map(({ id }) => id))
  const groups = await Promise.all(
    desks
      .filter(({ id }) => counts[id])
      .map(async ({ id, title }) => {
        const widgets = await api.widgets.listByTask(id)
        return {
          id,
          title: title || 'Untitled desk',
          widgets: widgets.filter(({ kind, archived }) => !archived && isStandaloneWidgetKind(kind)),
        }
      }),
  )
  const unplaced = files.filter(({ id, trashed }) => !trashed && !placements[id]?.length).map((file) => widgetFromWidgetFile(file))
  return unplaced.length ? [{ id: '', title: 'In Files (on no desk)', widgets: unplaced }, ...groups] : groups
}

/** A desk whose name matches keeps everything on it. */
function matching(groups: readonly Group[], query: string): Group[] {
  const has = findWords(query)
  return groups.flatMap((group) => {
    if (has(group.title)) return [group]
    const widgets = group.widgets.filter((widget) => has(widgetName(widget)) || has(widget.kind))
    return widgets.length ? [{ ...group, widgets }] : []
  })
}

interface FrameProps {
  title: string
  placeholder: string
  query: string
  onQuery: (query: string) => void
  onClose: () => void
  children: ReactNode
}
const PickerFrame = ({ title, placeholder, query, onQuery, onClose, children }: FrameProps) => (
  <Dialog title={title} width={600} z={260} onClose={onClose} corner={<IconButton icon="close" label="Close" onClick={onClose} />}>
    <input
      autoFocus
      type="search"
      className={join('zv-field', styles.field)}
      aria-label={placeholder}
      placeholder={placeholder}
      value={query}
      onChange={(event) => onQuery(event.target.value)}
      onKeyDown={takeFirst}
    />
    <div className={styles.list}>{children}</div>
  </Dialog>
)

export function WorkWidgetPickerDialog({ onPick, onClose }: { onPick: (widgetId: string) => void; onClose: () => void }) {
  const [groups, setGroups] = useState<readonly Group[] | null>(null)
  const [fault, setFault] = useState('')
  const [query, setQuery] = useState('')
  useEffect(() => void loadWidgets().then(setGroups, (error: unknown) => setFault(messageOf(error))), [])
  const shown = useMemo(() => matching(groups ?? [], query), [groups, query])
  const said =
    fault ||
    (!groups
      ? 'Loading desks…'
      : !groups.some(({ widgets }) => widgets.length)
        ? 'No work widgets on any desk yet. Add a work widget to a desk first, then embed it here.'
        : !shown.length && 'Nothing matches that search.')
  return (
    <PickerFrame title="Work widget from a desk" placeholder="Search work widgets or desks…" {...{ query, onClose }} onQuery={setQuery}>
      {said ? (
        <p className={styles.said}>{said}</p>
      ) : (
        shown.map(({ id, title, widgets }) => (
          <section key={id}>
            <SectionLabel>{title}</SectionLabel>
            {!widgets.length && !query.trim() && <p className={styles.said}>No embeddable work widgets on this desk.</p>}
            {widgets.map((widget) => (
              <Row
                key={widget.id}
                icon={findWidgetKind(widget.kind)?.icon ?? 'widgets'}
                tone={findWidgetKind(widget.kind)?.tone}
                label={widgetName(widget)}
                end={labelOf(widget)}
                onClick={() => onPick(widget.id)}
              />
            ))}
          </section>
        ))
      )}
    </PickerFrame>
  )
}

const OFFICE = DOC_TYPES.filter((type) => type !== 'widget')
const PLURALS: Readonly<Record<DocType, string>> = {
  doc: 'Documents',
  sheet: 'Spreadsheets',
  slides: 'Presentations',
  map: 'Diagrams',
  design: 'Designs',
  draw: 'Drawings',
  widget: 'Work widgets',
}

export interface OfficeFilePickerProps {
  title?: string
  onlyType?: DocType
  onPick: (document: { id: string; docType: DocType; title: string }) => void
  onClose: () => void
}

export function OfficeFilePickerDialog({ title = 'Choose an office file', onlyType, onPick, onClose }: OfficeFilePickerProps) {
  const [documents, setDocuments] = useState<readonly DocumentMeta[] | null>(null)
  const [type, setType] = useState<DocType | 'all'>(onlyType ?? 'all')
  const [query, setQuery] = useState('')
  useEffect(() => {
    api.documents.list().then(
      (list) => setDocuments(list.filter(({ docType }) => docType !== 'widget' && (!onlyType || docType === onlyType))),
      () => setDocuments([]),
    )
  }, [onlyType])
  const isSought = findWords(query)
  const shown = (documents ?? []).filter(({ docType, title: name }) => (type === 'all' || docType === type) && isSought(name))
  const onDesk = useWidgetStore((state) => state.widgets)
  const here = shown.filter(({ id }) => onDesk.some(({ kind, content }) => docTypeOfKind(kind) && content.trim() === id))
  const others = shown.filter((document) => !here.includes(document))
  const row = ({ id, docType, title: name }: DocumentMeta) => (
    <Row
      key={id}
      lead={<DocTypeIcon type={docType} size={18} fallback={documentIcon(docType)} />}
      label={name || 'Untitled'}
      end={PLURALS[docType].slice(0, -1)}
      onClick={() => onPick({ id, docType, title: name })}
    />
  )
  return (
    <PickerFrame title={title} placeholder="Search office files" {...{ query, onClose }} onQuery={setQuery}>
      {!onlyType && (
        <Segmented
          label="Type"
          value={type}
          options={[{ value: 'all', label: 'All' }, ...OFFICE.map((value) => ({ value, label: PLURALS[value] }))]}
          onChange={setType}
          className={styles.types}
        />
      )}
      {!documents && <p className={styles.said}>Loading…</p>}
      {documents && !shown.length && <p className={styles.said}>{documents.length ? 'No office files match.' : 'No office files yet.'}</p>}
      {here.length > 0 && <SectionLabel>On this desk</SectionLabel>}
      {here.map(row)}
      {here.length > 0 && others.length > 0 && <SectionLabel>All office files</SectionLabel>}
      {others.map(row)}
    </PickerFrame>
  )
}
