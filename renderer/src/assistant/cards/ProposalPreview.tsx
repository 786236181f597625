// What a proposal would make, small: a table's head, the first entries of a list, the beginning of a text.
import { type ReactNode, useEffect } from 'react'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { readableCellValue } from '../../../../shared/cellValues.ts'
import { contentToPlainText } from '../../../../shared/contentText/plainText.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { documentWord } from '../apply/documentWord.ts'
import { documentIcon } from './describe.ts'
import styles from './previews.module.css'
import { WritePreview } from './WritePreview.tsx'

const MOST = 4

const cellText = (value: unknown) => (Array.isArray(value) ? value.join(', ') : String(value ?? ''))
/** Rows by the labels of the columns, in whichever case the model wrote them. */
const cellOf = (row: Readonly<Record<string, unknown>>, label: string) =>
  cellText(Object.entries(row).find(([key]) => key.trim().toLowerCase() === label.trim().toLowerCase())?.[1])

function TableSketch({ columns, rows = [] }: { columns: readonly string[]; rows?: readonly Readonly<Record<string, unknown>>[] }) {
  if (!columns.length) return null
  const shown = columns.slice(0, MOST)
  const more = columns.length - shown.length
  return (
    <table className={styles.grid}>
      <thead>
        <tr>
          {shown.map((label, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two columns may share a name
            <th key={index}>
              {label}
              {more > 0 && index === shown.length - 1 && `  +${more}`}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.slice(0, MOST).map((row, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two rows may say the same
          <tr key={at}>
            {shown.map((label, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two columns may share a name
              <td key={index}>{cellOf(row, label)}</td>
            ))}
          </tr>
        ))}
        {!rows.length &&
          [0, 1].map((row) => (
            <tr key={row}>
              {shown.map((label, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two columns may share a name
                <td key={index} aria-label={`${label}, empty`}>
                  <i className={styles.placeholder} />
                </td>
              ))}
            </tr>
          ))}
        {rows.length > MOST && (
          <tr>
            <td colSpan={shown.length} className={styles.moreRows}>
              +{rows.length - MOST} more
            </td>
          </tr>
        )}
      </tbody>
    </table>
  )
}

function CellGrid({ cells }: { cells: Readonly<Record<string, unknown>> }) {
  const shown = Object.entries(cells).slice(0, MOST)
  if (!shown.length) return null
  return (
    <table className={styles.grid}>
      <thead>
        <tr>
          {shown.map(([column]) => (
            <th key={column}>{column}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        <tr>
          {shown.map(([column, value]) => (
            <td key={column}>{Array.isArray(value) ? value.join(', ') : String(value ?? '')}</td>
          ))}
        </tr>
      </tbody>
    </table>
  )
}

function Checklist({ items }: { items: readonly string[] }) {
  if (!items.length) return null
  return (
    <ul className={styles.checklist}>
      {items.slice(0, MOST).map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two entries may say the same
        <li key={index}>
          <i />
          {item}
        </li>
      ))}
      {items.length > MOST && <li className={styles.rest}>+{items.length - MOST} more</li>}
    </ul>
  )
}

const Page = ({ title, text }: { title?: string; text: string }) => (
  <div className={styles.page}>
    {title && <strong>{title}</strong>}
    <span className={styles.clamped}>{text}</span>
  </div>
)
const Named = ({ icon, title, detail }: { icon: string; title: string; detail?: string }) => (
  <div className={styles.named}>
    <SymbolIcon name={icon} size={16} />
    <span>{title}</span>
    {detail && <small>{detail}</small>}
  </div>
)

/** The row that cells are written into, by what stands first in it. */
function RowName({ tableId, rowId }: { tableId: string; rowId: string }) {
  const table = useTableStore(({ tables }) => tables[tableId])
  const row = useTableStore(({ rows }) => rows[tableId]?.find(({ id }) => id === rowId))
  useEffect(() => {
    const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
    Promise.all([ensureTableLoaded(tableId), ensureRowsLoaded(tableId)]).catch(() => {})
  }, [tableId])
  const name = table && row && table.schema.columns.map((column) => cellText(readableCellValue(column, row.cells[column.id]))).find(Boolean)
  return name ? <Named icon="table_rows" title={name} /> : null
}

const MARKDOWN_KINDS: ReadonlySet<string> = new Set(['markdown', 'page'])
function WidgetWrite({ widgetId, label, content, operation }: { widgetId: string; label: string; content: string; operation?: string }) {
  const kind = useWidgetStore((state) => state.widgets.find(({ id }) => id === widgetId)?.kind ?? '')
  const mode = operation === 'replace' ? 'replace' : 'append'
  return <WritePreview label={label} text={content} mode={mode} isMarkdown={MARKDOWN_KINDS.has(kind)} />
}

export function ProposalPreview({ proposal }: { proposal: ChatProposal }): ReactNode {
  switch (proposal.kind) {
    case 'create-table':
      return <TableSketch columns={proposal.columns.map(({ label }) => label)} rows={proposal.rows} />
    case 'add-table-row':
      return <CellGrid cells={proposal.cells} />
    case 'set-cell':
      return <RowName {...proposal} />
    case 'create-todo-list':
      return <Checklist items={proposal.items} />
    case 'create-page':
      return <Page text={contentToPlainText(proposal.content)} />
    case 'create-knowledge-entry':
      return (
        <div className={styles.page}>
          <span className={styles.clamped}>{proposal.body}</span>
          {!!proposal.tags?.length && <small>{proposal.tags.slice(0, 3).join(' · ')}</small>}
        </div>
      )
    case 'create-document':
    case 'generate-document':
      if (proposal.docType === 'sheet') return <TableSketch columns={['A', 'B', 'C']} />
      return <Named icon={documentIcon(proposal.docType)} title={proposal.title} detail={documentWord(proposal.docType)} />
    case 'create-widget-file': {
      const { widgetKind, items, columns, outline, text } = proposal
      if (widgetKind === 'task-list' && items?.length) return <Checklist items={items.map(({ title }) => title)} />
      if (widgetKind === 'table' && columns?.length) return <TableSketch columns={columns} />
      if (widgetKind === 'mindmap' && outline?.length) return <Checklist items={outline.map(({ label }) => label)} />
      return text ? <Page text={text} /> : null
    }
    case 'update-widget-file': {
      const { items, rows, text, label, operation } = proposal
      if (items?.length) return <Checklist items={items.map(({ title }) => title)} />
      if (rows?.length) return <Checklist items={rows.map((row) => row.join(' · '))} />
      return text ? <WritePreview label={label} text={text} mode={operation ?? 'append'} isMarkdown={false} /> : null
    }
    case 'create-task':
      return proposal.notes ? <Named icon="desk" title={proposal.notes} /> : null
    case 'update-widget': {
      const content = proposal.content?.trim() ?? ''
      if (!content && proposal.title === undefined) return null
      return content ? <WidgetWrite {...proposal} content={content} operation={proposal.operation ?? 'replace'} /> : null
    }
    case 'edit-document': {
      const { label, body, operation } = proposal
      return body ? <WritePreview label={label} text={body} mode={operation === 'replace' ? 'replace' : 'append'} isMarkdown /> : null
    }
    case 'create-widget': {
      const { widgetKind, title, content = '' } = proposal
      if (widgetKind === 'sticky') return <div className={styles.sticky}>{content || title || ''}</div>
      const isText = widgetKind === 'note' || widgetKind === 'markdown' || widgetKind === 'page'
      const text = widgetKind === 'page' ? contentToPlainText(content) : content
      return isText && text ? <Page text={text} /> : null
    }
    default:
      return null
  }
}
