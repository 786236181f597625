// Before a browsing run changes something it asks, unless the user has allowed the site for good. What buys, sends, deletes or signs is
// asked about each time, and so is an address that the model has put together, since it can carry away what was read elsewhere.
import type { BrowserAction } from '../../../shared/browserAgent/actions.ts'
import { cutText } from '../../../shared/cutText.ts'
import { SEARCH_ENGINES } from '../../../shared/webAddress/searchEngines.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import type { Guest } from '../../platform/contract.ts'
import { type ConsentGate, consentGate } from '../consent/consent.ts'
import { elementAt, findElement, linksOf, linksTo, type PageElement } from './page.ts'
import { isDeed, isWeighty, refusalFor } from './refusals.ts'

export interface Wish {
  /** The rest of "It wants to …". */
  wants: string
  /** Asked about even where the site is allowed. */
  always: boolean
  /** To be outlined on the page. */
  element: number | null
}

const quote = (text: string) => `“${cutText(text.replace(/\s+/g, ' ').trim(), 120)}”`
const named = (element: PageElement | null, otherwise: string) => (element?.label ? quote(element.label) : otherwise)

/** null where there is nothing to agree to, because the step will be refused or cannot work. */
export async function wishFor(guest: Guest, action: BrowserAction): Promise<Wish | null> {
  switch (action.kind) {
    case 'click':
    case 'click_at': {
      const isListed = action.kind === 'click'
      const element = isListed ? await findElement(guest, action.elementIndex) : await elementAt(guest, { x: action.x, y: action.y })
      if (!element || refusalFor('click', element)) return null
      const wants = `press ${element.names ? quote(element.names) : named(element, 'a button without a name')}`
      return { wants, always: isWeighty('click', element), element: isListed ? action.elementIndex : null }
    }
    case 'type': {
      const field = await findElement(guest, action.elementIndex)
      if (!field?.editable || refusalFor('type', field)) return null
      return { wants: `type ${quote(action.text)} into ${named(field, 'a field')}`, always: false, element: action.elementIndex }
    }
    case 'type_text':
      return { wants: `type ${quote(action.text)}`, always: false, element: null }
    case 'select': {
      const list = await findElement(guest, action.elementIndex)
      return list && { wants: `choose ${quote(action.value)} in ${named(list, 'a list')}`, always: false, element: action.elementIndex }
    }
    case 'press_key': {
      const field = action.key === 'Enter' ? await elementAt(guest, null) : null
      if (field && refusalFor('enter', field)) return null
      const through = field?.submitLabel ? `, which presses ${quote(field.submitLabel)}` : ''
      return { wants: `press ${action.key}${through}`, always: !!field && isWeighty('enter', field), element: null }
    }
    default:
      return null
  }
}

const MOST_PLAIN_HOST = 30
const withoutPlace = (address: string) => toHttpUrl(address)?.href.replace(/#.*/s, '') ?? address
const ADDRESSES =
  /\b(?:https?:\/\/|www\.)[^\s<>"'`]+|\b(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/[^\s<>"'`]*)?|\blocalhost(?::\d+)?(?:\/[^\s<>"'`]*)?/gi

/** The addresses in what a user has written. */
export const addressesIn = (text: string): URL[] =>
  [...text.matchAll(ADDRESSES)].flatMap(([found]) => toHttpUrl(found.replace(/[.,;:!?)\]]+$/, '')) ?? [])

export class KnownAddresses {
  readonly #known = new Set<string>()
  /** Those that the user has written. */
  readonly #wanted = new Set<string>()

  learn(text: string): void {
    for (const { href } of addressesIn(text)) this.#wanted.add(withoutPlace(href))
  }

  /** What opening the address does beyond showing a page, or null: a shop's "Buy now" may be no more than a link. */
  async deedOf(guest: Guest, address: string): Promise<string | null> {
    const url = toHttpUrl(address)
    const href = withoutPlace(address)
    if (!url || this.#wanted.has(href)) return null
    const link = (await linksTo(guest, href)).find((one) => isWeighty('click', one))
    if (link) return `open ${cutText(href, 300)}, which is what ${quote(link.names || link.label)} does`
    return isDeed(url) ? `open ${cutText(href, 300)}, which may do more than show a page` : null
  }

  /** Whether opening it can tell its site nothing that was read elsewhere. `read`: the hosts whose pages the model has seen. */
  async isHarmless(guest: Guest, address: string, read: ReadonlySet<string>): Promise<boolean> {
    const url = toHttpUrl(address)
    if (!url || [...read].every((host) => host === url.host)) return true
    // The bare name of a site carries nothing.
    if (url.pathname === '/' && !url.search && url.hostname.length <= MOST_PLAIN_HOST) return true
    const links = await linksOf(guest)
    for (const link of links) if (/^https?:/i.test(link)) this.#known.add(withoutPlace(link))
    const href = withoutPlace(url.href)
    return this.#wanted.has(href) || this.#known.has(href) || SEARCH_ENGINES.some(({ results }) => href.startsWith(results))
  }
}

export function gateFor(address: string, isAlways: boolean): ConsentGate {
  const gate = consentGate(address)
  return !gate.ask && isAlways ? { ask: true, host: gate.host, label: gate.host, rememberable: false } : gate
}
