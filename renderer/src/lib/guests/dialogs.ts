// The small boxes in which a site tells or asks something. Left alone, the browser answers each of them with no, unseen.
import { askForText, askToConfirm, tell } from '../prompt/prompts.ts'
import type { SiteDialog } from './element.ts'

const MOST = 5
const WITHIN = 10_000
const recent = new WeakMap<HTMLElement, number[]>()

/** A site that asks without end would keep the user from everything else, the way out included. */
function asksTooOften(element: HTMLElement): boolean {
  const now = Date.now()
  const times = (recent.get(element) ?? []).filter((time) => now - time < WITHIN)
  recent.set(element, [...times, now])
  return times.length >= MOST
}

/** Some guests run out of sight, and nobody could tell what their question is about. */
function isInSight(element: HTMLElement): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return element.checkVisibility({ visibilityProperty: true }) && right > 0 && bottom > 0 && left < innerWidth && top < innerHeight
}

export async function answerDialog(event: SiteDialog, element: HTMLElement, address: string): Promise<void> {
  event.preventDefault()
  const { messageType, messageText: body, defaultPromptText, dialog } = event
  if (!isInSight(element) || asksTooOften(element)) return dialog.cancel()
  const title = `${URL.canParse(address) ? new URL(address).host : 'This site'} says`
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
