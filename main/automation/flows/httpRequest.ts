// The step that asks another service. Its answer is read no further than later steps can use it.
import type { FlowAction } from '../../../shared/automation/flows.ts'
import { parseJson } from '../../../shared/records/common.ts'
import { getApiConfig } from '../../localApi/config.ts'
import { FLOWS_HEADER, isFlowAtWork, sayFlowsAtWork } from './atWork.ts'

const LONGEST_ANSWER = 10_000
/** For the whole of it: a server that never ends its answer must not hold the flow. */
const MOST_MS = 60_000

function readHeaders(text: string, fill: (template: string) => string): Record<string, string> {
  const headers: Record<string, string> = {}
  // Split before anything is filled in: an answer of several lines adds no headers.
  for (const line of text.split(/\r?\n/)) {
    const colon = line.indexOf(':')
    if (colon > 0) headers[line.slice(0, colon).trim()] = fill(line.slice(colon + 1)).trim()
  }
  return headers
}

const AI = /\{\{\s*ai\s*\}\}/g

/** Within a text of JSON an answer with quotation marks or several lines would end that text. */
function fillBody(template: string | undefined, fill: (template: string | undefined) => string): string {
  const isWithinTexts = parseJson(template?.replace(AI, 'x')) !== null
  return isWithinTexts && template ? template.replace(AI, () => JSON.stringify(fill('{{ai}}')).slice(1, -1)) : fill(template)
}

async function readStart(response: Response): Promise<string> {
  const reader = response.body?.getReader()
  if (!reader) return ''
  const decoder = new TextDecoder()
  let text = ''
  while (text.length < LONGEST_ANSWER) {
    const { done, value } = await reader.read()
    if (done) return (text + decoder.decode()).slice(0, LONGEST_ANSWER)
    text += decoder.decode(value, { stream: true })
  }
  await reader.cancel().catch(() => {})
  return text.slice(0, LONGEST_ANSWER)
}

/** The workspace's own API is told which flows ask, so that none starts itself again. */
function ownApiHeaders({ hostname, port, pathname }: URL): Record<string, string> {
  const isHere = ['127.0.0.1', 'localhost', '[::1]'].includes(hostname) && Number(port || 80) === getApiConfig().port
  if (!isHere) return {}
  const [, flowId] = /^\/webhooks\/([^/]+)/.exec(pathname) ?? []
  if (flowId && isFlowAtWork(flowId)) throw new Error('That flow is already running. Calling it from here would start it in a circle.')
  return { [FLOWS_HEADER]: sayFlowsAtWork() }
}

export async function sendHttpRequest(action: FlowAction, fill: (template: string | undefined) => string) {
  const address = fill(action.url).trim()
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) throw new Error('A valid http(s) URL is required.')
  const url = new URL(address)
  const method = action.method || 'POST'
  const headers = readHeaders(String(action.headers ?? ''), fill)
  const body = method === 'GET' || method === 'DELETE' ? '' : fillBody(action.body, fill)
  if (body && !('Content-Type' in headers || 'content-type' in headers)) headers['Content-Type'] = 'application/json'
  const request = { method, headers: { ...headers, ...ownApiHeaders(url) }, signal: AbortSignal.timeout(MOST_MS), ...(body && { body }) }
  try {
    const response = await fetch(url, request)
    if (!response.ok) {
      await response.body?.cancel()
      throw new Error(`Request failed: HTTP ${response.status}.`)
    }
    const ai = await readStart(response)
    return { message: `Called ${url.host} (HTTP ${response.status}).`, ai }
  } catch (error) {
    if (error instanceof Error && error.name === 'TimeoutError') throw new Error('The service did not answer within a minute.')
    // "fetch failed" says nothing; its cause does.
    const cause = error instanceof Error && error.cause instanceof Error ? error.cause.message : ''
    if (cause) throw new Error(`Request failed: ${cause}`)
    throw error instanceof Error && error.message ? error : new Error('Request failed.')
  }
}
