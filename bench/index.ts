// Runs the benchmarks and prints each figure beside its target and, where there is one, a comparable package's.
import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Benchmark, Row } from './row.ts'

const all = import.meta.glob('./*.bench.ts') as Record<string, () => Promise<Benchmark>>
const wanted = process.argv.slice(2)
const name = (file: string) => file.slice(2, -'.bench.ts'.length)

const figure = (value: number) => value.toLocaleString('en-GB', { maximumFractionDigits: value < 10 ? 2 : 0 })
function line({ name: what, value, unit, target, peer }: Row): string {
  const state = target === undefined ? ' ' : value <= target ? '✓' : '✗'
  const aim = target === undefined ? '' : `  wanted ${figure(target)}`
  const beside = [peer ?? []]
    .flat()
    .map(({ name, value: own }) => `  ${name} ${figure(own)}`)
    .join('')
  return `  ${state} ${what.padEnd(58)} ${`${figure(value)} ${unit}`.padStart(12)}${aim}${beside}`
}

try {
  for (const [file, load] of Object.entries(all)) {
    if (wanted.length && !wanted.some((part) => name(file).startsWith(part))) continue
    const { title, run } = await load()
    console.log(title)
    for (const row of await run()) console.log(line(row))
  }
} finally {
  rmSync(dirname(fileURLToPath(import.meta.url)), { recursive: true, force: true })
}
process.exit()
