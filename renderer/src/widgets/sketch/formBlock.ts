// A small form that the user lays out himself.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'

export const FIELD_TYPES = {
  heading: { label: 'Heading', icon: 'title', w: 240, h: 32 },
  divider: { label: 'Divider', icon: 'horizontal_rule', w: 260, h: 24 },
  text: { label: 'Text', icon: 'short_text', w: 220, h: 56 },
  number: { label: 'Number', icon: 'tag', w: 140, h: 56 },
  date: { label: 'Date', icon: 'event', w: 160, h: 56 },
  email: { label: 'Email', icon: 'mail', w: 220, h: 56 },
  url: { label: 'Link', icon: 'link', w: 220, h: 56 },
  textarea: { label: 'Long text', icon: 'subject', w: 260, h: 110 },
  select: { label: 'Choice', icon: 'arrow_drop_down', w: 200, h: 56 },
  checkbox: { label: 'Check box', icon: 'check_box', w: 180, h: 32 },
} as const
export type FieldType = keyof typeof FIELD_TYPES

export interface CustomBlockField {
  id: string
  type: FieldType
  label: string
  x: number
  y: number
  w: number
  h: number
  options?: string[]
  required?: boolean
  value?: string | boolean
}
export interface CustomBlockContent {
  title: string
  fields: CustomBlockField[]
}
export interface CustomBlockTemplate {
  id: string
  name: string
  data: CustomBlockContent
}

const whole = (value: unknown, least: number, otherwise = least) =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(least, Math.round(value)) : otherwise

function readField(given: unknown): CustomBlockField[] {
  if (!isObject(given) || typeof given.type !== 'string' || !Object.hasOwn(FIELD_TYPES, given.type)) return []
  const type = given.type as FieldType
  const { id, label, x, y, w, h, options, required, value } = given
  return [
    {
      id: typeof id === 'string' ? id : crypto.randomUUID(),
      type,
      label: typeof label === 'string' ? label : '',
      x: whole(x, 0),
      y: whole(y, 0),
      w: whole(w, 60, FIELD_TYPES[type].w),
      h: whole(h, 24, FIELD_TYPES[type].h),
      ...(Array.isArray(options) && { options: options.map(String) }),
      ...(required === true && { required }),
      ...((typeof value === 'string' || typeof value === 'boolean') && { value }),
    },
  ]
}
function readBlock(stored: unknown): CustomBlockContent {
  const { title, fields } = isObject(stored) ? stored : {}
  return { title: typeof title === 'string' ? title : '', fields: Array.isArray(fields) ? fields.flatMap(readField) : [] }
}
export const readCustomBlock = (content: string): CustomBlockContent => readBlock(parseJson(content))

export function newField(type: FieldType, before: number): CustomBlockField {
  const { label, w, h } = FIELD_TYPES[type]
  return {
    id: crypto.randomUUID(),
    type,
    label: { heading: 'Section heading', divider: '' }[type as string] ?? label,
    x: 16 + (before % 3) * 16,
    y: 16 + before * 14,
    w,
    h,
    ...(type === 'select' && { options: ['Option 1', 'Option 2'] }),
  }
}

export const readOptions = (text: string): string[] =>
  text
    .split(',')
    .map((option) => option.trim())
    .filter(Boolean)

/** The layout alone: names of its own, and nothing filled in. */
export const fromTemplate = ({ title, fields }: CustomBlockContent): CustomBlockContent => ({
  title,
  fields: fields.map(({ value: _, ...field }) => ({ ...field, id: crypto.randomUUID() })),
})

const KEY = 'zv.customBlock.templates'
const watchers = new Set<() => void>()
let templates: readonly CustomBlockTemplate[] | undefined

export function readTemplates(): readonly CustomBlockTemplate[] {
  if (templates) return templates
  const stored = readStored(KEY)
  const read = (given: unknown) =>
    isObject(given) && typeof given.id === 'string' ? [{ id: given.id, name: String(given.name), data: readBlock(given.data) }] : []
  templates = Array.isArray(stored) ? stored.flatMap(read) : []
  return templates
}
export function saveTemplates(next: readonly CustomBlockTemplate[]): void {
  templates = next
  writeStored(KEY, next)
  for (const run of watchers) run()
}
export function watchTemplates(run: () => void): () => void {
  watchers.add(run)
  return () => void watchers.delete(run)
}
