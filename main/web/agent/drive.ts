// A task typed in words is carried out on a page: look, ask the model for one step, check it, ask the user, do it, and look again.
import { browserAgent } from '../../../bridge/families/browserAgent.ts'
import type { RequestBlock } from '../../../shared/ai/messages.ts'
import { type BrowserAction, describeActionBriefly, MUTATING_KINDS, sanitiseBrowserAction } from '../../../shared/browserAgent/actions.ts'
import type { BrowserAgentEvent, BrowserAgentOutcome, BrowserRunStart, RunCost } from '../../../shared/browserAgent/events.ts'
import { type AgentFindings, findingsDigest, hasFindings, mergeFindings, noFindings } from '../../../shared/browserAgent/findings.ts'
import { enforceAgentStatus } from '../../ai/agent/envelope.ts'
import { tellWindows } from '../../calls/events.ts'
import { platform } from '../../platform/contract.ts'
import { estimateCostMicros } from '../../upkeep/usage.ts'
import { consentHostOf, grantConsent } from '../consent/consent.ts'
import { addressesIn, gateFor, KnownAddresses, type Wish, wishFor } from './consents.ts'
import { outlineElement, type PageText } from './page.ts'
import { type AgentActionResult, mayOpen, type PageOperation, performAgentAction } from './perform.ts'
import { type AgentRun, type ConsentAnswer, createAgentRun, endAgentRun, guestOfRun } from './runs.ts'
import { runBrowserAgentStep } from './step.ts'
import {
  capElements,
  collectResultLine,
  detectStall,
  elementLine,
  overlayNotice,
  type PastRound,
  pageTextLine,
  roundSignature,
  stallNotice,
  stallSummary,
  steerNotice,
  transcript,
} from './texts.ts'

/**
 * Counts rounds, not actions: a round whose reply is unusable or whose action is called off uses
 * up one as well.
 */
const MODEL_ROUND_BUDGET = 24
const AFTER_STEP_MS = 400
const MOST_UNUSABLE = 3
const MOST_INVALID = 4

/**
 * Written as a condition so that `runId` is taken off each kind of event by itself; `Omit` on the
 * whole union would keep only the fields that all kinds share.
 */
type Told<Event> = Event extends BrowserAgentEvent ? Omit<Event, 'runId'> : never
type News = Told<BrowserAgentEvent>

/** What ends a run, thrown from wherever it is noticed. */
class RunEnd extends Error {
  readonly outcome: BrowserAgentOutcome
  constructor(outcome: BrowserAgentOutcome, summary: string) {
    super(summary)
    this.outcome = outcome
  }
}

/**
 * What one round has seen. `indices` holds the elements the model was shown and so the only ones
 * its next action may name; `read` serves to notice a standstill and to tell how far the text was
 * read.
 */
interface Observation {
  round: number
  url: string
  mode: 'dom' | 'screenshot'
  indices: Set<number>
  read: PageText
  content: string | RequestBlock[]
}

/**
 * One run from start to end. `#go` repeats look, think, ask and act, and these leave behind what
 * the next round needs: the last result, the findings, the digests of past rounds. Planned ends
 * are thrown as a `RunEnd` from any depth, and `drive` turns them into the `finished` event.
 */
class BrowsingRun {
  readonly #run: AgentRun
  readonly #task: string
  readonly #startUrl: string
  readonly #emit: (event: BrowserAgentEvent) => void
  readonly #addresses = new KnownAddresses()
  /** The hosts whose pages the model has seen. */
  readonly #seenHosts = new Set<string>()
  readonly #past: PastRound[] = []
  /**
   * Grows together with `#keys`, one entry for each valid action, so that the same position in
   * both means the same round.
   */
  readonly #signatures: string[] = []
  readonly #keys: string[] = []
  readonly #cost: RunCost = { inputTokens: 0, outputTokens: 0, costMicros: 0 }
  #findings: AgentFindings = noFindings()
  #rounds = 0
  /**
   * Steps without success since the last action that worked: unusable replies, invalid actions,
   * refusals and changed pages add to the same number.
   */
  #failures = 0
  #lastResult = '(no action yet)'
  #stall = ''

