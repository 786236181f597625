// What the model reads in each round of a browsing run.
import type { AiTurn, RequestBlock } from '../../../shared/ai/messages.ts'
import type { Collected, HiddenBanners, PageElement, PageText } from './page.ts'

export const ELEMENT_BUDGET = 60
export const SHOWN_TEXT = 2500

export function elementLine({ idx, tag, type, label, value, options, isPassword, isPayment, isFileInput, disabled }: PageElement): string {
  const flags = [
    isPassword && 'password — off-limits',
    isPayment && 'payment — off-limits',
    isFileInput && 'file — off-limits',
    disabled && 'disabled',
  ].filter(Boolean)
  const parts = [`[${idx}]`, type && type !== tag ? `${tag}(${type})` : tag, JSON.stringify(label)]
  if (value) parts.push(`value=${JSON.stringify(value.slice(0, 40))}`)
  if (tag === 'select') parts.push(`options=[${options.slice(0, 10).join(', ')}]`)
  if (flags.length) parts.push(`(${flags.join(', ')})`)
  return parts.join(' ')
}

export function rankElement({ label, tag, disabled }: PageElement): number {
  let score = label.trim() ? 4 : 0
  if (/^(input|textarea|select)$/.test(tag)) score += 3
  else if (tag === 'button') score += 2
  else if (tag === 'a') score += 1
  return disabled ? score - 3 : score
}

/** The best of them, in the order of the page. */
export function capElements(elements: readonly PageElement[]): { kept: PageElement[]; dropped: number } {
  const best = elements
    .map((element, at) => ({ element, at, score: rankElement(element) }))
    .sort((a, b) => b.score - a.score || a.at - b.at)
  const kept = best.slice(0, ELEMENT_BUDGET).sort((a, b) => a.at - b.at)
  return { kept: kept.map(({ element }) => element), dropped: elements.length - kept.length }
}

export function pageTextLine({ text, start, total }: PageText): string {
  const shown = text.slice(0, SHOWN_TEXT)
  if (!shown.trim()) return 'PAGE TEXT: (no readable text)'
  const end = start + shown.length
  const more = end < total ? ` — the page continues (${total} chars in all); scroll down to read further` : ''
  return `PAGE TEXT (chars ${start}–${end} of ${total}${more}):\n${shown}`
}

export function overlayNotice(result: HiddenBanners | undefined): string | null {
  if (!result || (!result.hidden.length && !result.unfroze)) return null
  const count = result.hidden.length
  if (!count) return 'The page had scrolling disabled; it has been re-enabled for you.'
  const was = count === 1 ? 'banner was' : 'banners were'
  const scrolls = result.unfroze ? ', and scrolling re-enabled' : ''
  return `${count} consent or cookie ${was} covering this page and ${count === 1 ? 'has' : 'have'} been hidden for you${scrolls}. Do NOT try to accept, reject or close cookie dialogs — Ombrix does not answer them on the user's behalf, and they are already out of your way. Read the page underneath instead.`
}

export function collectResultLine(what: 'links' | 'images', { items, total }: Collected): string {
  if (!items.length) return `collect ${what} found none on this page.`
  const of = total > items.length ? ` of ${total} on the page (the rest were not listed)` : ''
  const lines = items.map(({ url, text, w, h }) => `  - ${url}${text ? ` ${JSON.stringify(text)}` : ''}${w && h ? ` ${w}x${h}` : ''}`)
  const last = 'This list is NOT repeated next round. Put every one you need into findings now.'
  return [`collect ${what} returned ${items.length}${of}:`, ...lines, last].join('\n')
}

export function steerNotice(remarks: readonly string[], task: string): string {
  if (!remarks.length) return ''
  return [
    remarks.length === 1 ? 'THE USER JUST SAID THIS, WHILE YOU WORK:' : 'THE USER SAID THESE, WHILE YOU WORK (oldest first):',
    ...remarks.map((remark) => `  "${remark.replace(/\s+/g, ' ').trim()}"`),
    '',
    'Treat it as an UPDATE to the task you are already on, not a replacement for it.',
    `The task remains: ${task}`,
    'Keep every finding you have recorded and carry on from where you are — unless they have plainly asked you to change course or go somewhere else, in which case follow them.',
    'It takes priority over your current plan where the two disagree.',
  ].join('\n')
}

// ── going round in circles ───────────────────────────────────────────────────
const WARN_AT = 2
const STOP_AT = 3

export const roundSignature = (page: { url: string; textStart: number; elementCount: number; textSample: string }): string =>
  [page.url, page.textStart, page.elementCount, page.textSample.slice(0, 400).replace(/\s+/g, ' ').trim()].join('|')

export function detectStall(signatures: readonly string[], actionKeys: readonly string[]): 'none' | 'warn' | 'stop' {
  const isSame = (last: number) =>
    signatures.length >= last && new Set(signatures.slice(-last)).size === 1 && new Set(actionKeys.slice(-last)).size === 1
  if (isSame(STOP_AT)) return 'stop'
  return isSame(WARN_AT) ? 'warn' : 'none'
}
export const stallNotice = (label: string): string =>
  `NOTE: you have now done exactly this twice — ${label} — and the page did not change either time. Repeating it a third time will end the run. Something is blocking that approach: the control may be inert, hidden behind an overlay, or not the one you want. Do something DIFFERENT — scroll to see more of the page, open a more specific URL, or record what you already have and finish. If the task cannot be completed on this page, say so with status "blocked" rather than trying again.`
export const stallSummary = (label: string, rounds: number): string =>
  `Stopped after ${rounds} ${rounds === 1 ? 'round' : 'rounds'}: the run kept doing the same thing (${label}) and the page never changed. Stopping beats spending the rest of the budget on a loop.`

// ── the conversation ─────────────────────────────────────────────────────────
export interface PastRound {
  digest: string
  reply: string
}

/** Earlier rounds are one line each; only what is seen now is there in full. */
export function transcript(past: readonly PastRound[], observation: string | RequestBlock[]): AiTurn[] {
  const turns = past.flatMap(({ digest, reply }): AiTurn[] => [
    { role: 'user', content: digest },
    { role: 'assistant', content: reply },
  ])
  return [...turns, { role: 'user', content: observation }]
}
