// Makes a usable JSON value of what a small model wrote, or says in one sentence what is wrong with it.

import { isObject } from '../../../shared/records/common.ts'
import type { JsonShape } from '../device/runtime.ts'
import { contractFor, type OutputContract } from './contracts.ts'

export type Repair = 'extracted' | 'trailing-commas' | 'normalized' | 'closed-truncated'
export type StructuredResult =
  | { ok: true; value: unknown; text: string; changed: boolean; contract: OutputContract | null; repairs: Repair[] }
  /** `problem` is written for the model. */
  | { ok: false; problem: string; contract: OutputContract | null; cutOff: boolean }

/** Tells `step` every bracket and comma outside texts, until it answers with something. */
function scan<T>(
  text: string,
  from: number,
  step: (mark: string, at: number, closers: readonly string[]) => T | undefined,
): T | null | 'open' {
  const closers: string[] = []
  let quoted = false
  for (let at = from; at < text.length; at++) {
    const mark = text[at] as string
    if (quoted) {
      if (mark === '\\') at++
      else if (mark === '"') quoted = false
      continue
    }
    if (mark === '"') {
      quoted = true
      continue
    }
    if (mark === '{') closers.push('}')
    else if (mark === '[') closers.push(']')
    else if (mark === '}' || mark === ']') {
      if (closers.pop() !== mark) return null
    } else if (mark !== ',') continue
    const answer = step(mark, at, closers)
    if (answer !== undefined) return answer
  }
  return 'open'
}

/** The first complete value; `cutOff` when it never closes; null when there is none or its brackets don't pair. */
export function firstJsonValue(text: string): { raw: string } | { cutOff: true } | null {
  const fence = /```(?:json|JSON)?/.exec(text)
  const bracket = text.search(/[{[]/)
  const body = fence && bracket >= 0 && fence.index < bracket ? text.slice(fence.index + fence[0].length) : text
  const start = body.search(/[{[]/)
  if (start < 0) return null
  const found = scan(body, start, (_, at, closers) => (closers.length ? undefined : { raw: body.slice(start, at + 1) }))
  return found === 'open' ? { cutOff: true } : found
}

export function stripTrailingCommas(raw: string): string {
  const dropped: number[] = []
  let comma = -1
  scan(raw, 0, (mark, at) => {
    if (mark === ',') comma = at
    else if ((mark === '}' || mark === ']') && comma >= 0 && !raw.slice(comma + 1, at).trim()) dropped.push(comma)
    return undefined
  })
  return dropped.reduceRight((text, at) => text.slice(0, at) + text.slice(at + 1), raw)
}

/** Cut-off JSON shortened to its last whole entry and closed; null when nothing whole is there or nothing was cut. */
export function closeTruncated(text: string): string | null {
  const fence = /```(?:json|JSON)?\s*/.exec(text)
  const fenced = fence ? text.slice(fence.index + fence[0].length) : ''
  const body = /[{[]/.test(fenced) ? (fenced.split('```')[0] as string) : text
  const start = body.search(/[{[]/)
  if (start < 0) return null
  let best: string | null = null
  const ended = scan(body, start, (mark, at, closers) => {
    if (!closers.length) return true
    const between = closers.length === 1 || (closers.length === 2 && closers[1] === ']')
    const end = mark === ',' ? at : at + 1
    if (between && mark !== '{' && mark !== '[') best = body.slice(start, end) + [...closers].reverse().join('')
    return undefined
  })
  return ended === 'open' ? best : null
}

function parseLeniently(raw: string): { value: unknown; commas: boolean } | { fault: string } {
  try {
    return { value: JSON.parse(raw), commas: false }
  } catch {
    try {
      return { value: JSON.parse(stripTrailingCommas(raw)), commas: true }
    } catch (error) {
      return { fault: (error as Error).message }
    }
  }
}

export function parseStructured(text: string, shape: JsonShape, purpose: string, system: string): StructuredResult {
  const contract = contractFor(purpose, system)
  const fail = (problem: string, cutOff = false): StructuredResult => ({ ok: false, problem, contract, cutOff })
  const found = firstJsonValue(text)
  if (!found) return fail(`no JSON ${shape} was found`)
  if ('cutOff' in found) return fail('the JSON was cut off before it closed; reply with a complete, shorter JSON', true)

  const repairs: Repair[] = []
  if (found.raw.length !== text.trim().length) repairs.push('extracted')
  const parsed = parseLeniently(found.raw)
  if ('fault' in parsed) return fail(`the JSON did not parse (${parsed.fault})`)
  if (parsed.commas) repairs.push('trailing-commas')

  const value = contract?.normalize ? contract.normalize(parsed.value) : parsed.value
  if (value !== parsed.value) repairs.push('normalized')
  const fits = shape === 'array' ? Array.isArray(value) : isObject(value)
  const problem = contract ? contract.validate(value) : fits ? null : `the output must be a JSON ${shape}`
  if (problem) return fail(problem)
  const changed = repairs.length > 0
  return { ok: true, value, text: changed ? JSON.stringify(value) : text, changed, contract, repairs }
}

/** The whole entries of an answer that ran out of room; null when none can be used. */
export function salvageTruncated(text: string, shape: JsonShape, purpose: string, system: string) {
  const closed = closeTruncated(text)
  const result = closed === null ? null : parseStructured(closed, shape, purpose, system)
  if (!result?.ok) return null
  return { ...result, changed: true, repairs: [...result.repairs, 'closed-truncated' as const] }
}
