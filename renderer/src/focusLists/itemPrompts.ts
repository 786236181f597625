// Hands items to the assistant as a question the user can still change.
import { inThisZone } from '../../../shared/dates.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { parseDueValue } from '../../../shared/workItems/due.ts'
import { canonicalIntentClass, type IntentClass } from '../../../shared/workItems/intents.ts'
import { parseTags } from '../../../shared/workItems/tags.ts'
import { urgencyLabel } from '../../../shared/workItems/urgency.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { resolveItemContext } from '../workItems/index.ts'

type Nodes = ReadonlyMap<string, Node>
const weekdayDay = inThisZone(() => new Intl.DateTimeFormat('en-GB', { weekday: 'long', month: 'long', day: 'numeric' }))
const monthDay = inThisZone(() => new Intl.DateTimeFormat('en-GB', { month: 'short', day: 'numeric' }))

const CLOSING: Record<IntentClass, string> = {
  to_do: 'Help me get started: what is the first small step, and what do you need from me?',
  to_review: 'Help me review it: what should I look at first, and what would make it good enough?',
  to_decide: 'Help me decide: lay out the options with what speaks for and against each.',
  to_respond: 'Help me answer: draft a short reply that I can change.',
  to_meet: 'Help me prepare: what should be settled before, and what do I want to leave with?',
  to_discuss: 'Help me prepare the talk: what are the points, and in what order?',
  to_remember: 'Help me make something of it: what could this become?',
  to_know: 'Help me place it: what does this change for what I am working on?',
}

function factsOf(item: WorkItem, nodes: Nodes, day: Intl.DateTimeFormat) {
  const { desk, plan } = resolveItemContext(item, nodes)
  const due = parseDueValue(item.dueAt)
  return { desk: desk?.title, plan: plan?.title, due: due && day.format(due.ms), urgency: urgencyLabel(item.wiUrgency) }
}

export function buildWorkItemPrompt(item: WorkItem, nodes: Nodes): string {
  const { desk, plan, due, urgency } = factsOf(item, nodes, weekdayDay())
  const description = item.description.trim()
  const facts = Object.entries({ Where: desk, Plan: plan, Due: due, Urgency: urgency, Tags: parseTags(item.tags).join(', ') })
  return [
    `I need to work on this: ${item.title || 'Untitled task'}`,
    ...(description ? ['', 'What I captured about it:', description] : []),
    ...facts.flatMap(([name, value]) => (value ? [`${name}: ${value}`] : [])),
    CLOSING[canonicalIntentClass(item.intentClass) ?? 'to_do'],
  ].join('\n')
}

export function buildMultiItemPrompt(items: readonly WorkItem[], nodes: Nodes): string {
  const [first] = items
  if (!first) return ''
  if (items.length === 1) return buildWorkItemPrompt(first, nodes)
  const lines = items.map((item) => {
    const { desk, due, urgency } = factsOf(item, nodes, monthDay())
    const facts = [desk, due && `due ${due}`, urgency].filter(Boolean).join(' · ')
    return `- ${item.title || 'Untitled task'}${facts && ` (${facts})`}`
  })
  return [
    `I want to get moving on these ${items.length} items:`,
    '',
    ...lines,
    '',
    'Help me get started: what order would you do them in, what can be done right now,',
    'and what do you need from me for each one?',
  ].join('\n')
}

/** Opens the assistant with this text in its composer, not sent. */
export function stageForAssistant(text: string): void {
  dispatchEvent(new CustomEvent('zv:open-assistant'))
  const stage = () => dispatchEvent(new CustomEvent('zv:composer-stage', { detail: text }))
  stage()
  // The composer may only just have been opened.
  setTimeout(stage, 400)
}

export function askAssistantAboutItems(items: readonly WorkItem[], nodes: readonly Node[] = useNodeStore.getState().nodes): boolean {
  const [first] = items
  if (!first) return false
  const byId = new Map(nodes.map((node) => [node.id, node]))
  const { desk } = resolveItemContext(first, byId)
  if (items.length === 1 && desk) openDesk(desk.id)
  stageForAssistant(buildMultiItemPrompt(items, byId))
  return true
}

export function openDesk(deskId: string): void {
  useNodeStore.getState().setActive(deskId)
  useViewStore.getState().goTask(deskId)
}
