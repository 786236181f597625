// The types a table column can have: how they are named, and what a new column and an empty cell hold.
import { type ColumnConfig, FIELD_TYPES, type FieldType } from './records/table.ts'

interface FieldTypeEntry {
  label: string
  icon: string
  config: () => ColumnConfig
  empty: () => unknown
}

const noConfig = () => ({})
const nothing = () => null
const noText = () => ''
const emptyList = () => []

const ENTRIES: Record<FieldType, FieldTypeEntry> = {
  'text-short': { label: 'Short text', icon: 'short_text', config: noConfig, empty: noText },
  'text-long': { label: 'Long text', icon: 'subject', config: noConfig, empty: noText },
  'text-rich': { label: 'Rich text', icon: 'format_paragraph', config: noConfig, empty: noText },
  number: { label: 'Number', icon: 'numbers', config: noConfig, empty: nothing },
  checkbox: { label: 'Checkbox', icon: 'check_box', config: noConfig, empty: () => false },
  'single-select': { label: 'Single select', icon: 'radio_button_checked', config: () => ({ options: [] }), empty: nothing },
  'multi-select': { label: 'Multi-select', icon: 'checklist', config: () => ({ options: [] }), empty: emptyList },
  date: { label: 'Date', icon: 'calendar_today', config: () => ({ withTime: false }), empty: nothing },
  attachment: { label: 'Attachment', icon: 'attach_file', config: noConfig, empty: emptyList },
  button: { label: 'Button', icon: 'smart_button', config: () => ({ action: 'shell', payload: '', label: 'Run' }), empty: nothing },
  relation: {
    label: 'Related records',
    icon: 'link',
    config: () => ({ tableId: null, displayColumnId: null, multi: true }),
    empty: emptyList,
  },
  'doc-ref': { label: 'Office file', icon: 'description', config: () => ({ multi: true }), empty: emptyList },
}

export const FIELD_TYPE_CHOICES: readonly { type: FieldType; label: string; icon: string }[] = FIELD_TYPES.map((type) => ({
  type,
  label: ENTRIES[type].label,
  icon: ENTRIES[type].icon,
}))

const entryOf = (type: string): FieldTypeEntry | undefined => (isFieldType(type) ? ENTRIES[type] : undefined)

export function isFieldType(type: unknown): type is FieldType {
  return (FIELD_TYPES as readonly unknown[]).includes(type)
}

const REFERENCES: ReadonlySet<string> = new Set<FieldType>(['attachment', 'relation', 'doc-ref', 'button'])
/** Text can be written into it. The others refer to things, which no text brings back. */
export const takesText = ({ type }: { type: string }): boolean => !REFERENCES.has(type)

export function defaultFieldConfig(type: string): ColumnConfig {
  return entryOf(type)?.config() ?? {}
}

export function emptyFieldValue(type: string): unknown {
  return entryOf(type)?.empty() ?? null
}
