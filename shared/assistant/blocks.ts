// Small controls inside a message; what the user taps becomes the next message.
import { cutText } from '../cutText.ts'
import { isObject } from '../records/common.ts'

export interface ChoiceOption {
  id: string
  label: string
  /** Name of a Material symbol. */
  icon?: string
  description?: string
}
export interface ChoicesBlock {
  type: 'choices'
  id: string
  prompt?: string
  /** Several may be chosen. */
  multi?: true
  options: ChoiceOption[]
}
export interface ScaleBlock {
  type: 'scale'
  id: string
  label: string
  min: number
  max: number
  minLabel?: string
  maxLabel?: string
}
export interface IconRowBlock {
  type: 'icon-row'
  items: { icon: string; label: string }[]
}
export interface CardsBlock {
  type: 'cards'
  items: { title: string; icon?: string; body?: string }[]
}
export type ChatUiBlock = ChoicesBlock | ScaleBlock | IconRowBlock | CardsBlock

export const MAX_BLOCKS = 6
export const MAX_ITEMS = 8
export const MAX_LABEL = 80
export const MAX_TEXT = 240
const MAX_ICON = 64
const WIDEST_SCALE = 100
/** A cut goes back to a space when one is this near. */
const WORD_REACH = 40

type Raw = Readonly<Record<string, unknown>>

export function clampBlockText(value: unknown, most: number): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
  if (text.length <= most) return text || null
  const start = cutText(text, most - 1)
  const space = start.lastIndexOf(' ')
  return `${(space > most - 1 - WORD_REACH ? start.slice(0, space) : start).trimEnd()}…`
}
/** `{ [key]: text }`, or nothing to spread. */
function optionalText<Key extends string>(key: Key, value: unknown, most: number): { [K in Key]?: string } {
  const text = clampBlockText(value, most)
  return (text === null ? {} : { [key]: text }) as { [K in Key]?: string }
}
const objectsOf = (value: unknown): Raw[] => (Array.isArray(value) ? value.slice(0, MAX_ITEMS).filter(isObject) : [])

export function sanitizeChoices(block: Raw, defaultId: string): ChoicesBlock | null {
  const options: ChoiceOption[] = []
  for (const option of objectsOf(block.options)) {
    const label = clampBlockText(option.label, MAX_LABEL)
    if (label === null) continue
    options.push({
      id: clampBlockText(option.id, MAX_LABEL) ?? `o${options.length + 1}`,
      label,
      ...optionalText('icon', option.icon, MAX_ICON),
      ...optionalText('description', option.description, MAX_TEXT),
    })
  }
  if (options.length < 2) return null
  return {
    type: 'choices',
    id: clampBlockText(block.id, MAX_LABEL) ?? defaultId,
    ...optionalText('prompt', block.prompt, MAX_TEXT),
    ...(block.multi === true && { multi: true }),
    options,
  }
}

export function sanitizeScale(block: Raw, defaultId: string): ScaleBlock | null {
  const label = clampBlockText(block.label, MAX_LABEL)
  if (label === null || !Number.isFinite(block.min) || !Number.isFinite(block.max)) return null
  const min = Math.round(Number(block.min))
  const max = Math.round(Number(block.max))
  if (max <= min || max - min > WIDEST_SCALE) return null
  return {
    type: 'scale',
    id: clampBlockText(block.id, MAX_LABEL) ?? defaultId,
    label,
    min,
    max,
    ...optionalText('minLabel', block.minLabel, MAX_LABEL),
    ...optionalText('maxLabel', block.maxLabel, MAX_LABEL),
  }
}

export function sanitizeIconRow(block: Raw): IconRowBlock | null {
  const items = objectsOf(block.items).flatMap((item) => {
    const icon = clampBlockText(item.icon, MAX_ICON)
    const label = clampBlockText(item.label, MAX_LABEL)
    return icon && label ? [{ icon, label }] : []
  })
  return items.length ? { type: 'icon-row', items } : null
}

export function sanitizeCards(block: Raw): CardsBlock | null {
  const items = objectsOf(block.items).flatMap((item) => {
    const title = clampBlockText(item.title, MAX_LABEL)
    return title ? [{ title, ...optionalText('icon', item.icon, MAX_ICON), ...optionalText('body', item.body, MAX_TEXT) }] : []
  })
  return items.length ? { type: 'cards', items } : null
}

function readBlock(block: Raw, defaultId: string): ChatUiBlock | null {
  switch (block.type) {
    case 'choices':
      return sanitizeChoices(block, defaultId)
    case 'scale':
      return sanitizeScale(block, defaultId)
    case 'icon-row':
      return sanitizeIconRow(block)
    case 'cards':
      return sanitizeCards(block)
    default:
      return null
  }
}

/** What is invalid is left out without a word. */
export function validateChatUiBlocks(value: unknown): ChatUiBlock[] {
  const blocks: ChatUiBlock[] = []
  for (const element of Array.isArray(value) ? value : []) {
    if (blocks.length === MAX_BLOCKS) break
    const block = isObject(element) && readBlock(element, `b${blocks.length + 1}`)
    if (block) blocks.push(block)
  }
  return blocks
}