  constructor(run: AgentRun, { task, startUrl = '' }: BrowserRunStart, emit: (event: BrowserAgentEvent) => void) {
    this.#run = run
    this.#task = task
    this.#startUrl = startUrl
    this.#emit = emit
    this.#hear(`${task} ${startUrl}`)
    // The user has opened it, wherever it is.
    const here = URL.parse(guestOfRun(run)?.address() ?? '')?.host
    if (here) run.named.add(here)
  }

  async drive(): Promise<void> {
    this.#tell({ kind: 'started', task: this.#task })
    let end: RunEnd
    try {
      await this.#go()
      end = new RunEnd('budget', 'The round budget ran out before the task finished.')
    } catch (fault) {
      if (!(fault instanceof RunEnd)) console.error('[browser-agent] a run broke off:', fault)
      end =
        fault instanceof RunEnd
          ? fault
          : new RunEnd('failed', 'Something went wrong in Ombrix, so the run has ended. The page stays as it is.')
    }
    const { outcome, message: summary } = end
    this.#tell({ kind: 'finished', outcome, summary, rounds: this.#rounds, cost: { ...this.#cost }, findings: this.#findings })
  }

  #tell(news: News): void {
    this.#emit({ ...news, runId: this.#run.id } as BrowserAgentEvent)
  }

  /** What the user says may name addresses, also such of their own network. */
  #hear(text: string): void {
    this.#addresses.learn(text)
    for (const { host } of addressesIn(text)) this.#run.named.add(host)
  }

  #fail(result: string): void {
    this.#failures++
    this.#lastResult = result
  }

  async #perform(action: PageOperation): Promise<AgentActionResult> {
    const result = await performAgentAction(this.#run.id, action)
    // These two mean that the run is over, so they end it here; other refusals go back to the
    // caller, who may tell the model.
    if (result.refused === 'run_stopped' || result.refused === 'run_unknown') throw new RunEnd('stopped', 'Stopped by the user.')
    return result
  }

  async #go(): Promise<void> {
    if (this.#startUrl) {
      // Opened without `#mayAct`, since `#hear` has already taken the address as the user's own.
      // If it fails for another reason than a stop, the first round looks at whatever page is
      // there.
      const opened = await performAgentAction(this.#run.id, { kind: 'open_url', url: this.#startUrl })
      if (opened.refused === 'run_stopped') throw new RunEnd('stopped', 'Stopped before it began.')
    }
    while (this.#rounds < MODEL_ROUND_BUDGET) {
      this.#rounds++
      const seen = await this.#observe()
      const step = await this.#think(seen)
      if (!step) continue
      if (!(await this.#mayAct(step.action, seen))) continue
      await this.#act(step, seen)
    }
  }

  // ── look ───────────────────────────────────────────────────────────────────
  async #observe(): Promise<Observation> {
    const round = this.#rounds
    // Banners go first, so that the snapshot and the text are taken of the page without them.
    const banners = await this.#perform({ kind: 'dismiss_overlays' })
    const shot = await this.#perform({ kind: 'snapshot' })
    const text = await this.#perform({ kind: 'read_page' })
    for (const { refused, detail } of [shot, text]) {
      // The guest is checked as well: where it is still there, the round goes on with whatever
      // could be read, even if that is nothing.
      if (refused === 'browser_gone' && !guestOfRun(this.#run)) throw new RunEnd('failed', 'The browser surface went away mid-run.')
      // The detail becomes the user's summary. Thrown before the content is put together, so
      // nothing of such a page reaches the model.
      if (refused === 'bad_input') throw new RunEnd('blocked', detail)
    }
    const { kept, dropped } = capElements(shot.elements ?? [])
    const mode = kept.length ? 'dom' : 'screenshot'
    const url = shot.pageUrl || text.pageUrl || ''
    const read = text.read ?? { text: '', start: 0, total: 0 }
    const host = URL.parse(url)?.host
    if (host) this.#seenHosts.add(host)
    this.#tell({ kind: 'round', round, mode, url })

    // `splice(0)` empties the run's own list, so each remark is delivered in one round, and one
    // that arrives later waits for the next.
    const remarks = this.#run.remarks.splice(0)
    if (remarks.length) {
      for (const remark of remarks) this.#hear(remark)
      this.#tell({ kind: 'steered', round, text: remarks.join(' · ') })
    }
    // As a JSON string the page's words stay on one line, so a line break in them can't begin a
    // new line of the message.
    const boxes = this.#run.boxes.splice(0).map((box) => `The page showed a box, which was dismissed: ${JSON.stringify(box)}`)
    const lines = [
      steerNotice(remarks, this.#task),
      `TASK: ${this.#task}`,
      `ROUND ${round} of ${MODEL_ROUND_BUDGET}.`,
      `RESULT OF YOUR LAST ACTION: ${this.#lastResult}`,
      this.#stall,
      overlayNotice(banners.overlays),
      ...boxes,
      'RECORDED SO FAR (this is what the user receives — earlier pages are no',
      'longer in your context, so anything missing here is lost):',
      findingsDigest(this.#findings),
      'OBSERVATION',
      `URL: ${url || '(no page loaded)'}`,
      shot.captchaPresent && 'A CAPTCHA is present on this page — you cannot solve it; if it blocks the task, report need_input.',
      pageTextLine(read),
    ]
    let picture: AgentActionResult['image']
    if (mode === 'dom') {
      lines.push('ELEMENTS:', ...kept.map(elementLine))
      if (dropped) {
        lines.push(
          `(${dropped} lower-priority elements omitted — mostly nav, footer and boilerplate. Scroll or open a more specific page if what you need is not listed.)`,
        )
      }
    } else {
      picture = (await this.#perform({ kind: 'screenshot' })).image
      lines.push(
        picture
          ? `SCREENSHOT MODE: the page has no structural elements to list. Act with click_at/type_text using coordinates in the ${picture.width}x${picture.height} screenshot below.`
          : 'The page could not be observed at all this round; wait or navigate.',
      )
    }
    const said = lines.filter(Boolean).join('\n')
    const content: Observation['content'] = picture
      ? [
          { type: 'text', text: said },
          { type: 'image', source: { type: 'base64', media_type: 'image/png', data: picture.base64Png } },
        ]
      : said
    // Only the kept ones: an element that was left out for length has a number on the page, but
    // naming it counts as invalid.
    return { round, url, mode, indices: new Set(kept.map(({ idx }) => idx)), read, content }
  }

  // ── think ──────────────────────────────────────────────────────────────────
  async #think(seen: Observation): Promise<{ action: BrowserAction; narration: string } | null> {
    const { round, url, mode, indices, read, content } = seen
    const past = this.#past.length
    const { signal } = this.#run.stop
    const { envelope, rawAssistant, usage, error, needsApiKey } = await runBrowserAgentStep(
      transcript(this.#past, content),
      past >= 2 ? 2 * past - 3 : -1,
      signal,
    )
    // Checked before the reply is, since a request cut off by the stop would otherwise count as an
    // unusable reply.
    if (signal.aborted) throw new RunEnd('stopped', 'Stopped by the user.')
    this.#cost.inputTokens += usage.input
    this.#cost.outputTokens += usage.output
    this.#cost.costMicros += estimateCostMicros(usage.model, usage.input, usage.output)
    const where = `ROUND ${round} at ${url || '(no page)'}`
    if (!envelope) {
      this.#past.push({ digest: `${where} — the reply could not be used.`, reply: rawAssistant || '(unusable reply)' })
      this.#fail(`Your reply could not be used: ${error ?? 'no envelope'}. Reply with ONLY the JSON object.`)
      if (needsApiKey) throw new RunEnd('failed', error ?? 'No API key.')
      if (this.#failures >= MOST_UNUSABLE)
        throw new RunEnd('failed', rawAssistant || !error ? 'The model returned unusable output three times.' : error)
      return null
    }
    const { narration } = envelope
    // Merged before the status is looked at, so what comes along with “done” is still in the
    // `finished` event.
    if (hasFindings(envelope.findings)) this.#findings = mergeFindings(this.#findings, envelope.findings)
    this.#past.push({ digest: `${where} — ${narration || 'acted'}`, reply: rawAssistant })
    const action = sanitiseBrowserAction(envelope.action, { knownIndices: indices, coordinateMode: mode === 'screenshot' })
    const said = { status: envelope.status, blocker: envelope.blocker, actionCount: action ? 1 : 0, narration }
    // Earlier failures are passed along because a “done” right after one may not stand: it can
    // come back as `blocked`, and the summary below then says that the last step had not worked.
    const { status, blocker } = enforceAgentStatus({ ...said, priorFailedCount: this.#failures })
    if (status === 'done') throw new RunEnd('done', narration || 'Done.')
    if (envelope.status === 'done' && status === 'blocked')
      throw new RunEnd('blocked', `${narration} Its last step had not worked, so please look whether all is there.`.trim())
    if (status === 'blocked' || status === 'need_input') {
      this.#tell({ kind: 'needs_human', reason: blocker ?? '' })
      throw new RunEnd(status, blocker ?? '')
    }
    if (!action) {
      this.#fail(
        'Your action was invalid (unknown kind, an element index not in the observation, or a coordinate action outside screenshot mode). Choose again.',
      )
      if (this.#failures >= MOST_INVALID) throw new RunEnd('failed', 'The model kept proposing invalid actions.')
      return null
    }
    this.#signatures.push(roundSignature({ url, textStart: read.start, elementCount: indices.size, textSample: read.text }))
    this.#keys.push(JSON.stringify(action))
    // The current round is already in both lists. A `stop` throws before the action is done; a
    // `warn` lets it go ahead and puts the notice into the next round.
    const stall = detectStall(this.#signatures, this.#keys)
    const label = describeActionBriefly(action)
    if (stall === 'stop') throw new RunEnd('failed', stallSummary(label, round))
    this.#stall = stall === 'warn' ? stallNotice(label) : ''
    return { action, narration }
  }

  // ── ask ────────────────────────────────────────────────────────────────────
  async #mayAct(action: BrowserAction, seen: Observation): Promise<boolean> {
    const guest = guestOfRun(this.#run)
    // True here means go on, not allowed: without a guest, or where `wishFor` gives null, `#act`
    // tries the step and reports what came of it.
    if (!guest) return true
    if (action.kind === 'open_url') {
      if (!(await mayOpen(this.#run, action.url))) return true
      const deed = await this.#addresses.deedOf(guest, action.url)
      // A deed is asked about even where the site is allowed, and a yes settles it, so no second
      // question about the address follows.
      if (deed) await this.#agree({ wants: deed, always: true, element: null }, action.url)
      if (deed || (await this.#addresses.isHarmless(guest, action.url, this.#seenHosts))) return true
      const wants = `open ${action.url}, an address that neither you nor a page has named. It may carry words from the pages before`
      await this.#agree({ wants, always: false, element: null }, action.url)
      return true
    }
    if (!MUTATING_KINDS.has(action.kind)) return true
    const wish = await wishFor(guest, action)
    if (!wish) return true
    const isHere = () => consentHostOf(guest.address()) === consentHostOf(seen.url)
    if (isHere()) await this.#agree(wish, guest.address())
    // The answer may take minutes. What was planned for one page is not done on another, nor to another button.
    const now = await wishFor(guest, action)
    // The wording is the test: if “Next” has become “Buy now” in the meantime, the wish reads
    // differently and the step isn't done.
    if (isHere() && now?.wants === wish.wants) return true
    this.#fail('The page changed before your action could be done, so it was not done. Look again.')
    return false
  }

  /** Throws when the user does not agree. */
  async #agree(wish: Wish, address: string): Promise<void> {
    const gate = gateFor(address, wish.always)
    if (!gate.ask) return
    const guest = guestOfRun(this.#run)
    // In place before the question is told, so an answer that comes at once finds someone waiting.
    const answered = new Promise<ConsentAnswer>((done) => {
      this.#run.waiter = done
    })
    if (guest && wish.element !== null) await outlineElement(guest, wish.element)
    this.#tell({ kind: 'consent_required', host: gate.label, rememberable: gate.rememberable, wants: wish.wants })
    // A stop may have come during the outlining; the run then ends without waiting for an answer.
    if (this.#run.stop.signal.aborted) throw new RunEnd('stopped', 'Stopped by the user.')
    const { granted, remember } = await answered
    if (guest && !guest.gone) await outlineElement(guest, null)
    if (!guestOfRun(this.#run)) throw new RunEnd('failed', 'The browser surface went away mid-run.')
    if (!granted) throw new RunEnd('denied', `You declined to let Ombrix act on ${gate.label}.`)
    // What is asked about each time isn't rememberable, so `remember` is passed over there and
    // grants nothing lasting.
    if (remember && gate.rememberable) grantConsent(gate.host)
  }

  // ── act ────────────────────────────────────────────────────────────────────
  async #act({ action, narration }: { action: BrowserAction; narration: string }, { round, url, read }: Observation): Promise<void> {
    const result = await this.#perform(action)
    const { ok, refused = null, detail } = result
    // Told for refused steps too, and before the run can end below. The cost is copied because the
    // run goes on adding to its own. For the text “Glazes” read from 0 the window is 0 to 6 of 6.
    this.#tell({
      kind: 'acted',
      round,
      narration,
      action,
      ok,
      refused,
      detail,
      url: result.pageUrl || url,
      cost: { ...this.#cost },
      readWindow: { start: read.start, end: read.start + read.text.length, total: read.total },
    })
    if (refused === 'step_ceiling') throw new RunEnd('budget', 'The bridge step ceiling was reached.')
    // This doesn't end the run: the step counts as failed below, and the model may go on with what
    // needs no sign-in.
    if (refused === 'credential_field' || refused === 'credential_submit') {
      this.#tell({ kind: 'needs_human', reason: 'This needs a sign-in — that part is yours.' })
    }
    if (!ok) {
      this.#fail(
        `${action.kind} was REFUSED: ${refused}${detail && ` (${detail})`}. Do not retry it; re-plan or report blocked/need_input.`,
      )
      return
    }
    // One success clears the count, so the limits apply to failures in a row.
    this.#failures = 0
    this.#lastResult =
      action.kind === 'collect' && result.collected
        ? collectResultLine(action.what, result.collected)
        : `${action.kind} succeeded${detail && ` on ${JSON.stringify(detail)}`}.`
    // Gives the page time to react before the next look. The result is ignored, as a stop during
    // the wait is noticed by the next round's first `#perform`.
    await performAgentAction(this.#run.id, { kind: 'wait', ms: AFTER_STEP_MS })
  }
}

/** Answers at once; the run goes on and tells the windows what it does. */
export function runBrowserAgent(input: BrowserRunStart & { onEvent?(event: BrowserAgentEvent): void }): { runId: string } {
  const guest = platform().guests.get(input.wcId)
  if (!guest || guest.gone) throw new Error('Open a page first, so that Ombrix has something to work on.')
  const run = createAgentRun(guest)
  const emit = (event: BrowserAgentEvent) => {
    input.onEvent?.(event)
    tellWindows(browserAgent.onEvent, event)
  }
  const browsing = new BrowsingRun(run, input, emit)
  // Not awaited: up to its first wait `drive` runs within this call, so `started` is told before
  // the caller has the `runId`. The run is closed whichever way it ends.
  void browsing.drive().finally(() => endAgentRun(run))
  return { runId: run.id }
}
