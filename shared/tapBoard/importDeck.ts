// Boards that come from somebody else: what could harm this computer stays behind, and the rest is shown before it runs.
import { isObject, parseJson } from '../records/common.ts'
import type { TapBoardAction, TapBoardStep } from '../records/tapBoard.ts'
import { readAction } from './actions.ts'
import { parseDeckConfig, type TapBoardButton, type TapBoardConfig, type TapBoardPage } from './deck.ts'

const isSafe = (step: TapBoardStep): boolean => {
  if (step.type === 'run-shell') return false
  // A path may name any file, also one that came along.
  if (step.type === 'open-app') return !/[\\/]/.test(step.target)
  return step.type !== 'open-url' || /^https?:\/\//i.test(step.url.trim())
}

/** What is left of an action, and whether something was taken away. */
function cleanAction(action: TapBoardAction): { action: TapBoardAction; stripped: boolean } {
  if (action.type !== 'multi-step') {
    const isKept = readAction(action) !== null && isSafe(action)
    return isKept ? { action, stripped: false } : { action: { type: 'delay', ms: 0 }, stripped: true }
  }
  const steps = action.steps.filter(isSafe)
  return { action: { ...action, steps }, stripped: steps.length < action.steps.length }
}

/** Typing and shortcuts together can do whatever a person at the keyboard can. */
const usesKeyboard = (action: TapBoardAction): boolean =>
  (action.type === 'multi-step' ? action.steps : [action]).some(({ type }) => type === 'key-combo' || type === 'type-text')

export function sanitizeDeckConfig(deck: TapBoardConfig): { config: TapBoardConfig; strippedCount: number } {
  let strippedCount = 0
  const clean = (button: TapBoardButton): TapBoardButton => {
    if (button.kind !== 'action') return button
    const { action, stripped } = cleanAction(button.action)
    if (stripped) strippedCount++
    const label = stripped && !button.label ? 'Removed for safety' : button.label
    return { ...button, label, action, ...(usesKeyboard(action) && { unseen: true }) }
  }
  const pages = Object.entries(deck.pages).map(([name, page]): [string, TapBoardPage] => [
    name,
    {
      ...page,
      buttons: Object.fromEntries(Object.entries(page.buttons).flatMap(([slot, button]) => (button ? [[slot, clean(button)]] : []))),
    },
  ])
  return { config: { ...deck, pages: Object.fromEntries(pages) }, strippedCount }
}

/** The content of a whole widget. Its own board is used, never the one that all boards of the user share. */
export function importTapBoardContent(text: string): string {
  const content = parseJson(text)
  const deck = isObject(content) ? parseDeckConfig(content.taskDeck) : null
  return deck ? JSON.stringify({ taskDeck: sanitizeDeckConfig(deck).config }) : ''
}
