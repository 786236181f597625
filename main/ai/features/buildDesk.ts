// A desk from a sentence, or from what is known about it: configured widgets that the user can take over one by one.
import { mostOutputTokens } from '../../../shared/ai/models.ts'
import type { WebResearchSource } from '../../../shared/ai/research.ts'
import { type BuildSuggestion, parseDeskBuild } from '../../../shared/assistant/deskBuild.ts'
import { cutText } from '../../../shared/cutText.ts'
import { markdownToPage } from '../../../shared/markdown/markdownToPage.ts'
import { isObject } from '../../../shared/records/common.ts'
import { getRecentHistory } from '../../db/history.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { relevantWidgetFilesBlock } from '../../knowledge/research/context.ts'
import { researchAndContext } from '../../knowledge/research/research.ts'
import { asOneLine } from '../prompt/index.ts'
import { resolveModel } from '../runtime/index.ts'
import { askModel, isReady, type Refused, refused, withoutKey } from './askModel.ts'
import { BUILDER } from './buildPrompt.ts'

const MOST_TOKENS = 128_000
const VISITED = 8

export interface DeskPlan {
  ok: true
  intent: string
  suggestions: BuildSuggestion[]
  notice?: string
  researched?: WebResearchSource[]
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')
const counted = (count: number) => `${count} work ${count === 1 ? 'widget' : 'widgets'}`

function canvasText(taskId: string | null): string {
  const lines = (taskId ? listWidgetsByTask(taskId) : []).map(({ kind, title, content }) => {
    const words = cutText(asOneLine(content), 80)
    return `- ${kind}${title ? ` "${asOneLine(title)}"` : ''}${words ? `: ${words}` : ''}`
  })
  return lines.join('\n') || '(empty canvas)'
}

function noticeFor(count: number, dropped: number, isCut: boolean): string | undefined {
  if (isCut) {
    return `The reply reached its length limit, so this desk stops after ${counted(count)}. Add these, then build again for the rest: work widgets already on the desk are skipped.`
  }
  return dropped ? `${counted(dropped)} came back unreadable and ${dropped === 1 ? 'was' : 'were'} left out.` : undefined
}

export async function buildFromPrompt(input: unknown, subject?: string): Promise<DeskPlan | Refused> {
  const given = isObject(input) ? input : {}
  if (!isReady()) return withoutKey()
  const prompt = textOf(given.prompt).trim()
  if (!prompt) return refused('Empty prompt — describe what you want to build.')
  const taskId = textOf(given.taskId) || null
  const files = relevantWidgetFilesBlock(subject ?? prompt)
  const { block, sources } = await researchAndContext(given, subject ?? prompt, taskId)
  const parts = [
    `User's request:\n${prompt}`,
    `Widgets already on the canvas (skip duplicates):\n${canvasText(taskId)}`,
    files &&
      `Widget files the user already has that look relevant (their data, for context — reuse their columns and names rather than inventing new ones):\n${files}`,
    block,
    'Return the JSON now.',
  ]
  const content = parts.filter(Boolean).join('\n\n')
  const maxTokens = Math.min(MOST_TOKENS, mostOutputTokens(resolveModel('setup')))
  const answer = await askModel({ purpose: 'setup', maxTokens, system: BUILDER, content, streams: true })
  if (!answer.ok) return answer
  const plan = parseDeskBuild(answer.text, markdownToPage)
  if (!plan.ok || !plan.suggestions.length) {
    if (answer.isCut) {
      return refused(
        'The reply reached its length limit before the first work widget was complete. Try a narrower request, then build the rest in a second pass.',
      )
    }
    return refused(!plan.ok && plan.reason === 'no-json' ? 'AI did not return JSON' : 'AI returned invalid JSON')
  }
  const notice = noticeFor(plan.suggestions.length, plan.dropped, answer.isCut)
  return {
    ok: true,
    intent: plan.intent ?? '',
    suggestions: plan.suggestions,
    ...(notice && { notice }),
    ...(sources.length && { researched: sources }),
  }
}

function visitedPages(taskId: string): string {
  const lines = getRecentHistory(VISITED, taskId).map(({ title, host, url, visitCount }) => {
    const name = asOneLine(title || host || url)
    return `- ${name}${title ? ` (${host})` : ''} — ${url} [${visitCount}x]`
  })
  return lines.join('\n') || '(no browsing history yet)'
}

/** The same from the desk's own words and the pages the user has open most. */
export async function suggestSetupWidgets(
  taskId: string,
  options?: unknown,
): Promise<Pick<DeskPlan, 'ok' | 'suggestions' | 'notice'> | Refused> {
  const desk = getNode(taskId)
  if (desk?.kind !== 'task') return refused('Desk not found')
  const { title, description, priority, interest, importance, estimateMinutes } = desk
  const prompt = [
    'Set up this desk comprehensively so the user can start working immediately.',
    `Desk title: ${title}`,
    description && `What it is about: ${description}`,
    `Priority/Interest/Importance: ${priority}/${interest}/${importance} (1-5)`,
    estimateMinutes && `Estimated time: ${estimateMinutes} min`,
    'The user finds choosing tools paralysing, so the desk should arrive set up, not as a row of empty containers.',
    'Where research is needed, give the actual search or documentation address rather than "a browser for research".',
    'Prefer the pages the user visits most: they are the actual workflow.',
    visitedPages(taskId),
  ]
  const request = { ...(isObject(options) && options), prompt: prompt.filter(Boolean).join('\n'), taskId }
  const plan = await buildFromPrompt(request, [title, description].filter(Boolean).join(' — '))
  return plan.ok ? { ok: true, suggestions: plan.suggestions, ...(plan.notice && { notice: plan.notice }) } : plan
}
