// Carries out what a custom widget asks of its desk, once it has been checked and the user has agreed.
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import {
  type CustomWidgetAction,
  describeCustomWidgetAction,
  validateCustomWidgetAction,
} from '../../../../shared/customWidgets/actions.ts'
import { parseCustomWidgetContent } from '../../../../shared/customWidgets/content.ts'
import type { WidgetActionScope } from '../../../../shared/records/customWidget.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { applyProposal } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { askToConfirm, inTurn } from '../../lib/prompt/prompts.ts'
import { widgetById } from '../../lib/stores/widgets.ts'
import { givenTitle } from '../../lib/widgetKinds.ts'
import type { Sandbox } from './sandbox.ts'

export type ActionAnswer = { ok: true } | { ok: false; reason: string }

/** One that changes something whenever its inputs change would go on for ever. */
const MOST_WITHOUT_CLICK = 500
const NOTHING: WidgetActionScope = { tableIds: [], taskIds: [], deskId: null }

const refused = (reason: string): ActionAnswer => ({ ok: false, reason })
function proposalOf(id: string, action: CustomWidgetAction): ChatProposal {
  if (action.kind === 'set-cell') {
    const cells = Object.fromEntries(Object.entries(action.cells).map(([key, value]) => [key, value === null ? '' : String(value)]))
    return { id, ...action, cells }
  }
  return action.kind === 'schedule-event' ? { id, ...action, recurrence: null } : { id, ...action }
}

export class WidgetActions {
  readonly #widget: Widget
  #sinceClick = 0
  #isAsking = false
  /** The user has refused one already. */
  #mayOfferPages = true
  readonly #wasPressed: Sandbox['wasPressed']

  constructor(widget: Widget, wasPressed: Sandbox['wasPressed']) {
    this.#widget = widget
    this.#wasPressed = wasPressed
  }

  async run(requestId: string, given: unknown): Promise<ActionAnswer> {
    const widget = widgetById(this.#widget.id) ?? this.#widget
    const name = givenTitle(widget.title) || 'This work widget'
    const scope = await api.customWidgetInputs.scope(widget.id).catch(() => NOTHING)
    const { acts } = parseCustomWidgetContent(widget.content)
    const checked = validateCustomWidgetAction(given, { ...scope, acts })
    if (!checked.ok) return refused(checked.reason)
    const { action, needsApproval } = checked
    if (action.kind === 'open-url' && !(await this.#mayOpen(name, action.url)))
      return refused('Press a button in the work widget to open a link.')
    if (!(await this.#mayGoOn(name))) return refused('You stopped this work widget from making further changes.')
    if (needsApproval) {
      const isWanted = await inTurn(() =>
        askToConfirm({
          title: `${name} wants to make a change`,
          body: `${describeCustomWidgetAction(action)}\n\nTurn on “Let this work widget make changes” in its menu to stop being asked each time.`,
          confirmLabel: 'Allow',
        }),
      )
      if (!isWanted) return refused('You declined that change.')
    }
    try {
      const { ok, message } = await applyProposal(proposalOf(`cw-${requestId}`, action), {
        activeTaskId: widget.taskId,
        resolvedIds: new Map(),
      })
      return ok ? { ok } : refused(message)
    } catch (fault) {
      return refused((fault instanceof Error && fault.message) || 'That change could not be made.')
    }
  }

  /** An address can carry away whatever the widget reads: only the user opens one. */
  async #mayOpen(name: string, url: string): Promise<boolean> {
    const pressed = this.#wasPressed()
    if (pressed !== 'perhaps') return pressed === 'yes'
    if (!this.#mayOfferPages) return false
    this.#mayOfferPages = false
    this.#mayOfferPages = await inTurn(() => askToConfirm({ title: `Open this page for ${name}?`, body: url, confirmLabel: 'Open' }))
    return this.#mayOfferPages
  }

  async #mayGoOn(name: string): Promise<boolean> {
    if (this.#wasPressed() === 'yes') this.#sinceClick = 0
    if (++this.#sinceClick <= MOST_WITHOUT_CLICK) return true
    if (this.#isAsking) return false
    this.#isAsking = true
    const goesOn = await inTurn(() =>
      askToConfirm({
        title: `Let ${name} go on?`,
        body: `It has made ${MOST_WITHOUT_CLICK} changes by itself since you last pressed something in it.`,
        confirmLabel: 'Go on',
        cancelIsDefault: true,
      }),
    ).finally(() => {
      this.#isAsking = false
    })
    if (goesOn) this.#sinceClick = 0
    return goesOn
  }
}
