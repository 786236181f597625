// What an agent can do with the browser that is wired into it. Every answer is a text for the model, failures included.
import type { AiTool } from '../../../shared/ai/messages.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { dialogParent } from '../../calls/dialogs.ts'
import { leadsOutside } from '../../files/outside.ts'
import { platform } from '../../platform/contract.ts'
import { isDeed } from '../../web/agent/refusals.ts'

const text = (name: string) => ({ type: 'object' as const, properties: { [name]: { type: 'string' } }, required: [name] })
export const BROWSER_TOOLS: readonly AiTool[] = [
  { name: 'read_current_page', description: 'The text of the page on screen.', input_schema: { type: 'object', properties: {} } },
  { name: 'open_url', description: 'Opens a page and gives its text.', input_schema: text('url') },
  { name: 'web_search', description: 'Searches the web and gives the text of the results.', input_schema: text('query') },
]

const MOST_TEXT = 9000
const SETTLES = 1000
/** Results as a plain page. */
const RESULTS = 'https://html.duckduckgo.com/html/?q='
const GONE = '(the wired browser is no longer available)'
const reasonOf = (fault: unknown) => (fault instanceof Error ? fault.message : String(fault))

/** `home`: the host that the user has opened, wherever it is. A page from outside may lead to the user's own network. */
async function readPage(id: number, home: string): Promise<string> {
  const guest = platform().guests.get(id)
  if (!guest || guest.gone) return GONE
  try {
    const url = toHttpUrl(guest.address())
    // A name that nobody knows leads nowhere else.
    if (url && url.host !== home && !(await leadsOutside(url).catch(() => true)))
      return '(the page has moved to an address of this computer or its network, which is not read)'
    const said = (await guest.run<string>("document.body ? document.body.innerText : ''")) ?? ''
    const words = cutText(said.replace(/\n{3,}/g, '\n\n').trim(), MOST_TEXT)
    return `URL: ${guest.address()}\n\n${words || '(the page has no readable text yet)'}`
  } catch (fault) {
    return `(could not read the page: ${reasonOf(fault)})`
  }
}

async function openPage(id: number, home: string, typed: string, mayOpen: (address: URL) => Promise<boolean>): Promise<string> {
  const guest = platform().guests.get(id)
  if (!guest || guest.gone) return GONE
  const given = typed.trim()
  const address = /^https?:\/\//i.test(given) ? given : `https://${given}`
  try {
    const url = toHttpUrl(address)
    if (!url) return `(could not open ${address}: it is no web address)`
    if (!(await mayOpen(url))) return `(could not open ${address}: the user did not allow it. Go on with links of the pages you have read)`
    if (!(await leadsOutside(url))) return `(could not open ${address}: it belongs to this computer or its network)`
    const answer = await guest.load(url.href)
    if (!answer.ok) return `(could not open ${address}: ${answer.error})`
    await new Promise((done) => setTimeout(done, SETTLES))
    return readPage(id, home)
  } catch (fault) {
    return `(could not open ${address}: ${reasonOf(fault)})`
  }
}

const ADDRESSES = /\b(?:https?:\/\/|www\.)[^\s<>"'`]+|\b(?:[a-z\d-]+\.)+[a-z]{2,}(?:\/[^\s<>"'`]*)?/gi
const MOST_LINKS = 5000

/**
 * One run of an agent with its browser. The model has read the desk, and an address that it composes can carry all of it away, perhaps
 * because a page has told it to. So it opens by itself only what the user or a page has named, letter for letter.
 */
export class BrowserRun {
  readonly #id: number
  readonly #home: string
  readonly #named = new Set<string>()
  /** Those that the user has written. */
  readonly #wanted: ReadonlySet<string>

  constructor(id: number, instruction: string) {
    this.#id = id
    this.#home = toHttpUrl(platform().guests.get(id)?.address())?.host ?? ''
    for (const [found] of instruction.matchAll(ADDRESSES)) this.#learn(found.replace(/[.,;:!?)\]]+$/, ''))
    this.#wanted = new Set(this.#named)
  }

  async use(name: string, input: unknown): Promise<string> {
    const given = (key: string) => (isObject(input) && typeof input[key] === 'string' ? input[key] : '')
    if (name === 'read_current_page') return readPage(this.#id, this.#home)
    // Its words go to the search alone, and not to whoever wrote a page.
    if (name === 'web_search') return openPage(this.#id, this.#home, RESULTS + encodeURIComponent(given('query').trim()), async () => true)
    if (name === 'open_url') return openPage(this.#id, this.#home, given('url'), (address) => this.#mayOpen(address))
    return `(unknown tool: ${name})`
  }

  #learn(address: string): void {
    const url = toHttpUrl(/^https?:/i.test(address) ? address : `https://${address}`)
    if (url) this.#named.add(withoutPlace(url))
  }

  async #mayOpen(address: URL): Promise<boolean> {
    const guest = platform().guests.get(this.#id)
    const links = await guest?.run<unknown>(`[...document.links].slice(0, ${MOST_LINKS}).map((link) => link.href)`).catch(() => [])
    for (const link of Array.isArray(links) ? links : []) if (typeof link === 'string' && /^https?:/i.test(link)) this.#learn(link)
    // A page may name a link that buys something.
    const mayAct = isDeed(address) && !this.#wanted.has(withoutPlace(address))
    if (!mayAct && this.#named.has(withoutPlace(address))) return true
    const answer = await platform().dialogs.ask({
      title: 'May the agent open this page?',
      text: mayAct
        ? 'By its name, this address may do more than show a page: it may buy, send, cancel or delete something.'
        : 'Neither you nor a page that it has read has named this address. The agent made it up, and it may hold words of your desk.',
      mustRead: address.href,
      warning: true,
      buttons: ['Do not open', 'Open it'],
      normal: 0,
      cancel: 0,
      over: dialogParent(),
    })
    if (answer === 1 && !mayAct) this.#named.add(withoutPlace(address))
    return answer === 1
  }
}

/** A place on the page is not sent to its site. */
const withoutPlace = ({ href }: URL): string => href.replace(/#.*/s, '')
