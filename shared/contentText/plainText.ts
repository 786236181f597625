// Stored text in whatever form, as plain text that a model or an index can read.
import { isObject, parseJson } from '../records/common.ts'

export const squash = (text: string): string =>
  text
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

const BLOCKS = new Set(['paragraph', 'heading', 'listItem'])

/** The words of a rich-text body, a line for each block. */
export function tiptapToText(node: unknown): string {
  const parts: string[] = []
  const walk = (value: unknown): void => {
    if (!isObject(value)) return
    if (typeof value.text === 'string') parts.push(value.text)
    if (Array.isArray(value.content)) for (const child of value.content) walk(child)
    if (BLOCKS.has(String(value.type))) parts.push('\n')
  }
  walk(node)
  return parts.join('')
}

export function contentToPlainText(content: string): string {
  const text = content.trim()
  if (/^[{[]/.test(text)) {
    const value = parseJson(text)
    const rich = tiptapToText(value)
    // A page without words would else be read as the form in which it is stored.
    if (rich.trim() || (isObject(value) && value.type === 'doc')) return squash(rich)
  }
  // "a < b and c > d" holds no tag.
  return squash(text.replace(/<[a-z/!][^<>]*>/gi, ' '))
}

/** A local calendar day, as 2024-03-05. */
export function dayOf(at: number): string {
  const date = new Date(at)
  const two = (value: number) => String(value).padStart(2, '0')
  return Number.isNaN(at) ? '' : `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
}

export const plural = (count: number, word: string): string => `${count} ${word}${count === 1 ? '' : 's'}`

/** "(empty table)" says what a thing is, not what it says. */
export const isPlaceholderText = (text: string): boolean => !text.trim() || /^\([^\n]*\)$/.test(text.trim())
