// Reads what the user has on their screen, so that "summarise this" can be answered.
import type { ChatAttachment, OpenContent } from '../../../shared/assistant/types.ts'
import { docBodyToText } from '../../../shared/contentText/documentText.ts'
import { dayText } from '../../../shared/workItems/localTime.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { extractDocText, loadFormulas, shortDocument, WITH_FORMULAS } from '../../knowledge/content/index.ts'
import { documentScopeText } from '../../knowledge/passages/index.ts'
import { asOneLine } from '../prompt/index.ts'

/** Of a longer text the beginning goes along, and what the question needs. */
const MOST_TEXT = 20_000

const WORDS: Readonly<Record<string, string>> = {
  doc: 'document',
  sheet: 'spreadsheet',
  slides: 'slide deck',
  map: 'diagram',
  design: 'design',
  draw: 'drawing',
  widget: 'work widget',
}

async function readDocument(id: string, question: string): Promise<ChatAttachment | null> {
  const document = shortDocument(id)
  if (!document) return null
  const { docType, title, body } = document
  if (docType === 'sheet') await loadFormulas()
  // Drawings are in no index, and still say something.
  const text = extractDocText(docType, body, WITH_FORMULAS) || docBodyToText(docType, body)
  return {
    kind: WORDS[docType] ?? 'document',
    title,
    source: `documentId ${id}`,
    text: text ? await documentScopeText(question, text, MOST_TEXT) : '(It is still empty.)',
    isOpen: true,
  }
}

async function readMail(uid: number): Promise<ChatAttachment | null> {
  const { readMailText } = await import('../../mail/grounding.ts')
  const mail = await readMailText(uid)
  return mail && { kind: 'email', title: mail.title, source: null, text: mail.text, isOpen: true }
}

const TASK_STATES: Partial<Record<string, string>> = { open: 'to do', in_progress: 'in progress', parked: 'on hold' }

/** The days are those that the plan shows: what a task waits for may move it. */
async function readPlan(id: string): Promise<ChatAttachment | null> {
  // A room that is no plan shows its desk, which the prompt has.
  if (!getNode(id)?.isPlan) return null
  const { getProjectPlan } = await import('../../plans/plans.ts')
  const { title, tasks, lastDayMs } = getProjectPlan(id)
  const nameOf = new Map(tasks.map((task) => [task.id, asOneLine(task.title) || 'Untitled']))
  const lines = tasks.map(({ id: own, status, isMilestone, assignee, progressPct, scheduledStartMs, lastDayMs: end, deadlineMs, deps }) => {
    const days = [...new Set([scheduledStartMs, end].map((time) => dayText(new Date(time))))].join(' to ')
    const facts = [
      isMilestone && 'milestone',
      `${TASK_STATES[status] ?? status}${progressPct > 0 && progressPct < 100 ? `, ${progressPct} %` : ''}`,
      assignee && `by ${asOneLine(assignee)}`,
      deadlineMs !== null && `deadline ${dayText(new Date(deadlineMs))}`,
      deps.length && `after ${deps.map((dep) => `"${nameOf.get(dep)}"`).join(', ')}`,
    ]
    return `- ${nameOf.get(own)}: ${days} (${facts.filter(Boolean).join('; ')})`
  })
  const text = tasks.length ? [`Finishes ${dayText(new Date(lastDayMs))}. Tasks:`, ...lines].join('\n') : '(It has no tasks yet.)'
  return { kind: 'plan', title, source: null, text, isOpen: true }
}

/** Null when there is nothing open, or nothing of it can be read. */
export async function readOpenContent(open: OpenContent | null | undefined, question: string): Promise<ChatAttachment | null> {
  try {
    if (open?.kind === 'document') return await readDocument(open.id, question)
    if (open?.kind === 'plan') return await readPlan(open.id)
    return open?.kind === 'mail' ? await readMail(Number(open.id)) : null
  } catch (error) {
    console.error(`[chat] the open ${open?.kind} could not be read:`, error)
    return null
  }
}

/** The id under which a search would find it too. */
export const foundAs = ({ kind, id }: OpenContent): string => (kind === 'mail' ? `mail:${id}` : id)
