// Everything that a browsing run does to its page goes through here: counted, within its limits, and refused where it touches sign-ins,
// payments, human checks and files.
import { browserAgent } from '../../../bridge/families/browserAgent.ts'
import { type BrowserAction, MOST_TYPED, PRESSABLE_KEYS, WAIT_CAP_MS } from '../../../shared/browserAgent/actions.ts'
import { cutText } from '../../../shared/cutText.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { tellWindows } from '../../calls/events.ts'
import { leadsOutside } from '../../files/outside.ts'
import type { Guest } from '../../platform/contract.ts'
import {
  type Collected,
  chooseOption,
  collect,
  elementAt,
  findElement,
  flashBox,
  flashPoint,
  focusElement,
  type HiddenBanners,
  hideBanners,
  insertText,
  isFrameFocused,
  type PageElement,
  type PageText,
  readText,
  scrollPage,
  takeSnapshot,
} from './page.ts'
import { isWeighty, type RefusalCode, refusalFor } from './refusals.ts'
import { type AgentRun, findRun, guestOfRun, waitInRun } from './runs.ts'

/**
 * Step 120 still runs and the next is refused. Waiting and reading count like a press.
 */
export const HARD_STEP_CEILING = 120
const MAX_COLLECTED = 60
const MOST_SCROLL = 4000
const SETTLES_MS = 800
const LOAD_MS = 20_000
const INSIDE = 'it belongs to this computer or its network'

export type PageOperation =
  BrowserAction | { kind: 'read_page' } | { kind: 'dismiss_overlays' } | { kind: 'snapshot' } | { kind: 'screenshot' }

/**
 * A refusal code comes only with ok false, and the optional parts are filled by the kind of action
 * they belong to. pageUrl is missing when the run is refused before its page is asked, or when the
 * final checks discard the result.
 */
export interface AgentActionResult {
  ok: boolean
  refused?: RefusalCode
  detail: string
  pageUrl?: string
  collected?: Collected
  read?: PageText
  overlays?: HiddenBanners
  elements?: PageElement[]
  captchaPresent?: boolean
  image?: { base64Png: string; width: number; height: number }
}

const done = (detail = ''): AgentActionResult => ({ ok: true, detail })
const refuse = (refused: RefusalCode, detail = ''): AgentActionResult => ({ ok: false, refused, detail })

/**
 * The step is counted before the page is touched, so an action that is then refused or fails still
 * uses one up. Keep the count after the first three checks: a refusal there costs nothing.
 */
export async function performAgentAction(runId: string, action: PageOperation): Promise<AgentActionResult> {
  const run = findRun(runId)
  if (!run) return refuse('run_unknown')
  if (run.stop.signal.aborted) return refuse('run_stopped')
  if (run.steps >= HARD_STEP_CEILING) return refuse('step_ceiling')
  run.steps++
  const guest = guestOfRun(run)
  if (!guest) return refuse('browser_gone')
  const result = await perform(run, guest, action)
  // A run stopped during the action gets no result, though the action itself may already have
  // happened.
  if (run.stop.signal.aborted) return refuse('run_stopped')
  // Asked after the page has answered: it may have moved meanwhile, and what stands there is not for a model.
  if (SHOWS_PAGE.has(action.kind) && !(await mayRead(run, guest.address())))
    return refuse('bad_input', `This page cannot be read: ${INSIDE}.`)
  return { ...result, pageUrl: guest.address() }
}

/**
 * For these kinds the address is checked once the answer is there, and the answer is thrown away
 * if it fails. A new kind that hands page content to the caller belongs in this set.
 */
const SHOWS_PAGE: ReadonlySet<string> = new Set(['read_page', 'snapshot', 'collect', 'screenshot'])

/** Nothing of this computer or its network that the user has not named: a page from outside could lead there. */
export async function mayOpen(run: AgentRun, address: string): Promise<boolean> {
  const url = toHttpUrl(address)
  // Reached when toHttpUrl makes nothing of the address: blank, about: and data: pages pass, any
  // other scheme does not.
  if (!url) return /^(about:|data:|$)/i.test(address)
  // A name that nobody knows leads nowhere.
  return run.named.has(url.host) || (await leadsOutside(url).catch(() => true))
}

/** The name of a page that is shown may have led somewhere else when the browser asked for it. */
async function mayRead(run: AgentRun, address: string): Promise<boolean> {
  // A host that the user named is enough. Otherwise isInside closes the way without asking
  // mayOpen, and an address that can't be parsed is looked up as an empty host.
  const isNamed = run.named.has(URL.parse(address)?.host ?? '')
  return isNamed || (!run.isInside && (await mayOpen(run, address)))
}

