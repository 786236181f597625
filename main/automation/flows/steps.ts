// What each kind of step does. A step that cannot be done throws a sentence for the user.
import { apiAccess } from '../../../bridge/families/apiAccess.ts'
import { type FlowAction, type FlowStepType, isFlowStep } from '../../../shared/automation/flows.ts'
import { refusedRecipient, splitAddresses } from '../../../shared/mail/addresses.ts'
import { tellWidgetsChanged, tellWindows } from '../../calls/events.ts'
import { createNode } from '../../db/nodes.ts'
import { tablesInTrash } from '../../db/shown.ts'
import { createRow, getTable } from '../../db/tables.ts'
import { askAi } from '../askAi.ts'
import { sendHttpRequest } from './httpRequest.ts'

/**
 * Carries out one step of a flow. runStep checks the type of the action, looks its function up in
 * a table and hands it the action with a fill function that puts the latest AI answer into its
 * templates. What comes back is a message, and after an AI step also a text, which the caller has
 * to pass to runStep for the steps that follow.
 */
export interface StepDone {
  message: string
  /** What `{{ai}}` stands for from now on. */
  ai?: string
}
type Step = (action: FlowAction, fill: (template: string | undefined) => string) => StepDone | Promise<StepDone>

const LONGEST_TITLE = 200

/** The answer of an AI may have many lines; a title has one. */
const titleFrom = (text: string, otherwise: string) => text.replace(/\s+/g, ' ').trim().slice(0, LONGEST_TITLE).trim() || otherwise

const STEPS: Readonly<Record<FlowStepType, Step>> = {
  'create-task': (action, fill) => {
    // A missing title fills to an empty text and so becomes the default.
    const title = titleFrom(fill(action.title), 'Untitled desk')
    const { id } = createNode({ kind: 'task', title })
    tellWidgetsChanged([id])
    return { message: `Created desk "${title}".` }
  },

  'add-table-row': ({ tableId }) => {
    if (!tableId) throw new Error('No table chosen.')
    if (!getTable(tableId)) throw new Error('That table no longer exists.')
    if (tablesInTrash().has(tableId)) throw new Error('That table is in the Trash.')
    createRow({ tableId, cells: {} })
    return { message: 'Added a row.' }
  },

  'create-knowledge': async (action, fill) => {
    const { createKnowledge } = await import('../../knowledge/entries/index.ts')
    const title = titleFrom(fill(action.title), 'Untitled entry')
    createKnowledge({ title, body: fill(action.body) })
    tellWindows(apiAccess.onWritten, ['knowledge'])
    return { message: `Added knowledge entry "${title}".` }
  },

  'send-email': async (action, fill) => {
    const [{ getFull }, { send }] = await Promise.all([import('../../mail/account.ts'), import('../../mail/smtp.ts')])
    const account = await getFull()
    if (!account) throw new Error('No mail account connected.')
    const to = splitAddresses(fill(action.to))
    if (!to.length) throw new Error('No recipients.')
    const refusal = refusedRecipient(to)
    if (refusal) throw new Error(refusal)
    // Every check stands before this call, since mail cannot be taken back.
    const sent = await send(account, { to, cc: [], bcc: [], subject: fill(action.subject), text: fill(action.body) })
    if (!sent.ok) throw new Error(sent.error)
    // A send can be ok and still name refused addresses; one of several is enough to fail the
    // step.
    if (sent.rejected?.length) throw new Error(`The mail server refused ${sent.rejected.join(', ')}.`)
    return { message: `Emailed ${to.length} recipient${to.length === 1 ? '' : 's'}.` }
  },

  'ai-step': async (action, fill) => {
    const answer = await askAi(fill(action.prompt))
    if (!answer.ok && answer.needsApiKey) throw new Error('No Anthropic key set for the AI step.')
    const text = answer.ok ? answer.text : ''
    // An empty answer fails the step too, or later templates would be filled with nothing.
    if (!text) throw new Error(`The AI step did not return text.${answer.ok ? '' : ` ${answer.error}`}`)
    return { message: 'AI step produced output for later steps.', ai: text }
  },

  'http-request': sendHttpRequest,
}

/**
 * An unknown type throws at once, while the async steps reject their promise, so a caller must
 * handle both.
 */
export function runStep(action: FlowAction, ai: string): StepDone | Promise<StepDone> {
  if (!isFlowStep(action.type)) throw new Error(`Unknown action type "${action.type}".`)
  // The answer goes in through a function because a plain replacement string gives dollar signs a
  // meaning: 'A$$B' would arrive as 'A$B'.
  return STEPS[action.type](action, (template) => String(template ?? '').replace(/\{\{\s*ai\s*\}\}/g, () => ai))
}
