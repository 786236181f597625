// The first words on a desk, and the morning's look at everything that is open.
import { listBlocksInRange } from '../../calendar/blocks.ts'
import { listDocuments } from '../../db/documents.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { listNodes } from '../../db/nodes.ts'
import { deskBlockForCall } from '../prompt/index.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'
import { type BriefDesk, buildBriefContext, cleanBriefTitle, documentFallbackTitle } from './briefContext.ts'

const WELCOME = `You are OmbrixDesk, the in-app pair-worker. The user has just started working on a desk. Give them a brief, energizing 1-2 sentence opening that: (1) acknowledges the desk by name without being repetitive about the title; (2) suggests ONE concrete first step they could take RIGHT NOW based on what is on their canvas; (3) skips pleasantries, no "great!", no "let me help you", no questions back to the user. Write as if you are sitting next to them, ready to work.`
const OPENING = '\n\nWrite the opening now (1-2 sentences, no preamble):'

export interface Welcome {
  ok: true
  message: { role: 'assistant'; content: string; ts: number }
}
export async function generateProactiveWelcome(taskId: string): Promise<Welcome | Refused> {
  if (!isReady()) return withoutKey()
  if (getNode(taskId)?.kind !== 'task') return refused('Desk not found')
  const desk = deskBlockForCall(taskId, 'welcome', WELCOME.length + OPENING.length)
  const answer = await askModel({ purpose: 'welcome', maxTokens: 200, system: WELCOME, content: desk + OPENING })
  return answer.ok ? { ok: true, message: { role: 'assistant', content: answer.text, ts: Date.now() } } : answer
}

const BRIEF =
  "You are the user's sharp, trusted chief of staff. From the real workspace state below, write a short morning brief. Lead with the single most important thing to do today. Then give 3 to 5 prioritised, specific items. Call out any deadline that is at risk or not yet on the calendar. Ground everything strictly in the state provided: never invent desks, dates, meetings or documents. Keep it under 150 words, plain confident prose, no preamble and no sign-off."
const CLEAR =
  'Your workspace is clear — no open desks or scheduled blocks. A good moment to decide the one thing that would move the needle, and put it on the calendar.'
const MOST_OFFERS = 3
const FIRST_HOUR = 9
const LONG_BLOCK = 90
const SHORT_BLOCK = 60
const SLOT = 120
const WEEK_DAYS = 7
const DOCUMENTS = 8

export interface BlockOffer {
  taskId: string
  title: string
  startMs: number
  durationMin: number
}
/** Time for tomorrow, for the most important desks that have none this week. */
export function buildBriefActions(
  tasks: readonly BriefDesk[],
  scheduled: ReadonlySet<string>,
  now: number,
  most = MOST_OFFERS,
): BlockOffer[] {
  const day = new Date(now)
  return tasks
    .filter(({ id, status }) => id && status !== 'done' && !scheduled.has(id))
    .sort((a, b) => b.importance - a.importance || a.priority - b.priority || (a.dueDate ?? Infinity) - (b.dueDate ?? Infinity))
    .slice(0, most)
    .map(({ id, title }, at) => ({
      taskId: id,
      title,
      // By the calendar: tomorrow is not always 24 hours on.
      startMs: new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1, FIRST_HOUR, at * SLOT).getTime(),
      durationMin: at ? SHORT_BLOCK : LONG_BLOCK,
    }))
}

export async function generateDailyBrief(
  now = Date.now(),
): Promise<{ ok: true; brief: string; actions: BlockOffer[] } | (Refused & { actions?: BlockOffer[] })> {
  const desks = listNodes()
    .filter(({ kind, status }) => kind === 'task' && (status === 'open' || status === 'in_progress'))
    .map(({ id, title, status, priority, importance, dueDate }) => ({
      id,
      title: cleanBriefTitle(title, 'Untitled desk'),
      status,
      priority,
      importance,
      dueDate,
    }))
  const day = new Date(now)
  const end = new Date(day.getFullYear(), day.getMonth(), day.getDate() + WEEK_DAYS, day.getHours(), day.getMinutes()).getTime()
  const booked = listBlocksInRange(now, end)
  const documents = listDocuments().slice(0, DOCUMENTS)
  const actions = buildBriefActions(desks, new Set(booked.flatMap(({ taskId }) => taskId ?? [])), now)
  if (!desks.length && !booked.length && !documents.length) return { ok: true, brief: CLEAR, actions: [] }
  if (!isReady()) return { ...withoutKey(), actions }
  const blocks = booked.map(({ title, taskId, startMs, durationMin }) => ({
    title: cleanBriefTitle(title || (taskId && getNode(taskId)?.title) || '', 'Time block'),
    startMs,
    durationMin,
  }))
  const texts = documents.map(({ title, docType }) => ({ title: cleanBriefTitle(title, documentFallbackTitle(docType)), docType }))
  const answer = await askModel({
    purpose: 'welcome',
    maxTokens: 400,
    system: BRIEF,
    content: `${buildBriefContext(desks, blocks, texts, now)}\n\nWrite the brief now:`,
    sentences: { declined: 'Claude declined this request.' },
  })
  if (!answer.ok) return answer
  return answer.text ? { ok: true, brief: answer.text, actions } : refused('Empty response from model.')
}
