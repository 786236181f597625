// Every call of the page passes here before its handler runs: who asks, how much, of which kind; and what a failure may tell.
import type { Argument } from '../../bridge/family.ts'
import type { Caller, Handler } from '../platform/contract.ts'

interface Limits {
  stringBytes: number
  binaryBytes: number
  depth: number
  values: number
  items: number
}
const usual: Limits = { stringBytes: 8 * 2 ** 20, binaryBytes: 16 * 2 ** 20, depth: 32, values: 100_000, items: 50_000 }
/** For document bodies (a sheet is one value a cell, a list seven levels deep nests past 32) and for calls that carry files. */
const wide: Limits = { stringBytes: 128 * 2 ** 20, binaryBytes: 1024 * 2 ** 20, depth: 200, values: 20_000_000, items: 5_000_000 }

export interface Contract {
  args: readonly Argument[] | null
  large?: boolean
}
export interface Violation {
  index: number
  expected: string
  got: string
}

export function describe(value: unknown): string {
  if (value === null) return 'null'
  if (value === undefined) return 'nothing'
  return Array.isArray(value) ? 'an array' : typeof value
}

/** All arguments of one call share it. */
interface Budget {
  limits: Limits
  values: number
  /** The containers around the value being looked at: an object met again beside itself is fine, inside itself it is not. */
  path: object[]
}
const isForbidden = (name: string) => name === '__proto__' || name === 'prototype' || name === 'constructor'
// A UTF-16 unit takes three bytes at most, so most texts need no measuring.
const isLonger = (text: string, most: number) => text.length > most || (text.length * 3 > most && Buffer.byteLength(text) > most)

function payloadIssue(value: unknown, depth: number, budget: Budget): string | null {
  const { limits } = budget
  if (++budget.values > limits.values) return `more than ${limits.values.toLocaleString()} values`
  if (depth > limits.depth) return `data nested more than ${limits.depth} levels deep`
  if (value === null) return null
  switch (typeof value) {
    case 'undefined':
    case 'boolean':
      return null
    case 'string':
      return isLonger(value, limits.stringBytes) ? 'an oversized string' : null
    case 'number':
      return Number.isFinite(value) ? null : 'a non-finite number'
    case 'object':
      return objectIssue(value, depth, budget)
    default:
      return `an unsupported ${typeof value}`
  }
}

function objectIssue(value: object, depth: number, budget: Budget): string | null {
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer || value instanceof SharedArrayBuffer) {
    return value.byteLength > budget.limits.binaryBytes ? 'oversized binary data' : null
  }
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? 'an invalid date' : null
  if (budget.path.includes(value)) return 'cyclic data'
  budget.path.push(value)
  const issue = containerIssue(value, depth, budget)
  budget.path.pop()
  return issue
}

function containerIssue(value: object, depth: number, budget: Budget): string | null {
  if (Array.isArray(value)) {
    if (value.length > budget.limits.items) return 'an oversized array'
    for (let at = 0; at < value.length; at++) {
      const issue = payloadIssue(value[at], depth + 1, budget)
      if (issue) return issue
    }
    return null
  }
  const prototype = Object.getPrototypeOf(value)
  if (prototype !== Object.prototype && prototype !== null) return 'a non-plain object'
  const names = Object.keys(value)
  if (names.length > budget.limits.items) return 'an object with too many fields'
  for (const name of names) {
    if (isForbidden(name)) return `a forbidden “${name}” field`
    const issue = payloadIssue((value as Record<string, unknown>)[name], depth + 1, budget)
    if (issue) return issue
  }
  return null
}

function kindIssue({ kind, optional, nullable }: Argument, value: unknown): boolean {
  if (value === undefined) return !optional
  if (value === null) return !optional && !nullable
  if (kind === 'any') return false
  if (kind === 'object') return typeof value !== 'object' || Array.isArray(value)
  return typeof value !== kind
}

