// The values that a SPARKLINE formula draws.
import type { Run } from '../engine/run.ts'
import { readAmount } from '../numbers.ts'
import { type Content, readTime, toText } from '../values.ts'
import { type Arguments, isMany } from './define.ts'

export interface Sparkline {
  values: number[]
  type: 'line' | 'bar'
}

const asNumber = (content: Content): number | undefined =>
  typeof content === 'string' ? (readAmount(content) ?? readTime(content)) : typeof content === 'number' ? content : undefined

export function readSeries(args: Arguments, run: Run): Sparkline {
  const last = args.at(-1)
  const word = last && !isMany(last, run) ? toText(last.value(run)).trim().toLowerCase() : ''
  const type = word === 'bar' ? 'bar' : 'line'
  const data = word === 'bar' || word === 'line' ? args.slice(0, -1) : args
  const contents = data.flatMap((operand) => (isMany(operand, run) ? operand.block(run).flat() : [operand.value(run)]))
  return { values: contents.map(asNumber).filter((value) => value !== undefined), type }
}