async function perform(run: AgentRun, guest: Guest, action: PageOperation): Promise<AgentActionResult> {
  switch (action.kind) {
    case 'open_url':
      return openAddress(run, guest, action.url)
    case 'read_page':
      // No answer counts as an empty page here, and as no banners below, while collect and
      // snapshot turn it into a refusal.
      return { ...done(), read: (await readText(guest)) ?? { text: '', start: 0, total: 0 } }
    case 'dismiss_overlays':
      return { ...done(), overlays: (await hideBanners(guest)) ?? { hidden: [], unfroze: false } }
    case 'collect': {
      const collected = await collect(guest, action.what, MAX_COLLECTED)
      return collected ? { ...done(), collected } : refuse('browser_gone', 'collect failed')
    }
    case 'snapshot': {
      const shot = await takeSnapshot(guest)
      return shot ? { ...done(), elements: shot.elements, captchaPresent: shot.captchaPresent } : refuse('browser_gone', 'snapshot failed')
    }
    case 'screenshot':
      return takePicture(guest)
    case 'click':
      return clickElement(guest, action.elementIndex)
    case 'type':
      return typeIntoElement(guest, action)
    case 'select':
      return selectInElement(guest, action)
    case 'scroll':
      // Held between -4000 and 4000, so 9000 scrolls 4000. What isn't finite becomes 0 first,
      // because NaN would pass through both limits.
      await scrollPage(guest, Math.min(MOST_SCROLL, Math.max(-MOST_SCROLL, Number.isFinite(action.dy) ? action.dy : 0)))
      return done()
    case 'wait':
      await waitInRun(run, Math.min(WAIT_CAP_MS, Math.max(0, action.ms)))
      return done()
    case 'click_at':
      return clickPoint(guest, Math.round(action.x), Math.round(action.y))
    case 'type_text':
      return typeAtCaret(guest, action.text)
    case 'press_key':
      return pressKey(guest, action.key)
  }
}

async function openAddress(run: AgentRun, guest: Guest, typed: string): Promise<AgentActionResult> {
  const given = typed.trim()
  if (!given) return refuse('bad_input', 'no address')
  const url = toHttpUrl(given)
  if (!url) return refuse('bad_input', 'not a web address')
  if (!(await mayOpen(run, url.href))) return refuse('bad_input', INSIDE)
  // After 20 seconds the load is no longer waited for, but nothing here cancels it.
  const loaded = await Promise.race([
    guest.load(url.href),
    waitInRun(run, LOAD_MS).then(() => ({ ok: false as const, error: 'timed out' })),
  ])
  await waitInRun(run, SETTLES_MS)
  // A load that failed or timed out is still a completed step; the reason stands only in the
  // detail, and the caller has to read it there.
  return done(loaded.ok ? '' : `navigation settled with: ${loaded.error}`)
}

async function takePicture(guest: Guest): Promise<AgentActionResult> {
  // A failed capture throws, and is turned into a refusal so that the caller gets a result like
  // any other.
  try {
    const { png, width, height } = await guest.capture()
    return { ...done(), image: { base64Png: Buffer.from(png).toString('base64'), width, height } }
  } catch (fault) {
    return refuse('browser_gone', fault instanceof Error ? fault.message : '')
  }
}

async function clickElement(guest: Guest, index: number): Promise<AgentActionResult> {
  const element = await findElement(guest, index)
  if (!element) return refuse('element_gone')
  const { label, point, bounds } = element
  // Asked before the point, so a forbidden control is refused for what it is even when something
  // covers it. Both come before the flash, which therefore shows only on a press about to be
  // tried.
  const refused = refusalFor('click', element)
  if (refused) return refuse(refused, label)
  if (!point) return refuse('bad_input', `something else lies over “${label}”`)
  tellWindows(browserAgent.onPress, guest.id)
  await flashBox(guest, bounds)
  return pressAt(guest, point, element)
}

