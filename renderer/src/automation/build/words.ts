import type { AppFieldType, ComponentType } from '../../../../shared/automation/apps.ts'
import type { SelectOption } from '../../lib/kit/Field.tsx'

/** The parts of an application, in the order in which they are offered. */
export const PARTS: readonly { type: ComponentType; label: string; icon: string }[] = [
  { type: 'heading', label: 'Heading', icon: 'title' },
  { type: 'text', label: 'Text', icon: 'notes' },
  { type: 'field', label: 'Input field', icon: 'input' },
  { type: 'button', label: 'Button', icon: 'smart_button' },
  { type: 'divider', label: 'Divider', icon: 'horizontal_rule' },
]
export const FIELD_KINDS: readonly SelectOption<AppFieldType>[] = [
  { value: 'text', label: 'Text' },
  { value: 'number', label: 'Number' },
  { value: 'select', label: 'Select' },
  { value: 'checkbox', label: 'Checkbox' },
  { value: 'date', label: 'Date' },
]
