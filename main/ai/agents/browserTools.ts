// What an agent can do with the browser that is wired into it. Every answer is a text for the model, failures included.
import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import type { AiTool } from '../../../shared/ai/messages.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject } from '../../../shared/records/common.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { isPublicAddress } from '../../files/outside.ts'
import { platform } from '../../platform/contract.ts'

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

async function readPage(id: number): Promise<string> {
  const guest = platform().guests.get(id)
  if (!guest || guest.gone) return GONE
  try {
    const said = (await guest.run<string>("document.body ? document.body.innerText : ''")) ?? ''
    const words = cutText(said.replace(/\n{3,}/g, '\n\n').trim(), MOST_TEXT)
    return `URL: ${guest.address()}\n\n${words || '(the page has no readable text yet)'}`
  } catch (fault) {
    return `(could not read the page: ${reasonOf(fault)})`
  }
}

/** Nothing of this computer or its network: a page could send an agent there. */
async function isOutside({ hostname }: URL): Promise<boolean> {
  const host = hostname.replace(/^\[|\]$/g, '')
  if (isIP(host)) return isPublicAddress(host)
  const found = await lookup(host, { all: true })
  return found.every(({ address }) => isPublicAddress(address))
}

async function openPage(id: number, typed: string): Promise<string> {
  const guest = platform().guests.get(id)
  if (!guest || guest.gone) return GONE
  const given = typed.trim()
  const address = /^https?:\/\//i.test(given) ? given : `https://${given}`
  try {
    const url = toHttpUrl(address)
    if (!url) return `(could not open ${address}: it is no web address)`
    if (!(await isOutside(url))) return `(could not open ${address}: it belongs to this computer or its network)`
    const answer = await guest.load(url.href)
    if (!answer.ok) return `(could not open ${address}: ${answer.error})`
    await new Promise((done) => setTimeout(done, SETTLES))
    return readPage(id)
  } catch (fault) {
    return `(could not open ${address}: ${reasonOf(fault)})`
  }
}

export async function runBrowserTool(id: number, name: string, input: unknown): Promise<string> {
  const given = (key: string) => (isObject(input) && typeof input[key] === 'string' ? input[key] : '')
  if (name === 'read_current_page') return readPage(id)
  if (name === 'open_url') return openPage(id, given('url'))
  if (name === 'web_search') return openPage(id, RESULTS + encodeURIComponent(given('query').trim()))
  return `(unknown tool: ${name})`
}
