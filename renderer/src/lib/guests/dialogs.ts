// The small boxes in which a site tells or asks something. Left alone, the browser answers each of them with no, unseen.
import { showNotice } from '../notice/notices.ts'
import { askForText, askToConfirm, inTurn, tell } from '../prompt/prompts.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'
import type { SiteDialog } from './element.ts'

const MOST_IN_A_ROW = 5
/** A question that comes sooner after the last answer belongs to the same row. */
const QUIET_MS = 5000
/** For a site in an endless loop each no is only the next question: it waits for them. */
const REFUSED_MS = 1000
const WAITS_MS = 30_000
const rows = new WeakMap<HTMLElement, { count: number; answeredAt: number }>()

/** A site that asks without end would keep the user from everything else, the way out included. */
function countInRow(element: HTMLElement): number {
  const before = rows.get(element)
  const goesOn = before !== undefined && Date.now() - before.answeredAt < QUIET_MS
  const count = goesOn ? before.count + 1 : 1
  rows.set(element, { count, answeredAt: Number.POSITIVE_INFINITY })
  return count
}

/** One question of a site at a time waits for its user. */
const waiting = new WeakSet<HTMLElement>()

/** Before a question of the core opens over everything: who writes beside the site, or does not see it, is told, and answers when they like. */
export async function whenFree(element: HTMLElement, address: string): Promise<boolean> {
  if (isInSight(element) && !isWritingBeside(element)) return true
  if (waiting.has(element)) return false
  waiting.add(element)
  const host = URL.parse(address)?.host ?? 'A site'
  const isWanted = await new Promise<boolean>((done) => {
    showNotice({ text: `${host} has a question for you.`, icon: 'help', action: { label: 'See it', run: () => done(true) } }, WAITS_MS)
    setTimeout(done, WAITS_MS, false)
  })
  waiting.delete(element)
  return isWanted
}

/** Some guests run out of sight, and nobody could tell what their question is about. */
export function isInSight(element: HTMLElement): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return element.checkVisibility({ visibilityProperty: true }) && right > 0 && bottom > 0 && left < innerWidth && top < innerHeight
}

/** A box would take their words, and their Enter for an answer. What is pressed within another page nobody here can tell. */
export function isWritingBeside(element: HTMLElement): boolean {
  const active = document.activeElement
  if (!(active instanceof HTMLElement) || active === element) return false
  // One that has left the screen may hold the keyboard for a while.
  return isEditableTarget(active) || (active.localName === 'iframe' && isInSight(active))
}

export async function answerDialog(event: SiteDialog, element: HTMLElement, address: string): Promise<void> {
  event.preventDefault()
  const { dialog } = event
  const site = URL.canParse(address) ? new URL(address).host : 'This site'
  if (!isInSight(element) || isWritingBeside(element)) return refuse(dialog)
  const count = countInRow(element)
  if (count === MOST_IN_A_ROW + 1)
    showNotice(
      { text: `${site} asks without end. Until it is quiet for a while, its questions are answered with no.`, icon: 'block' },
      8000,
    )
  if (count > MOST_IN_A_ROW) await refuse(dialog)
  // Until it is its turn, somebody may have begun to write.
  else await inTurn(() => (isWritingBeside(element) ? refuse(dialog) : ask(event, `${site} says`)))
  const row = rows.get(element)
  if (row) row.answeredAt = Date.now()
}

async function refuse(dialog: SiteDialog['dialog']): Promise<void> {
  await new Promise((done) => setTimeout(done, REFUSED_MS))
  dialog.cancel()
}

async function ask({ messageType, messageText: body, defaultPromptText, dialog }: SiteDialog, title: string): Promise<void> {
  if (messageType === 'prompt') {
    const text = await askForText({ title, label: body, initial: defaultPromptText, isSecret: true })
    if (text === null) dialog.cancel()
    else dialog.ok(text)
  } else if (messageType === 'confirm') {
    if (await askToConfirm({ title, body, confirmLabel: 'OK' })) dialog.ok()
    else dialog.cancel()
  } else {
    await tell({ title, body, confirmLabel: 'OK' })
    dialog.ok()
  }
}
