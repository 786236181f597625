// Measures one benchmark and prints each figure beside its target and, where there is one, a comparable package's. Without a name it
// runs those that are wanted, or all, each in a process of its own: none finds what another has left.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { setUserDataDir } from '../main/db/userData.ts'
import { setPlatform } from '../main/platform/contract.ts'
import { createStandInPlatform } from '../main/platform/standIn.ts'
import type { Benchmark, Row } from './row.ts'

const all = import.meta.glob('./*.bench.ts') as Record<string, () => Promise<Benchmark>>
const nameOf = (file: string) => file.slice(2, -'.bench.ts'.length)

const figure = (value: number) => value.toLocaleString('en-GB', { maximumFractionDigits: value < 10 ? 2 : 0 })
function line({ name: what, value, unit, target, hold, peer }: Row): string {
  const state = target === undefined ? ' ' : value <= target ? '✓' : '✗'
  const aim = target === undefined ? '' : `  wanted ${figure(target)}`
  const beside = [peer ?? []]
    .flat()
    .map(({ name, value: own }) => `  ${name} ${figure(own)}`)
    .join('')
  const reason = state === '✗' && hold ? `\n      ${hold}` : ''
  return `  ${state} ${what.padEnd(58)} ${`${figure(value)} ${unit}`.padStart(12)}${aim}${beside}${reason}`
}

async function measure(load: () => Promise<Benchmark>): Promise<boolean> {
  const folder = mkdtempSync(join(tmpdir(), 'ombrix-bench-'))
  setUserDataDir(folder)
  setPlatform(createStandInPlatform({ folder }))
  const { title, run } = await load()
  console.log(title)
  try {
    const rows = await run()
    for (const row of rows) console.log(line(row))
    if (!rows.length) console.log('    not measured: this computer has no keyring, and a session is kept nowhere else')
    return true
  } catch (error) {
    console.log(`  ✗ broke off: ${error instanceof Error ? error.message.split('\n')[0] : error}`)
    return false
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

const [only, ...wanted] = process.argv.slice(2)
const single = only === '--only' && all[`./${wanted[0]}.bench.ts`]
if (single) process.exit((await measure(single)) ? 0 : 1)

const self = fileURLToPath(import.meta.url)
// As the core is started.
const flags = ['--enable-experimental-regexp-engine-on-excessive-backtracks']
const starts = [only ?? '', ...wanted]
let broke = false
for (const name of Object.keys(all).map(nameOf)) {
  if (!starts.some((start) => name.startsWith(start))) continue
  broke = spawnSync(process.execPath, [...flags, self, '--only', name], { stdio: 'inherit' }).status !== 0 || broke
}
rmSync(dirname(self), { recursive: true, force: true })
process.exit(broke ? 1 : 0)
