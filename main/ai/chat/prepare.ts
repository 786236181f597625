// Puts together everything that one turn sends to the model.
import type { AiTurn, TextBlock } from '../../../shared/ai/messages.ts'
import type {
  ChatAttachment,
  ChatRequest,
  ChatTurnMessage,
  CitedSource,
  MentionRef,
  MentionReport,
} from '../../../shared/assistant/types.ts'
import { extractMentions } from '../../../shared/mentions/extractMentions.ts'
import { fromWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { getWidget } from '../../db/widgetRecords.ts'
import { mentionedDeskIds, reportResolutions, resolveMentions } from '../../knowledge/content/index.ts'
import { openDeskIndex } from '../prompt/deskIndex.ts'
import {
  answerRule,
  buildSystemPrompt,
  cacheable,
  imageBlocks,
  joinContext,
  localPromptWindowFor,
  mentionKey,
  packSources,
  plain,
  promptSize,
  renderAttachmentsFit,
  renderMentions,
  runsOnDevice,
  withImages,
  withImagesOnLastUser,
  withPriorActions,
} from '../prompt/index.ts'
import { namedRowsBlock } from '../prompt/namedRows.ts'
import { localOnlyActive } from '../runtime/index.ts'
import { type FittedMaterial, fitOnDevice, type TurnMaterial } from './fitOnDevice.ts'
import { foundAs, readOpenContent } from './openContent.ts'
import { turnRetrieval } from './retrievalGate.ts'
import { type Finds, noFinds, retrieveFor } from './retrieve.ts'
import { citeSources, renderRetrieved, renderWebBlock } from './retrievedMaterial.ts'
import { totalsOf } from './totals.ts'

export interface PreparedChatCall {
  system: TextBlock[]
  msgs: AiTurn[]
  mentions: MentionReport[]
  sources: CitedSource[]
  /** All that the reply may rest on. */
  groundingSupplied: string
  retrievalMs: number
  finds: Finds
  /** What the model on this device could not read. */
  fitNotice: string | null
}

export const userTurns = (messages: readonly ChatTurnMessage[]): number => messages.filter(({ role }) => role === 'user').length
export const lastUserText = (messages: readonly ChatTurnMessage[]): string =>
  messages.findLast(({ role }) => role === 'user')?.content ?? ''

/** Chosen mentions first, then those that stand in the text. */
export function mergeTextMentions(explicit: readonly MentionRef[], messages: readonly ChatTurnMessage[]): MentionRef[] {
  const merged = new Map(explicit.map((ref) => [mentionKey(ref), ref]))
  for (const ref of extractMentions(lastUserText(messages))) if (!merged.has(mentionKey(ref))) merged.set(mentionKey(ref), ref)
  return [...merged.values()]
}

/** Providers refuse a conversation that holds a blank message, or that the assistant begins. */
export function toModelMessages(messages: readonly ChatTurnMessage[]): AiTurn[] {
  const turns: { role: AiTurn['role']; content: string }[] = []
  for (const message of messages) {
    const content = withPriorActions(message)
    if (!content.trim()) continue
    const last = turns.at(-1)
    if (last?.role === message.role) last.content += `\n\n${content}`
    else turns.push({ role: message.role, content })
  }
  return turns[0]?.role === 'assistant' ? [{ role: 'user', content: '(The assistant opened this conversation.)' }, ...turns] : turns
}

/** The pictures that were last shown before this question, in their own message: each one is paid for with every question. */
function withEarlierPictures(turns: AiTurn[], messages: readonly ChatTurnMessage[]): AiTurn[] {
  const asked = messages.findLastIndex(({ role }) => role === 'user')
  const shown = messages.findLast(({ images }, at) => at < asked && images?.length)
  if (!shown?.images) return turns
  const text = withPriorActions(shown)
  const at = turns.findLastIndex(({ role, content }) => role === 'user' && typeof content === 'string' && content.includes(text))
  const turn = turns[at]
  return turn ? turns.with(at, withImages(turn, imageBlocks(shown.images))) : turns
}

export function webAvailabilityNote(webOn: boolean, onDevice: boolean): string {
  if (onDevice)
    return 'WEB ACCESS: none. Nothing leaves this device, so you cannot look anything up in this conversation. Never offer to search, and never ask whether to. When facts are missing, say that you cannot look them up while AI runs on the device, and that switching the model chip under the message box to Claude or ChatGPT would let you.\n\n'
  if (!webOn)
    return 'WEB ACCESS: off for this conversation. You cannot look anything up. Never offer to search. When facts are missing, say so, and tell the user that the globe button under the message box turns web search on.\n\n'
  return ''
}
function mailGapNote(missing: number): string {
  if (!missing) return ''
  const [messages, are, them] = missing === 1 ? ['message', 'is', 'it'] : ['messages', 'are', 'them']
  return `MAIL: ${missing} ${messages} matching this question ${are} in the mailbox but not downloaded yet, so you could not read ${them}. If the answer may be in mail, say that much is still syncing rather than answering as though nothing matched.\n\n`
}
function emptySearchNote({ searched, web }: Finds): string {
  if (!searched.web || web.length) return ''
  const query = searched.query ? ` for "${searched.query}"` : ''
  return `\n\nWEB SEARCH: the web was searched${query}, and nothing usable came back. Say so when the answer needed it, and do not fill the gap from memory.\n`
}
function scopeNote(hasMentionedDesks: boolean, hasDesk: boolean, hasRelated: boolean): string {
  if (hasMentionedDesks) return `your whole workspace, prioritising the desks you referenced${hasDesk ? ' and this desk' : ''}`
  if (hasRelated) return 'your whole workspace, prioritising this desk and the desks you have related to it'
  return hasDesk ? 'your whole workspace, prioritising this desk' : 'your workspace'
}

const MOST_OPEN_CONTENT = 24_000
/** The widgets whose text surely goes along as open content. */
function attachedWidgets(attachments: readonly ChatAttachment[]): ReadonlySet<string> {
  let length = 0
  const sure = attachments.filter(({ text }) => {
    length += text.length
    return length <= MOST_OPEN_CONTENT
  })
  return new Set(sure.flatMap(({ widgetId }) => widgetId ?? []))
}
const squeezed = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Clouds read everything, and each text once: only the finds have a limit. */
function sendWhole({ desk, resolved, attachments, pinnedWidgetId, candidates }: TurnMaterial): FittedMaterial {
  const mentions = renderMentions(resolved)
  const found = packSources(candidates)
  // What was found can be cited, and what the user named comes first: then it need not stand under the open content too.
  const texts = new Map(found.kept.map(({ docId, text }) => [docId, squeezed(text)]))
  const isNew = ({ widgetId, text }: ChatAttachment) => {
    if (!widgetId) return true
    const file = fromWidgetFileRef(getWidget(widgetId)?.syncGroupId ?? null)
    const isFound = [widgetId, file].some((id) => id && texts.get(id)?.includes(squeezed(text)))
    return !isFound && (mentions.admitted.get(mentionKey({ kind: 'widget', id: widgetId }))?.chars ?? 0) < text.length
  }
  return {
    desk: desk.without(attachedWidgets(attachments)),
    mentions,
    attachments: renderAttachmentsFit(attachments.filter(isNew), pinnedWidgetId),
    ...found,
    notice: null,
  }
}

/** Fails only over a picture that the model cannot take. */
export async function prepareChatCall(request: ChatRequest): Promise<PreparedChatCall> {
  const start = Date.now()
  const { messages, taskId, conversationId = null, open, pinnedWidgetId = null, mode = 'chat' } = request
  const pictures = imageBlocks(request.images)
  const resolved = await resolveMentions(mergeTextMentions(request.mentions ?? [], messages))
  const whole = renderMentions(resolved)
  const admitted = resolved.map(({ ref }) => ref).filter((ref) => whole.admitted.has(mentionKey(ref)))
  const mentionedDesks = mentionedDeskIds(admitted)

  const desk = openDeskIndex(taskId)
  const prompt = await buildSystemPrompt(taskId, request.supportsQuestions ?? false, request.includeMemory ?? false, mode, desk)
  const isLocal = runsOnDevice('chat')
  const rule = answerRule(isLocal).trim()

  const text = lastUserText(messages).trim()
  const opened = await readOpenContent(open, text)
  const marked: ChatAttachment[] = request.marked
    ? [{ kind: 'passage', title: opened?.title ?? 'On the screen', text: request.marked, isMarked: true }]
    : []
  const attachments = [...marked, ...(opened ? [opened] : []), ...(request.attachments ?? [])]
  const gate = turnRetrieval({
    mode,
    text,
    isFirstUserTurn: userTurns(messages) <= 1,
    hasMentions: admitted.length > 0,
    webEnabled: request.webSearch !== false,
  })
  // The open desk stands in the prompt with all that lies on it.
  const mentionedIds = new Set([...admitted.map(({ id }) => id), ...(open && opened ? [foundAs(open)] : []), ...(taskId ? [taskId] : [])])
  const question = { text, taskId, conversationId, mentionedDesks, mentionedIds, web: gate.web }
  const finds = text && gate.workspace ? await retrieveFor(question) : noFinds()

  const rows = await namedRowsBlock(taskId, text).catch((error: unknown) => {
    console.error('[chat] the rows in question could not be looked up:', error)
    return ''
  })

  const msgs = toModelMessages(messages)
  const material: TurnMaterial = {
    desk,
    resolved,
    attachments,
    pinnedWidgetId,
    candidates: finds.candidates,
    webBlock: renderWebBlock(finds.web, 0),
  }
  const notes = `${mailGapNote(finds.missingMail)}${webAvailabilityNote(gate.web, localOnlyActive())}`
  const window = localPromptWindowFor('chat', userTurns(messages))
  const fixed = [prompt.instructions, rule, notes, prompt.extras, rows, ...msgs.map(({ content }) => String(content))]
  const room = window ? window.chars - fixed.reduce((sum, part) => sum + promptSize(part), 16) : 0
  const fitted = window ? fitOnDevice(material, room, window.contextTokens) : sendWhole(material)

  const context = joinContext(prompt.extras, fitted.desk)
  const scope = scopeNote(mentionedDesks.length > 0, taskId !== null, finds.hasRelated)
  const retrieved = renderRetrieved(fitted.kept, fitted.dropped, finds.web, scope)
  const perTurn = `${fitted.mentions.block}${rows}${retrieved}${emptySearchNote(finds)}${fitted.attachments.block}`
  return {
    // The clock changes every minute: the instructions must stay in the provider's cache without it.
    system: [cacheable(`${prompt.instructions}\n\n${rule}`), cacheable(`${notes}${context}`), ...(perTurn ? [plain(perTurn)] : [])],
    // A model on this device reads no pictures, and a question without one should stay here.
    msgs: withImagesOnLastUser(isLocal || pictures.length ? msgs : withEarlierPictures(msgs, messages), pictures),
    mentions: reportResolutions(resolved, fitted.mentions.admitted),
    sources: citeSources(fitted.kept, finds.web),
    groundingSupplied: [
      context,
      fitted.mentions.block,
      rows,
      retrieved,
      fitted.attachments.block,
      ...attachments.filter(({ kind, isMarked }) => isMarked || kind === 'spreadsheet').map(({ text }) => totalsOf(text)),
      ...messages.filter(({ role }) => role === 'user').map(({ content }) => content),
    ].join('\n'),
    retrievalMs: Date.now() - start,
    finds,
    fitNotice: fitted.notice,
  }
}
