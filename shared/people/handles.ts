// Handles of people: what a mention in a chat is, and how one is completed while it is typed.
const SIGNS = '[\\w.-]'
const MENTION = new RegExp(`@(${SIGNS}{2,32})`, 'g')
const TYPED = new RegExp(`(^|\\s)@(${SIGNS}*)$`)
const WHOLE = new RegExp(`^${SIGNS}{2,32}$`)
const MOST_SUGGESTED = 6

/** A full stop after a name ends the sentence: "Thanks, @ada." means ada. */
const withoutStop = (handle: string) => handle.replace(/[.-]+$/, '')

/** Each mention as it could be meant, in lower case. */
export const mentionedHandles = (text: string): string[] =>
  [...text.matchAll(MENTION)]
    .flatMap(([, handle = '']) => [...new Set([handle, withoutStop(handle)])])
    .map((handle) => handle.toLowerCase())

export const mentionsHandle = (text: string, handle: string | null | undefined): boolean =>
  !!handle && mentionedHandles(text).includes(handle.toLowerCase())

/** The handle that is being typed at the end of the text; empty after the "@" alone. */
export const activeMentionQuery = (text: string): string | null => TYPED.exec(text)?.[2] ?? null

export const completeMention = (text: string, handle: string): string => text.replace(TYPED, (_, before: string) => `${before}@${handle} `)

export const isValidHandle = (text: string): boolean => WHOLE.test(text.trim())

export function uniqueHandles(first: readonly string[], more: readonly string[] = []): string[] {
  const known = new Map<string, string>()
  for (const handle of [...first, ...more].map((one) => one.trim())) {
    if (isValidHandle(handle) && !known.has(handle.toLowerCase())) known.set(handle.toLowerCase(), handle)
  }
  return [...known.values()]
}

export const matchHandlePrefix = (handles: readonly string[], prefix: string, limit = MOST_SUGGESTED): string[] =>
  uniqueHandles(handles)
    .filter((handle) => handle.toLowerCase().startsWith(prefix.toLowerCase()))
    .slice(0, limit)

export type TextPart = { text: string; handle?: undefined } | { text: string; handle: string }

/** Cuts a text at the mentions of known handles, given in lower case. */
export function splitAtMentions(text: string, isKnown: (handle: string) => boolean): TextPart[] {
  const parts: TextPart[] = []
  let end = 0
  for (const match of text.matchAll(MENTION)) {
    const handle = [match[1] ?? '', withoutStop(match[1] ?? '')].find((one) => isKnown(one.toLowerCase()))
    if (!handle) continue
    if (match.index > end) parts.push({ text: text.slice(end, match.index) })
    parts.push({ text: `@${handle}`, handle: handle.toLowerCase() })
    end = match.index + handle.length + 1
  }
  if (end < text.length) parts.push({ text: text.slice(end) })
  return parts
}
