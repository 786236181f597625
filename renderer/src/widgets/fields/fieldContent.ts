// The stored content of a field widget.
import { defaultFieldConfig, emptyFieldValue, FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { FieldType, TableColumn } from '../../../../shared/records/table.ts'

/** Without a definition no field has been made yet. */
export interface FieldContent {
  def?: TableColumn
  value?: unknown
}

export const labelOfType = (type: string): string => FIELD_TYPE_CHOICES.find((choice) => choice.type === type)?.label ?? 'Field'
export const iconOfType = (type: string): string => FIELD_TYPE_CHOICES.find((choice) => choice.type === type)?.icon ?? 'tune'

export function readField(content: string): FieldContent {
  const stored = parseJson(content)
  if (!isObject(stored) || !isObject(stored.def) || typeof stored.def.type !== 'string') return {}
  const { id, label, config } = stored.def
  // A type of a newer version stays what it is: it is shown as such, not offered to be chosen anew.
  const type = stored.def.type as FieldType
  return {
    ...stored,
    def: {
      id: typeof id === 'string' ? id : 'f1',
      type,
      label: typeof label === 'string' ? label : '',
      config: isObject(config) ? config : defaultFieldConfig(type),
    },
  }
}

export const newField = (type: FieldType): FieldContent & { def: TableColumn } => ({
  def: { id: 'f1', type, label: labelOfType(type), config: defaultFieldConfig(type) },
  value: emptyFieldValue(type),
})
