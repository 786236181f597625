import { bodyOfKind } from '../lib/widgetBodies.ts'

/** What most desks are made of; text with formatting is the largest. */
const COMMON = ['page', 'sticky', 'note', 'task-list', 'table', 'markdown', 'card']

/** The first desk opens as quickly as every later one: its code comes while the window has nothing else to do. */
export function warmDesk(): void {
  const parts = [
    () => import('./DeskScreen.tsx'),
    // A letter that comes late has the whole desk laid out anew.
    () => document.fonts.load('19px "Patrick Hand"'),
    ...COMMON.map((kind) => () => bodyOfKind(kind)?.load()),
  ]
  const next = () => {
    const load = parts.shift()
    if (load) requestIdleCallback(() => Promise.resolve(load()).then(next, next), { timeout: 1000 })
  }
  if (typeof requestIdleCallback === 'function') next()
}
