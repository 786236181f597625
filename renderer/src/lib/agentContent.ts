// What an agent widget keeps in its content. Fields this version does not know stay as they are.
import { isObject, parseJson } from '../../../shared/records/common.ts'

export interface AgentRunEntry {
  at: number
  output: string
  inputCount: number
  error?: string | null
}
export interface AgentWidgetContent {
  [other: string]: unknown
  instruction: string
  trigger: 'manual' | 'interval' | 'onChange'
  intervalSec: number
  enabled: boolean
  destinationWidgetId: string | null
  destinationMode: 'append' | 'replace'
  destinationAutoApply: boolean
  lastRunAt: number | null
  lastOutput: string
  lastError: string | null
  /** The newest first. */
  history: AgentRunEntry[]
}

const MOST_RUNS = 8
const SHORTEST_INTERVAL = 30

const defaults = (): AgentWidgetContent => ({
  instruction: '',
  trigger: 'manual',
  intervalSec: 120,
  enabled: true,
  destinationWidgetId: null,
  destinationMode: 'append',
  destinationAutoApply: false,
  lastRunAt: null,
  lastOutput: '',
  lastError: null,
  history: [],
})

/** Each known field keeps its default unless the stored one has the same type, or may be empty. */
export function parseWireConfig(text: string): AgentWidgetContent {
  const stored = parseJson(text)
  const base = defaults()
  if (!isObject(stored)) return base
  const content: AgentWidgetContent = { ...stored, ...base }
  for (const [key, fallback] of Object.entries(base)) {
    const value = stored[key]
    const fits = fallback === null ? value === null || ['string', 'number'].includes(typeof value) : typeof value === typeof fallback
    if (fits && key !== 'history') content[key] = value
  }
  content.trigger = content.trigger === 'interval' || content.trigger === 'onChange' ? content.trigger : 'manual'
  content.destinationMode = content.destinationMode === 'replace' ? 'replace' : 'append'
  content.intervalSec = Math.max(SHORTEST_INTERVAL, content.intervalSec || 120)
  content.history = (Array.isArray(stored.history) ? stored.history.filter(isObject) : []).slice(0, MOST_RUNS) as unknown as AgentRunEntry[]
  return content
}

export const serializeAgentContent = (content: AgentWidgetContent): string =>
  JSON.stringify({ ...content, history: content.history.slice(0, MOST_RUNS) })

/** A run that failed keeps the last good output. */
export const recordAgentRun = (content: AgentWidgetContent, run: AgentRunEntry): AgentWidgetContent => ({
  ...content,
  lastRunAt: run.at,
  lastOutput: run.error ? content.lastOutput : run.output,
  lastError: run.error || null,
  history: [run, ...content.history].slice(0, MOST_RUNS),
})

export type { AgentWidgetContent as WireConfig }
export { parseWireConfig as parseAgentWidgetContent, recordAgentRun as appendAgentRunEntry }