/** What lies there at the very moment of the press decides, not what was seen before. */
async function pressAt(guest: Guest, point: { x: number; y: number }, agreed: PageElement): Promise<AgentActionResult> {
  let refused: RefusalCode | null = null
  const isPressed = await guest.press(point.x, point.y, async () => {
    const hit = await elementAt(guest, point)
    // A new name alone doesn't stop the press: the element must also be weighty. Nothing found at
    // the point always stops it.
    const isOther = !hit || (hit.names !== agreed.names && isWeighty('click', hit))
    refused = (hit && refusalFor('click', hit)) || (isOther ? 'element_gone' : null)
    return refused === null
  })
  // The callback leaves its reason in refused. If the press failed without one, the element counts
  // as gone.
  if (!isPressed) return refuse(refused ?? 'element_gone', agreed.label)
  // The first press into a frame of another site often only gives that frame the keyboard, and not the field in it.
  const isMissed = agreed.editable && !(await elementAt(guest, null)) && (await isFrameFocused(guest))
  // Needs an editable target, no describable element with the keyboard, and the keyboard in a
  // frame. A link or a button element is therefore not pressed twice.
  if (isMissed) await guest.press(point.x, point.y)
  return done(agreed.label)
}

/**
 * With replace set, focusing also selects the old content, so the typed text takes its place. The
 * text itself goes through typeAtCaret, which judges whatever field really has the keyboard by
 * then.
 */
async function typeIntoElement(guest: Guest, action: BrowserAction & { kind: 'type' }): Promise<AgentActionResult> {
  const element = await findElement(guest, action.elementIndex)
  if (!element) return refuse('element_gone')
  if (!element.editable) return refuse('bad_input', 'not editable')
  const refused = refusalFor('type', element)
  if (refused) return refuse(refused, element.label)
  await flashBox(guest, element.bounds)
  await focusElement(guest, action.elementIndex, action.replace)
  // A site may hand the keyboard on, to a field for a password or a card.
  const typed = await typeAtCaret(guest, action.text)
  return typed.ok ? done(element.label) : typed
}

async function selectInElement(guest: Guest, { elementIndex, value }: BrowserAction & { kind: 'select' }): Promise<AgentActionResult> {
  const element = await findElement(guest, elementIndex)
  if (!element) return refuse('element_gone')
  // The option is set by script and not by a press, so only a real select will do, and it doesn't
  // matter whether something lies over it.
  if (element.tag !== 'select') return refuse('bad_input', 'not a select')
  const refused = refusalFor('select', element)
  if (refused) return refuse(refused, element.label)
  await flashBox(guest, element.bounds)
  return (await chooseOption(guest, elementIndex, value)) ? done(element.label) : refuse('bad_input', 'no such option')
}

async function clickPoint(guest: Guest, x: number, y: number): Promise<AgentActionResult> {
  // Rounding leaves NaN and infinity as they are, so they are caught here before the page is asked
  // about them.
  if (!Number.isFinite(x) || !Number.isFinite(y)) return refuse('bad_input')
  tellWindows(browserAgent.onPress, guest.id)
  await flashPoint(guest, x, y)
  const hit = await elementAt(guest, { x, y })
  // A frame that can't be asked may be the one that takes payments.
  if (!hit) return refuse('bad_input', 'what stands there could not be looked at')
  const refused = refusalFor('click', hit)
  if (refused) return refuse(refused, hit.label)
  // What was just judged becomes the agreed element, and pressAt looks once more in case the page
  // changed in between.
  return pressAt(guest, { x, y }, hit)
}

async function typeAtCaret(guest: Guest, text: string): Promise<AgentActionResult> {
  const field = await elementAt(guest, null)
  // Also the way out when nothing could be described, as in a frame that can't be asked: text is
  // never sent to an unknown field.
  if (!field?.editable) return refuse('bad_input', 'no field has the keyboard')
  const refused = refusalFor('type', field)
  if (refused) return refuse(refused, field.label)
  const words = cutText(text, MOST_TYPED)
  // Anything but a clear true from the page falls back to typing through the guest. Both use the
  // same text, cut to MOST_TYPED.
  if (!(await insertText(guest, words))) await guest.type(words)
  return done(field.label)
}

async function pressKey(guest: Guest, key: string): Promise<AgentActionResult> {
  const known = PRESSABLE_KEYS.find((one) => one === key)
  if (!known) return refuse('bad_input')
  // Enter may send a form, so the focused element is judged first; the other keys go straight
  // through.
  if (known === 'Enter') {
    const focused = await elementAt(guest, null)
    // Only a clear false lets Enter through with nothing described. Null, when the page didn't
    // answer, is treated like a focused frame and refused.
    if (!focused && (await isFrameFocused(guest)) !== false) return refuse('bad_input', 'what has the keyboard could not be looked at')
    const refused = focused && refusalFor('enter', focused)
    if (refused) return refuse(refused, focused.label)
  }
  await guest.key(known)
  return done()
}
