// From the answers of the interview to an arrangement of the home screen.
import { fitHomeSize, homeWidgetDef } from '../layout/catalogue.ts'
import { offeredWidgets } from '../layout/offered.ts'
import type { HomeSize, HomeSurface, HomeWidgetSlot } from '../types.ts'
import { type Question, speaksFor } from './questions.ts'

export interface Answers {
  choices: Readonly<Record<string, readonly string[]>>
  other: Readonly<Record<string, string>>
}
export interface PlannedWidget {
  widget: string
  size: HomeSize
  reason: string
}
export interface HomePlan {
  surface?: HomeSurface
  widgets: readonly PlannedWidget[]
}

const MOST = { main: 3, rail: 5 }

/** The answers as text, for whoever refines the plan. */
export function summarizeAnswers(questions: readonly Question[], { choices, other }: Answers): string {
  const lines = questions.flatMap(({ id, prompt, options }) => {
    const labels = (choices[id] ?? []).flatMap((chosen) => options.find((option) => option.id === chosen)?.label ?? [])
    const own = other[id]?.trim()
    const parts = [...labels, ...(own ? [`in their words: "${own}"`] : [])]
    return parts.length ? `${prompt} → ${parts.join('; ')}` : []
  })
  return lines.join('\n') || '(they skipped every question)'
}

/** Takes from a proposal what this dashboard can hold. A proposal without any of that changes nothing. */
export function normalizeHomePlan(proposed: readonly Partial<PlannedWidget>[] | null | undefined, current: HomePlan): HomePlan {
  const offered = new Map(offeredWidgets(current.surface).map((entry) => [entry.id, entry]))
  const taken = new Map<string, PlannedWidget>()
  for (const { widget = '', size, reason } of proposed ?? []) {
    const entry = offered.get(widget)
    if (!entry || taken.has(widget)) continue
    const known = current.widgets.find((one) => one.widget === widget)?.reason
    taken.set(widget, { widget, size: fitHomeSize(entry, size ?? entry.defaultSize), reason: reason?.trim() || known || '' })
  }
  const column = (name: 'main' | 'rail') =>
    [...taken.values()].filter(({ widget }) => homeWidgetDef(widget).defaultCol === name).slice(0, MOST[name])
  const widgets = [...column('main'), ...column('rail')]
  return widgets.length ? { ...current, widgets } : current
}

/** Stand in the plan when the answers leave room. */
const USUAL: readonly [string, string][] = [
  ['agenda', 'What today holds'],
  ['one-thing', 'The one task that needs you most'],
  ['where-was-i', 'The way back into your work'],
  ['focus-timer', 'Five minutes to get going'],
  ['quick', 'Ways to begin'],
  ['navigator', 'Your rooms and desks'],
]

export function planFromAnswers(questions: readonly Question[], { choices }: Answers): HomePlan {
  const votes = new Map<string, { count: number; reason: string }>()
  const named = questions.flatMap(({ id }) => speaksFor(id, choices[id] ?? []))
  for (const [widget, reason] of [...named, ...USUAL]) {
    const known = votes.get(widget)
    if (known) known.count++
    else votes.set(widget, { count: 1, reason })
  }
  // Equals keep the order in which the answers named them.
  const ranked = [...votes].sort(([, a], [, b]) => b.count - a.count).map(([widget, { reason }]) => ({ widget, reason }))
  return normalizeHomePlan(ranked, { widgets: [] })
}

/** The plan's cards; whatever the user has set up themselves stays, behind them if the plan leaves it out. */
export function applyHomePlan({ widgets }: HomePlan, slots: readonly HomeWidgetSlot[]): HomeWidgetSlot[] {
  const own = slots.filter(({ config }) => config && Object.keys(config).length > 0)
  const planned = widgets.map(({ widget, size }): HomeWidgetSlot => {
    const kept = own.find((slot) => slot.widget === widget)
    return kept ? { ...kept, size } : { key: widget, widget, size }
  })
  const keys = new Set(planned.map(({ key }) => key))
  return [...planned, ...own.filter(({ key }) => !keys.has(key))]
}
