// Counts of how much this installation is used: numbers only, never titles or contents.
import { sql } from '../db/statements.ts'
import { platform } from '../platform/contract.ts'

export type Counter =
  | 'ai_calls'
  | 'ai_input_tokens'
  | 'ai_output_tokens'
  | 'ai_cache_read_tokens'
  | 'ai_cache_write_tokens'
  | 'ai_cost_micros'
  | 'onboarding_core_completed'
  | 'onboarding_modules'

const whole = (value: number) => (Number.isFinite(value) ? Math.max(0, Math.round(value)) : 0)

/** Counting never fails its caller. */
function quietly(work: () => void): void {
  try {
    work()
  } catch (error) {
    console.error('[usage] not counted:', error)
  }
}
function add(counter: Counter, by: number): void {
  sql('INSERT INTO usage_counters (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = value + excluded.value').run(
    counter,
    by,
  )
}
function put(counter: Counter, value: number): void {
  sql('INSERT INTO usage_counters (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value').run(counter, value)
}

export const recordAiCall = (n = 1): void => quietly(() => add('ai_calls', whole(n)))

/** US dollars for a million tokens, in and out. */
const RATES: readonly (readonly [RegExp, number, number])[] = [
  [/^local:/, 0, 0],
  [/opus/, 5, 25],
  [/sonnet/, 3, 15],
  [/haiku/, 1, 5],
  [/gpt.*(nano)/, 0.05, 0.4],
  [/gpt.*(mini)/, 0.25, 2],
  [/gpt/, 1.25, 10],
]
const rate = (model: string) => RATES.find(([name]) => name.test(model)) ?? ([/./, 3, 15] as const)

/** Dollars for a million tokens are millionths of a dollar for one. */
export function estimateCostMicros(model: string, inputTokens: number, outputTokens: number): number {
  const [, input, output] = rate(model)
  return Math.round(whole(inputTokens) * input + whole(outputTokens) * output)
}

export function recordAiUsage(model: string, input: number, output: number, cacheRead = 0, cacheWrite = 0): void {
  quietly(() => {
    const cached = Math.round(rate(model)[1] * (whole(cacheRead) * 0.1 + whole(cacheWrite) * 1.25))
    add('ai_input_tokens', whole(input))
    add('ai_output_tokens', whole(output))
    add('ai_cache_read_tokens', whole(cacheRead))
    add('ai_cache_write_tokens', whole(cacheWrite))
    add('ai_cost_micros', estimateCostMicros(model, input, output) + cached)
  })
}

export function recordOnboarding({ coreCompleted, modules }: { coreCompleted?: unknown; modules?: unknown }): void {
  quietly(() => {
    if (typeof coreCompleted === 'boolean') put('onboarding_core_completed', Number(coreCompleted))
    if (typeof modules === 'number') put('onboarding_modules', whole(modules))
  })
}

export interface UsageSummary {
  appVersion: string
  platform: string
  widgetTotal: number
  widgetsByKind: Record<string, number>
  taskCount: number
  folderCount: number
  focusSessions: number
  focusMinutes: number
  aiCalls: number
  aiInputTokens: number
  aiOutputTokens: number
  aiEstCostUsd: number
  onboardingCoreCompleted: boolean
  onboardingModules: number
}

export function collectTelemetry(): UsageSummary {
  const { os, version } = platform().host
  const summary: UsageSummary = {
    appVersion: version,
    platform: { darwin: 'mac', win32: 'windows', linux: 'linux' }[os],
    widgetTotal: 0,
    widgetsByKind: {},
    taskCount: 0,
    folderCount: 0,
    focusSessions: 0,
    focusMinutes: 0,
    aiCalls: 0,
    aiInputTokens: 0,
    aiOutputTokens: 0,
    aiEstCostUsd: 0,
    onboardingCoreCompleted: false,
    onboardingModules: 0,
  }
  quietly(() => {
    const kinds = sql<[], { kind: string; count: number }>(
      'SELECT kind, count(*) AS count FROM widgets WHERE trashed_at IS NULL GROUP BY kind',
    ).all()
    summary.widgetsByKind = Object.fromEntries(kinds.map(({ kind, count }) => [kind, count]))
    summary.widgetTotal = kinds.reduce((sum, { count }) => sum + count, 0)
  })
  quietly(() => {
    const nodes = sql<[], { desks: number; folders: number }>(
      `SELECT count(*) FILTER (WHERE n.kind = 'task' AND (p.id IS NULL OR p.kind = 'folder')) AS desks,
              count(*) FILTER (WHERE n.kind = 'folder') AS folders
       FROM nodes n LEFT JOIN nodes p ON p.id = n.parent_id WHERE n.trashed_at IS NULL`,
    ).get()
    summary.taskCount = nodes?.desks ?? 0
    summary.folderCount = nodes?.folders ?? 0
  })
  quietly(() => {
    const focus = sql<[], { count: number; minutes: number | null }>(
      'SELECT count(*) AS count, sum(actual_seconds) / 60.0 AS minutes FROM focus_sessions WHERE completed_at IS NOT NULL',
    ).get()
    summary.focusSessions = focus?.count ?? 0
    summary.focusMinutes = whole(focus?.minutes ?? 0)
  })
  quietly(() => {
    const rows = sql<[], { key: Counter; value: number }>('SELECT key, value FROM usage_counters').all()
    const counters = new Map(rows.map(({ key, value }) => [key, value]))
    summary.aiCalls = counters.get('ai_calls') ?? 0
    summary.aiInputTokens = counters.get('ai_input_tokens') ?? 0
    summary.aiOutputTokens = counters.get('ai_output_tokens') ?? 0
    summary.aiEstCostUsd = Math.round((counters.get('ai_cost_micros') ?? 0) / 10_000) / 100
    summary.onboardingCoreCompleted = (counters.get('onboarding_core_completed') ?? 0) > 0
    summary.onboardingModules = counters.get('onboarding_modules') ?? 0
  })
  return summary
}
