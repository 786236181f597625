// A small application that the user puts together from a few kinds of parts.
import { isObject } from '../records/common.ts'
import type { Table, TableColumn } from '../records/table.ts'

export const COMPONENT_TYPES = ['heading', 'text', 'field', 'button', 'divider'] as const
export type ComponentType = (typeof COMPONENT_TYPES)[number]
export const APP_FIELD_TYPES = ['text', 'number', 'select', 'checkbox', 'date'] as const
export type AppFieldType = (typeof APP_FIELD_TYPES)[number]

export interface ButtonAction {
  kind: 'none' | 'link'
  url?: string
}
export interface AppComponent {
  id: string
  /** One of `COMPONENT_TYPES`; a later version may know more. */
  type: string
  label?: string
  text?: string
  fieldType?: AppFieldType
  placeholder?: string
  options?: string[]
  action?: ButtonAction
}
export interface App {
  id: string
  name: string
  icon: string
  components: AppComponent[]
  createdAt: number
  updatedAt: number
}
export type AppDraft = Partial<Pick<App, 'name' | 'icon' | 'components'>>

const STARTS: Record<ComponentType, Omit<AppComponent, 'id' | 'type'>> = {
  heading: { label: 'Heading' },
  text: { text: 'Some text.' },
  field: { label: 'Field', fieldType: 'text', placeholder: '' },
  button: { label: 'Button', action: { kind: 'none' } },
  divider: {},
}
export const newComponent = (type: ComponentType): AppComponent => ({
  id: `c-${Math.random().toString(36).slice(2, 9).padEnd(7, '0')}`,
  type,
  ...structuredClone(STARTS[type]),
})

export const readComponents = (value: unknown): AppComponent[] =>
  Array.isArray(value) ? value.filter((one): one is AppComponent => isObject(one)) : []

const FIELD_OF: Partial<Record<TableColumn['type'], AppFieldType>> = {
  number: 'number',
  checkbox: 'checkbox',
  date: 'date',
  'single-select': 'select',
}

/** A first application from a table: its title, and an input for each column. */
export const componentsOfTable = ({ title, schema }: Pick<Table, 'title' | 'schema'>): AppComponent[] => [
  { ...newComponent('heading'), label: title || 'Untitled table' },
  ...schema.columns.map(({ type, label, config }): AppComponent => {
    const options = type === 'single-select' ? (config.options ?? []).map((option) => option.label) : undefined
    return { ...newComponent('field'), label, fieldType: FIELD_OF[type] ?? 'text', ...(options && { options }) }
  }),
]
