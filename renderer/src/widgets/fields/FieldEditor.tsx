// One typed value, shown and changed: picks the editor of the field's type and hands it a value in its stored form.
import type { TableColumn } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { AttachmentEditor } from './AttachmentEditor.tsx'
import { DocRefEditor } from './documents.tsx'
import { FieldRunButton } from './FieldRunButton.tsx'
import type { FieldEditorProps } from './fieldProps.ts'
import styles from './fields.module.css'
import { RelationEditor } from './relations.tsx'
import { MultiSelectEditor, SingleSelectEditor } from './SelectEditors.tsx'
import { DateEditor, LongTextEditor, NumberEditor, ShortTextEditor } from './TextEditors.tsx'

const asText = (value: unknown) => (value == null ? '' : String(value))
const asNumber = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null)
const asIds = (value: unknown) => (Array.isArray(value) ? value.map(String) : [])

export function FieldEditor({ def: given, value, ...rest }: FieldEditorProps) {
  const def: TableColumn = given.config ? given : { ...given, config: {} }
  switch (def.type) {
    case 'text-short':
      return <ShortTextEditor def={def} value={asText(value)} {...rest} />
    case 'text-long':
    case 'text-rich':
      return <LongTextEditor def={def} value={asText(value)} {...rest} />
    case 'number':
      return <NumberEditor def={def} value={asNumber(value)} {...rest} />
    case 'checkbox':
      return <Check checked={!!value} label={def.config.label} aria-label={def.label} onChange={rest.onCommit} />
    case 'single-select':
      return <SingleSelectEditor def={def} value={value ? String(value) : null} {...rest} />
    case 'multi-select':
      return <MultiSelectEditor def={def} value={asIds(value)} {...rest} />
    case 'date':
      return <DateEditor def={def} value={asNumber(value)} {...rest} />
    case 'attachment':
      return <AttachmentEditor def={def} value={asIds(value)} {...rest} />
    case 'button':
      return <FieldRunButton config={def.config} variant={rest.variant} />
    case 'relation':
      return <RelationEditor def={def} value={asIds(value)} {...rest} />
    case 'doc-ref':
      return <DocRefEditor def={def} value={asIds(value)} {...rest} />
    default:
      return <UnknownField type={def.type} />
  }
}

const UnknownField = ({ type }: { type: string }) => (
  <span className={styles.quiet}>
    <SymbolIcon name="help" size={14} /> This field cannot be shown here ({type}).
  </span>
)
