// What a proposed widget will look like on the desk.

import type { BuildSuggestion } from '../../../../../shared/assistant/deskBuild.ts'
import { isObject, parseJson } from '../../../../../shared/records/common.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Chip } from '../../../lib/kit/Chip.tsx'
import styles from './ai.module.css'
import { docOutlineLines, type OutlineLine } from './outline.ts'

const MOST = 6
const WEB = new Set(['webview', 'pdf', 'gdoc', 'gsheet', 'gslide', 'email'])
const objects = (value: unknown) => (Array.isArray(value) ? value.filter(isObject) : [])
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const Empty = ({ what }: { what: string }) => <p className={styles.nothing}>{what}</p>

const optionsOf = (field: Record<string, unknown>) => objects(isObject(field.config) ? field.config.options : null).slice(0, MOST)
const Options = ({ options }: { options: readonly Record<string, unknown>[] }) => (
  <span className={styles.options}>
    {options.map((option) => (
      <Chip key={textOf(option.id) || textOf(option.label)} tint={textOf(option.color) || undefined}>
        {textOf(option.label)}
      </Chip>
    ))}
  </span>
)

function TablePreview({ schema }: { schema: unknown }) {
  const columns = objects(isObject(schema) ? schema.columns : null)
  if (!columns.length) return <Empty what="No columns configured — this would arrive as an empty grid." />
  const shown = columns.slice(0, MOST)
  const rows = objects(isObject(schema) ? schema.rows : null).slice(0, 2)
  const cell = (row: Record<string, unknown> | undefined, column: Record<string, unknown>) =>
    String(row?.[textOf(column.label)] ?? row?.[textOf(column.id)] ?? '')
  return (
    <>
      <table className={styles.grid}>
        <thead>
          <tr>
            {shown.map((column) => (
              <th key={textOf(column.id) || textOf(column.label)}>
                {textOf(column.label)}
                <small>{textOf(column.type)}</small>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {[0, 1].map((row) => (
            <tr key={row}>
              {shown.map((column) => (
                <td key={textOf(column.id) || textOf(column.label)}>{cell(rows[row], column)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      {columns.length > MOST && <small>+{columns.length - MOST} more columns</small>}
      {columns
        .filter((column) => optionsOf(column).length)
        .slice(0, 2)
        .map((column) => (
          <p key={textOf(column.label)} className={styles.line}>
            {textOf(column.label)}: <Options options={optionsOf(column)} />
          </p>
        ))}
    </>
  )
}

export const Outline = ({ lines }: { lines: readonly OutlineLine[] }) => (
  <ul className={styles.outline}>
    {lines.map(({ kind, text }, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: lines have no ids
      <li key={index} data-kind={kind.startsWith('h') ? 'heading' : kind}>
        {text}
      </li>
    ))}
  </ul>
)

function contentPreview(suggestion: BuildSuggestion) {
  const { kind } = suggestion
  const content = textOf(suggestion.content)
  if (kind === 'table') return <TablePreview schema={suggestion.tableSchema} />
  if (kind === 'page') {
    const lines = docOutlineLines(suggestion.pageContent)
    return lines.length ? <Outline lines={lines} /> : <Empty what="No content configured — this would arrive as a blank page." />
  }
  if (kind === 'field') {
    const field = suggestion.fieldDef
    if (!isObject(field)) return <Empty what="No field type configured — this would arrive unset." />
    return (
      <p className={styles.line}>
        <b>{textOf(field.label)}</b> {textOf(field.type)} <Options options={optionsOf(field)} />
      </p>
    )
  }
  if (WEB.has(kind)) {
    if (!content) return <Empty what="No URL configured — you would have to paste one." />
    const address = URL.parse(content)
    const path = address && address.pathname !== '/' ? address.pathname + address.search : ''
    return (
      <p className={styles.line}>
        <SymbolIcon name="link" size={14} /> {address ? address.host.replace(/^www\./, '') + path : content}
      </p>
    )
  }
  if (kind === 'timer') {
    const stored = parseJson(content)
    const seconds = isObject(stored) ? stored.targetSec : null
    return typeof seconds === 'number' ? <p>{Math.round(seconds / 60)} min</p> : <Empty what="No duration configured." />
  }
  if (kind === 'color' && content) {
    return (
      <p className={styles.line}>
        <i className={styles.swatch} style={{ background: content }} /> {content}
      </p>
    )
  }
  return content.trim() ? <p className={styles.text}>{content}</p> : null
}

export function SuggestionPreview({ suggestion }: { suggestion: BuildSuggestion }) {
  const preview = contentPreview(suggestion)
  return preview && <div className={styles.preview}>{preview}</div>
}
