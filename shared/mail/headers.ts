// What the raw header lines of a message say about its thread and about unsubscribing.
import type { Unsubscribe } from '../records/mail.ts'

/** Subjects, names of senders and of files come from strangers: they stay on one line and read in one direction. */
export function asMailLine(text: string | null | undefined): string {
  return (text ?? '')
    .replace(/\s+/g, ' ')
    .replace(/[\p{Cc}\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/gu, '')
    .trim()
}

/** A field with its folded lines joined; empty when it is absent. */
function readField(headers: string, name: string): string {
  const field = new RegExp(`^${name}:((?:.*)(?:\\r?\\n[ \\t].*)*)`, 'im').exec(headers)?.[1] ?? ''
  return field.replace(/\r?\n[ \t]+/g, ' ').trim()
}
/**
 * Some programs write names and subjects as bare bytes and don't say in which encoding. Who decodes them by the rules gets letters that
 * nobody can read; `headers`, decoded by what the bytes look like, has the right ones.
 */
export function repairLine(text: string, headers: string, name: 'subject' | 'from'): string {
  if (!text.includes('\ufffd')) return text
  const line = readField(headers, name)
  if (!line || /\ufffd|=\?[^?]+\?[bq]\?/i.test(line)) return text
  return name === 'from' ? (/^"?(.*?)"?\s*<[^<>]*>$/.exec(line)?.[1] ?? line) : line
}

const inBrackets = (field: string): string[] => field.match(/<[^<>]*>/g) ?? []

export function readThreading(headers: string): { inReplyTo: string | null; references: string[] } {
  return { inReplyTo: inBrackets(readField(headers, 'in-reply-to'))[0] ?? null, references: inBrackets(readField(headers, 'references')) }
}

/** Plain http targets are never chosen: who reads along could answer for the user. */
export function readUnsubscribe(headers: string): { unsubscribe: Unsubscribe | null; oneClickUnsubscribe: boolean } {
  const targets = inBrackets(readField(headers, 'list-unsubscribe')).map((target) => target.slice(1, -1).trim())
  const starting = (start: string) => targets.find((target) => target.toLowerCase().startsWith(start))
  const [safe, letter] = [starting('https://'), starting('mailto:')]
  const target = safe ?? letter
  return {
    unsubscribe: target ? { kind: safe ? 'http' : 'mailto', target } : null,
    oneClickUnsubscribe: safe !== undefined && /one-click/i.test(readField(headers, 'list-unsubscribe-post')),
  }
}
