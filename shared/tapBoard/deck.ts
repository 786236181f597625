// The buttons of a TapBoard: pages of thirty places, where a folder opens a further page.
import { newId } from '../newId.ts'
import { isObject, parseJson } from '../records/common.ts'
import type { TapBoardAction } from '../records/tapBoard.ts'
import { ACTION_KINDS, defaultActionFor, readAction } from './actions.ts'

export const GRID_SLOTS = 30
export const MOST_LABEL = 20

/** The first is that of a new button. */
export const DECK_PALETTE = [
  '#8b5cf6',
  '#6366f1',
  '#3b82f6',
  '#06b6d4',
  '#10b981',
  '#84cc16',
  '#f59e0b',
  '#ef4444',
  '#ec4899',
  '#a855f7',
  '#94a3b8',
  '#1f2937',
] as const

export interface TapBoardStyle {
  icon: string
  color: string
  /** A data address, shown in place of the icon. */
  image?: string
}
interface Common {
  id: string
  label: string
  style: TapBoardStyle
}
export interface TapBoardActionButton extends Common {
  kind: 'action'
  action: TapBoardAction
  sound?: unknown
  haptic?: unknown
  /** It came from somebody else: its steps are shown before they run for the first time. */
  unseen?: true
}
export interface TapBoardFolder extends Common {
  kind: 'folder'
  pageId: string
}
export type TapBoardButton = TapBoardActionButton | TapBoardFolder
export interface TapBoardPage {
  /** By place, from 0. */
  buttons: Readonly<Record<number, TapBoardButton>>
}
export interface TapBoardConfig {
  pages: Readonly<Record<string, TapBoardPage>>
}

/** The page that a deck opens with. */
export const TOP_PAGE = 'root'
export const EMPTY_DECK: TapBoardConfig = { pages: { [TOP_PAGE]: { buttons: {} } } }

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const isPlain = (key: string): boolean => !['__proto__', 'constructor', 'prototype'].includes(key)

export function normaliseColour(value: unknown): string {
  const colour = textOf(value).trim().toLowerCase()
  const short = /^#([\da-f])([\da-f])([\da-f])$/.exec(colour)
  if (short) return `#${short[1]}${short[1]}${short[2]}${short[2]}${short[3]}${short[3]}`
  return /^#[\da-f]{6}$/.test(colour) ? colour : DECK_PALETTE[0]
}

function readStyle(value: unknown, icon: string): TapBoardStyle {
  const style = isObject(value) ? value : {}
  const { image } = style
  return {
    icon: textOf(style.icon) || icon,
    color: normaliseColour(style.color),
    ...(typeof image === 'string' && /^data:image\//.test(image) && { image }),
  }
}

/** What a newer version has stored is kept for it; what this one knows but cannot read begins anew. */
function unknownAction(value: unknown): TapBoardAction | null {
  if (!isObject(value) || typeof value.type !== 'string') return null
  const known = ACTION_KINDS.find((kind) => kind.value === value.type)
  return known ? defaultActionFor(known.value) : (value as TapBoardAction)
}

/** Fields that this version does not know stay. */
function readButton(value: unknown, pages: Record<string, unknown>): TapBoardButton | null {
  if (!isObject(value)) return null
  const common = { ...value, id: textOf(value.id) || newId(), label: textOf(value.label) }
  if (value.kind === 'folder') {
    const pageId = textOf(value.pageId)
    return Object.hasOwn(pages, pageId) ? { ...common, kind: 'folder', pageId, style: readStyle(value.style, 'folder') } : null
  }
  const action = readAction(value.action) ?? unknownAction(value.action)
  return action && { ...common, kind: 'action', action, style: readStyle(value.style, 'play_arrow') }
}

function readPage(value: unknown, pages: Record<string, unknown>): TapBoardPage {
  const page = isObject(value) ? value : {}
  const buttons: Record<number, TapBoardButton> = {}
  for (const [slot, given] of Object.entries(isObject(page.buttons) ? page.buttons : {})) {
    const button = /^\d{1,2}$/.test(slot) && Number(slot) < GRID_SLOTS ? readButton(given, pages) : null
    if (button) buttons[Number(slot)] = button
  }
  return { ...page, buttons }
}

/** From a stored text or an object; null when it is no deck. */
export function parseDeckConfig(given: unknown): TapBoardConfig | null {
  const deck = typeof given === 'string' ? parseJson(given) : given
  if (!isObject(deck) || !isObject(deck.pages)) return null
  const stored = deck.pages
  const names = Object.keys(stored).filter(isPlain)
  const pages = Object.fromEntries(names.map((name) => [name, readPage(stored[name], stored)]))
  return { ...deck, pages: names.length ? pages : EMPTY_DECK.pages }
}
export const writeDeckConfig = (deck: TapBoardConfig): string => JSON.stringify(deck)

/** The page that no folder leads to. */
export function topPageOf({ pages }: TapBoardConfig): string {
  if (Object.hasOwn(pages, TOP_PAGE)) return TOP_PAGE
  const inside = new Set(
    Object.values(pages).flatMap(({ buttons }) => Object.values(buttons).flatMap((one) => (one.kind === 'folder' ? one.pageId : []))),
  )
  const names = Object.keys(pages)
  return names.find((name) => !inside.has(name)) ?? names[0] ?? TOP_PAGE
}

export function firstEmptySlot(page: TapBoardPage | undefined): number | null {
  for (let slot = 0; slot < GRID_SLOTS; slot++) if (!page?.buttons[slot]) return slot
  return null
}

export function putButton(deck: TapBoardConfig, pageId: string, slot: number, button: TapBoardButton | null): TapBoardConfig {
  const page = deck.pages[pageId] ?? { buttons: {} }
  const { [slot]: _, ...others } = page.buttons
  return { ...deck, pages: { ...deck.pages, [pageId]: { ...page, buttons: button ? { ...others, [slot]: button } : others } } }
}

/** A further button with the same work; a folder brings copies of all its pages. */
export function copyButton(from: TapBoardConfig, button: TapBoardButton): { button: TapBoardButton; pages: Record<string, TapBoardPage> } {
  if (button.kind === 'action') return { button: { ...button, id: newId() }, pages: {} }
  const pages: Record<string, TapBoardPage> = {}
  const copied = new Map<string, string>()
  const copyPage = (pageId: string): string => {
    const known = copied.get(pageId)
    if (known) return known
    const own = newId()
    copied.set(pageId, own)
    const page = from.pages[pageId] ?? { buttons: {} }
    const buttons = Object.entries(page.buttons).map(([slot, one]) => [
      slot,
      { ...one, id: newId(), ...(one.kind === 'folder' && { pageId: copyPage(one.pageId) }) },
    ])
    pages[own] = { ...page, buttons: Object.fromEntries(buttons) }
    return own
  }
  return { button: { ...button, id: newId(), pageId: copyPage(button.pageId) }, pages }
}

/** Without the pages that no folder opens any more. */
export function dropLostPages(deck: TapBoardConfig): TapBoardConfig {
  const top = topPageOf(deck)
  const reached = new Set<string>()
  const visit = (pageId: string) => {
    if (reached.has(pageId)) return
    reached.add(pageId)
    for (const button of Object.values(deck.pages[pageId]?.buttons ?? {})) if (button.kind === 'folder') visit(button.pageId)
  }
  visit(top)
  return { ...deck, pages: Object.fromEntries(Object.entries(deck.pages).filter(([pageId]) => reached.has(pageId))) }
}