/** Size and shape of everything that was passed, extra arguments included; then the kinds. */
export function checkArgs(contract: readonly Argument[], args: readonly unknown[], large = false): Violation | null {
  const budget: Budget = { limits: large ? wide : usual, values: 0, path: [] }
  for (const [index, value] of args.entries()) {
    const issue = payloadIssue(value, 0, budget)
    if (issue) return { index, expected: 'safe structured value', got: issue }
  }
  const index = contract.findIndex((argument, at) => kindIssue(argument, args[at]))
  const wrong = contract[index]
  return wrong ? { index, expected: wrong.kind, got: describe(args[index]) } : null
}

export function violationMessage(channel: string, { index, expected, got }: Violation): string {
  const expectation = expected === 'any' ? 'provided' : `${expected === 'object' ? 'an' : 'a'} ${expected}`
  return `"${channel}" was called with the wrong arguments: parameter ${index + 1} should be ${expectation}, but got ${got}.`
}

const INTERNAL_DETAIL = [
  /\/(Users|home|Applications|private|var)\//,
  /\b[A-Za-z]:[\\/]|\\\\[^\\\s]+\\/,
  /SQLITE_|no such table|no such column|syntax error near|(UNIQUE|NOT NULL|FOREIGN KEY|CHECK) constraint failed|Too few parameter values|datatype mismatch|SQLite parameter|database is locked|attempt to write a readonly database/i,
  /\b(ENOENT|EACCES|EPERM|EISDIR|ENOTDIR|EMFILE|ENOSPC)\b/,
  /\bnode:internal\//,
  // What the engine says of a value that is missing or of another kind.
  /^Cannot (read|set) propert|^Cannot destructure|is not a function$|is not iterable|^Invalid time value$|argument must be (of type|one of|an instance of)/,
]

/** Only a message crosses to the page, and none that shows paths, database texts or system codes. */
export function sanitiseIpcError(channel: string, error: unknown): Error {
  let message = error instanceof Error ? error.message : String(error)
  if (INTERNAL_DETAIL.some((pattern) => pattern.test(message))) {
    console.error(`[ipc] ${channel} failed:`, error)
    message = `The "${channel}" operation failed. See the application log for details.`
  }
  return plainError(message)
}

function plainError(message: string): Error {
  const plain = new Error(message)
  plain.stack = `Error: ${message}`
  return plain
}

let replacements = 0
const firstSeen = new WeakMap<Caller, number>()
/** After a backup took the workspace's place, the editors of pages loaded before would write their old text into it. */
export function refuseLoadedPages(): void {
  replacements++
}
function isOfFormerWorkspace(caller: Caller): boolean {
  const seen = firstSeen.get(caller) ?? replacements
  firstSeen.set(caller, seen)
  return seen !== replacements
}

function parseAddress(address: string): URL | null {
  return URL.canParse(address) ? new URL(address) : null
}
/** `served`: the address that the application's own page comes from. */
export function isTrustedIpcSenderUrl(address: string, served?: string): boolean {
  const sender = parseAddress(address)
  const own = parseAddress(served ?? '')
  if (!sender) return false
  // Not `origin`: it is "null" for every scheme that the web does not know.
  if (own?.host && sender.protocol === own.protocol && sender.host === own.host) return true
  return sender.protocol === 'file:' && sender.pathname.endsWith('/out/renderer/index.html')
}
/** Frames inside the page (custom widgets, embedded sites) may share its address, yet they are not the page. */
export const isTrustedCaller = (caller: Caller, served: string) => caller.mainFrame && isTrustedIpcSenderUrl(caller.address, served)

export const guarded =
  (channel: string, handler: Handler, contract: Contract | undefined, served: string): Handler =>
  async (caller, args) => {
    if (!isTrustedCaller(caller, served)) throw plainError('This operation is not available from the current page.')
    if (isOfFormerWorkspace(caller)) throw plainError('The workspace was replaced by a backup. Reload this window to go on.')
    const violation = contract?.args && checkArgs(contract.args, args, contract.large)
    if (violation) throw plainError(violationMessage(channel, violation))
    try {
      return await handler(caller, args)
    } catch (error) {
      throw sanitiseIpcError(channel, error)
    }
  }
