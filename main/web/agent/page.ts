// Questions of a browsing run to its page. One that fails gives nothing, and the run decides what that means.
import type { Guest } from '../../platform/contract.ts'
import kit from './pageKit.js?raw'

export interface PageElement {
  /** Its number in the last list, or -1. */
  idx: number
  tag: string
  type: string
  role: string
  label: string
  /** All that is said of it, to the eye and otherwise. */
  names: string
  value: string
  href: string
  bounds: { x: number; y: number; w: number; h: number }
  disabled: boolean
  editable: boolean
  isPassword: boolean
  isPayment: boolean
  isFileInput: boolean
  isSubmit: boolean
  inCaptcha: boolean
  formHasPassword: boolean
  formHasPayment: boolean
  /** What Enter would press in its form. */
  submitLabel: string
  /** Something that somebody wrote goes with its form. */
  sendsWords: boolean
  options: string[]
}
export interface FoundElement extends PageElement {
  /** null when something else lies over it. */
  point: { x: number; y: number } | null
}
export interface Snapshot {
  url: string
  captchaPresent: boolean
  elements: PageElement[]
}
export interface PageText {
  text: string
  start: number
  total: number
}
export interface HiddenBanners {
  hidden: string[]
  unfroze: boolean
}
export interface Collected {
  items: { url: string; text: string; w?: number; h?: number }[]
  total: number
}

/** The accent of what is chosen on a canvas; a site knows none of our colours. */
const MARK = '#6d5dfc'

const ask = async <T>(guest: Guest, question: string): Promise<T | null> => (await guest.run<T>(`${kit}\nombrixKit.${question}`)) ?? null
const text = (value: unknown) => JSON.stringify(value)

export const takeSnapshot = (guest: Guest) => ask<Snapshot>(guest, 'snapshot()')
export const readText = (guest: Guest) => ask<PageText>(guest, 'read()')
export const hideBanners = (guest: Guest) => ask<HiddenBanners>(guest, 'hideBanners()')
export const collect = (guest: Guest, what: 'links' | 'images', most: number) => ask<Collected>(guest, `collect(${text(what)}, ${most})`)
export const findElement = (guest: Guest, index: number) => ask<FoundElement>(guest, `find(${index})`)
export const focusElement = (guest: Guest, index: number, replace: boolean) => ask<boolean>(guest, `focus(${index}, ${replace})`)
export const chooseOption = (guest: Guest, index: number, value: string) => ask<boolean>(guest, `choose(${index}, ${text(value)})`)
export const scrollPage = (guest: Guest, by: number) => ask<void>(guest, `scroll(${by})`)
export const linksOf = async (guest: Guest) => (await ask<string[]>(guest, 'links()')) ?? []
export const linksTo = async (guest: Guest, address: string) => (await ask<PageElement[]>(guest, `linksTo(${text(address)})`)) ?? []
export const isFrameFocused = (guest: Guest) => ask<boolean>(guest, 'isFrameFocused()')
/** Shows what a run wants to press while it waits for an answer; null takes the mark away. */
export const outlineElement = (guest: Guest, index: number | null) => ask<void>(guest, `outline(${index}, ${text(MARK)})`)
export const flashBox = (guest: Guest, box: PageElement['bounds'], round = false) =>
  ask<void>(guest, `flash(${text(box)}, ${text(MARK)}, ${round})`)
export const flashPoint = (guest: Guest, x: number, y: number) => flashBox(guest, { x: x - 10, y: y - 10, w: 20, h: 20 }, true)

/** Where the keyboard is, also while the user has it elsewhere in the window. */
export const insertText = async (guest: Guest, words: string) =>
  (await guest.ask<boolean>(null, `() => document.execCommand('insertText', false, ${text(words)})`)) === true

/** The element at a point, or the one with the keyboard, frames of other sites included. */
export const elementAt = (guest: Guest, point: { x: number; y: number } | null) =>
  guest.ask<PageElement>(point, `(element) => { ${kit}\nreturn ombrixKit.describe(element) }`)
