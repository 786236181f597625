// What follows from where the people of an organisation are: who can hand work on, who could meet, who is alone with their hours.

import type { MapPerson, WorkWindow } from '../service/orgs.ts'
import type { PresenceStatus } from '../service/people.ts'
import { DEFAULT_WORK_WINDOW, type LocalDay, localDay } from './daylight.ts'

export type TeamMember = Pick<
  MapPerson,
  'accountId' | 'handle' | 'firstName' | 'lastName' | 'department' | 'managerAccountId' | 'lat' | 'lng' | 'tzOffsetMin'
> & { workWindow?: WorkWindow | null; liveStatus: PresenceStatus }

const nameOf = ({ firstName, lastName, handle }: TeamMember) => [firstName, lastName].filter(Boolean).join(' ') || handle

/** Null without a place and a clock. */
export function dayOf(
  { lat, lng, tzOffsetMin, workWindow }: Pick<TeamMember, 'lat' | 'lng' | 'tzOffsetMin' | 'workWindow'>,
  now: number,
): LocalDay | null {
  if (lat === null || lng === null || tzOffsetMin === null) return null
  return localDay({ lat, lng }, tzOffsetMin, now, workWindow ?? DEFAULT_WORK_WINDOW)
}

export interface Handoff<Person> {
  from: Person
  to: Person
  sameTeam: boolean
}
/** Each receiver serves one giver; pairs of one team come first. */
export function followTheSunHandoffs<Person extends TeamMember>(people: readonly Person[], now: number): Handoff<Person>[] {
  const labelled = people.map((person) => ({ person, label: dayOf(person, now)?.workLabel }))
  const free = labelled
    .filter(({ person, label }) => label === 'Early hours' || (label === 'Working hours' && person.liveStatus !== 'offline'))
    .map(({ person }) => person)
  const pairs: Handoff<Person>[] = []
  for (const { person: from, label } of labelled) {
    if (label !== 'Wrapping up' || !free.length) continue
    const mate = free.find(({ department }) => department && department === from.department)
    const to = mate ?? free[0]
    if (!to) continue
    free.splice(free.indexOf(to), 1)
    pairs.push({ from, to, sameTeam: mate !== undefined })
  }
  return [...pairs.filter(({ sameTeam }) => sameTeam), ...pairs.filter(({ sameTeam }) => !sameTeam)]
}

type Clock = Pick<TeamMember, 'tzOffsetMin' | 'workWindow'>

/** Hours of a day in which both work, to the half hour. The clock wraps: a window may lie on both sides of midnight in UTC. */
export function overlapHours(first: Clock, second: Clock): number {
  if (first.tzOffsetMin === null || second.tzOffsetMin === null) return 0
  const one = first.workWindow ?? DEFAULT_WORK_WINDOW
  const other = second.workWindow ?? DEFAULT_WORK_WINDOW
  if (one.start >= one.end || other.start >= other.end) return 0
  const shift = (first.tzOffsetMin - second.tzOffsetMin) / 60
  let hours = 0
  for (let days = -2; days <= 2; days++) {
    const start = other.start + shift + days * 24
    hours += Math.max(0, Math.min(one.end, start + other.end - other.start) - Math.max(one.start, start))
  }
  return Math.round(hours * 2) / 2
}

/** People with the same hours are counted once: pairs of people grow with the square, pairs of hours hardly. */
function groupByHours<Person extends TeamMember>(people: readonly Person[]) {
  const hours: Clock[] = []
  const sizes: number[] = []
  const known = new Map<string, number>()
  const groupOf = people.map((person) => {
    const { start, end } = person.workWindow ?? DEFAULT_WORK_WINDOW
    const key = `${person.tzOffsetMin} ${start} ${end}`
    const at = known.get(key) ?? hours.length
    if (at === hours.length) {
      known.set(key, at)
      hours.push(person)
      sizes.push(0)
    }
    sizes[at] = (sizes[at] ?? 0) + 1
    return at
  })
  return { groupOf, sizes, overlaps: hours.map((one) => hours.map((other) => overlapHours(one, other))) }
}

