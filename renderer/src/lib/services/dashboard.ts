// Figures and memory of the small dashboards at the top of modules.
import { useState } from 'react'
import { readStored, writeStored } from '../storeKit/stored.ts'

const day = 86_400_000
const week = 7 * day

/** How many more or fewer in the last seven days than in the seven before. */
export function sevenDayDelta(times: readonly number[], now = Date.now()): { dir: 'up' | 'down' | 'flat'; text: string } {
  const between = (from: number, to: number) => times.filter((time) => time > from && time <= to).length
  const change = between(now - week, now) - between(now - 2 * week, now - week)
  if (!change) return { dir: 'flat', text: '0' }
  return change > 0 ? { dir: 'up', text: `+${change}` } : { dir: 'down', text: `−${-change}` }
}

/** Counts of seven days each, oldest first; the last one ends now. */
export function weeklyBuckets(times: readonly number[], count = 8, now = Date.now()): number[] {
  const buckets = Array.from({ length: count }, () => 0)
  for (const time of times) {
    const at = count - 1 - Math.floor((now - time) / week)
    if (time <= now && at >= 0) buckets[at] = (buckets[at] ?? 0) + 1
  }
  return buckets
}

export function countsPerGroup<T>(list: readonly T[], keyOf: (item: T) => string): { label: string; value: number }[] {
  const counts = new Map<string, number>()
  for (const item of list) counts.set(keyOf(item), (counts.get(keyOf(item)) ?? 0) + 1)
  return [...counts].map(([label, value]) => ({ label, value })).sort((a, b) => b.value - a.value)
}

/** The sections of a module's dashboard that the user has put away. */
export function useHiddenSections(module: string) {
  const key = `zv.moduleDashboard.${module}`
  const [hidden, setHidden] = useState<ReadonlySet<string>>(() => {
    const stored = readStored(key)
    return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [])
  })
  const toggle = (section: string) => {
    const next = new Set(hidden)
    if (!next.delete(section)) next.add(section)
    setHidden(next)
    writeStored(key, [...next])
  }
  return { hidden, toggle }
}