export interface Connection<Person> {
  a: Person
  b: Person
  overlapHours: number
}
export function suggestConnections<Person extends TeamMember>(people: readonly Person[], least = 3, limit = 6): Connection<Person>[] {
  const placed = people.filter(({ department }) => department)
  const { groupOf, overlaps } = groupByHours(placed)
  // Which departments share which number of hours: without this a lonely best value would be looked for among all pairs.
  const teams = new Map<string, { department: string | null; group: number }>()
  placed.forEach(({ department }, at) => {
    const group = groupOf[at] ?? 0
    teams.set(`${group} ${department}`, { department, group })
  })
  const kinds = [...teams.values()]
  const partners = new Map<string, Set<number>>()
  const values = new Set<number>()
  for (const one of kinds) {
    const shared = new Set(
      kinds.filter(({ department }) => department !== one.department).map(({ group }) => overlaps[one.group]?.[group] ?? 0),
    )
    partners.set(`${one.group} ${one.department}`, shared)
    for (const value of shared) if (value >= least) values.add(value)
  }
  const found: Connection<Person>[] = []
  for (const value of [...values].sort((a, b) => b - a)) {
    for (const [at, a] of placed.entries()) {
      const group = groupOf[at] ?? 0
      if (!partners.get(`${group} ${a.department}`)?.has(value)) continue
      for (let next = at + 1; next < placed.length; next++) {
        const b = placed[next] as Person
        if (overlaps[group]?.[groupOf[next] ?? 0] !== value || a.department === b.department) continue
        if (a.managerAccountId === b.accountId || b.managerAccountId === a.accountId) continue
        found.push({ a, b, overlapHours: value })
        if (found.length === limit) return found
      }
    }
  }
  return found
}

export interface IsolatedPerson<Person> {
  person: Person
  medianOverlap: number
}
export function findTimezoneIsolated<Person extends TeamMember>(people: readonly Person[], bound = 2, limit = 5): IsolatedPerson<Person>[] {
  const known = people.filter(({ tzOffsetMin }) => tzOffsetMin !== null)
  if (known.length < 3) return []
  const { groupOf, sizes, overlaps } = groupByHours(known)
  const medians = sizes.map((_, own) => {
    const row = sizes
      .map((size, group) => ({ hours: overlaps[own]?.[group] ?? 0, count: group === own ? size - 1 : size }))
      .sort((one, other) => one.hours - other.hours)
    const valueAt = (index: number) => {
      let passed = 0
      return (
        row.find(({ count }) => {
          passed += count
          return passed > index
        })?.hours ?? 0
      )
    }
    const others = known.length - 1
    return others % 2 ? valueAt((others - 1) / 2) : (valueAt(others / 2 - 1) + valueAt(others / 2)) / 2
  })
  return known
    .map((person, at) => ({ person, median: medians[groupOf[at] ?? 0] ?? 0 }))
    .filter(({ median }) => median < bound)
    .map(({ person, median }) => ({ person, medianOverlap: Math.round(median * 10) / 10 }))
    .sort((one, other) => one.medianOverlap - other.medianOverlap)
    .slice(0, limit)
}

export interface ReportingTree<Person> {
  roots: readonly Person[]
  childrenOf(accountId: string): readonly Person[]
}
/** People whose reporting lines form a loop stand below nobody and are no roots. */
export function buildReportingTree<Person extends TeamMember>(people: readonly Person[]): ReportingTree<Person> {
  const known = new Set(people.map(({ accountId }) => accountId))
  const sorted = people
    .map((person) => ({ person, name: nameOf(person) }))
    .sort((one, other) => one.name.localeCompare(other.name))
    .map(({ person }) => person)
  const roots: Person[] = []
  const children = new Map<string, Person[]>()
  for (const person of sorted) {
    const { managerAccountId: manager, accountId } = person
    if (!manager || manager === accountId || !known.has(manager)) roots.push(person)
    else children.set(manager, [...(children.get(manager) ?? []), person])
  }
  return { roots, childrenOf: (accountId) => children.get(accountId) ?? [] }
}
