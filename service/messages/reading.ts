// What the AI reads out of channels: briefing, pulse and recall.
import { randomUUID } from 'node:crypto'
import { asMailLine } from '../../shared/mail/headers.ts'
import { isObject } from '../../shared/records/common.ts'
import type { Briefing, PulseItem, PulseRefreshed, RecallAnswer, ThreadSummary } from '../../shared/service/messages.ts'
import { perService } from '../context.ts'
import { wellFormed } from '../input.ts'
import { aiMembersOf } from './aiMembers.ts'
import { conversationsOf, mentionOf } from './conversations.ts'
import { DATA_ONLY, jsonIn, type Line, providerOf, transcript } from './provider.ts'

const KINDS = ['decision', 'question', 'action'] as const
const MOST_READ = 200
/** What nobody took up by then is no question any more. */
const WEEK = 7 * 86_400_000
const PULSE = 'id, kind, text, status, message as "sourceMessageId"'
const excerptOf = (body: string) => (body.length > 160 ? `${body.slice(0, 157).trimEnd()}…` : body)

/** The messages that an answer names by number. */
function sourcesIn(answer: string, lines: readonly (Line & { id: string })[]): RecallAnswer['sources'] {
  const refs = [...new Set([...answer.matchAll(/\[(\d+)\]/g)].map(([, ref]) => Number(ref)))]
  return refs.flatMap((ref) => {
    const line = lines[ref - 1]
    return line ? [{ ref, messageId: line.id, fromName: line.fromName, excerpt: excerptOf(line.body) }] : []
  })
}

export const readingOf = perService((service) => {
  const { query } = service
  const provider = providerOf(service)
  const { orgOf, recent } = aiMembersOf(service)
  const pulseOf = async (conversation: string) =>
    (
      await query<PulseItem & { sourceMessageId: string | null }>(
        `select ${PULSE} from pulse_items where conversation = $1 order by at desc`,
        [conversation],
      )
    ).map(({ sourceMessageId, ...item }): PulseItem => (sourceMessageId ? { ...item, sourceMessageId } : item))

  return {
    async briefing(account: string, handle: string): Promise<Briefing> {
      const mine = `from conversation_people p join conversations c on c.id = p.conversation and c.archived_at is null`
      const mentions = await query<Briefing['mentions'][number]>(
        `select c.id as "conversationId", m.id as "messageId", m.body as excerpt,
           coalesce(nullif(concat_ws(' ', a.first_name, a.last_name), ''), a.handle, 'Someone') as "fromName"
         ${mine} join messages m on m.conversation = c.id and m.created_at > p.read_at left join accounts a on a.id = m.author
         where p.account = $1 and m.author is distinct from $1 and m.deleted_at is null and m.body ~* $2 order by m.created_at desc limit 50`,
        [account, mentionOf(handle)],
      )
      const proposed = await query<Briefing['pendingProposals'][number]>(
        `select c.id as "conversationId", m.id as "messageId" ${mine} join messages m on m.conversation = c.id
         where p.account = $1 and m.proposals <> '[]' and m.created_at > $2 order by m.created_at desc limit 50`,
        [account, Date.now() - WEEK],
      )
      const open = await query<Briefing['questions'][number] & { kind: string; sourceMessageId: string | null }>(
        `select c.id as "conversationId", i.id as "extractId", i.text, i.kind, i.message as "sourceMessageId"
         ${mine} join pulse_items i on i.conversation = c.id and i.status = 'open' and i.kind <> 'decision' where p.account = $1 order by i.at desc limit 100`,
        [account],
      )
      const ofKind = (kind: string) =>
        open
          .filter((item) => item.kind === kind)
          .map(({ kind: _, sourceMessageId, ...item }) => (sourceMessageId ? { ...item, sourceMessageId } : item))
      const ids = [...mentions, ...proposed, ...open].map(({ conversationId }) => conversationId)
      const titles = await conversationsOf(service).titlesOf([...new Set(ids)], account)
      const titled = <Item extends { conversationId: string }>(items: Item[]) =>
        items.map((item) => ({ ...item, conversationTitle: titles.get(item.conversationId) ?? '' }))
      return {
        mentions: titled(mentions).map((mention) => ({ ...mention, excerpt: excerptOf(mention.excerpt) })),
        pendingProposals: titled(proposed),
        questions: titled(ofKind('question')),
        actions: titled(ofKind('action')),
      }
    },
    pulse: pulseOf,
    async refreshPulse(conversation: string): Promise<PulseRefreshed> {
      const lines = await recent(conversation, { most: MOST_READ })
      const before = await pulseOf(conversation)
      const said = await provider.ask(await orgOf(conversation), {
        system: `You read a team's channel and list what is still open. ${DATA_ONLY} Answer with JSON only: a list of {"kind": "decision" | "question" | "action", "text": a short whole sentence, "line": the number of the message it comes from}. At most 20; leave out what the list of known items has already, and what was answered or done.`,
        prompt: `${transcript(lines) || '(no messages)'}\n\nKnown items:\n${before.map(({ text }) => `- ${asMailLine(text)}`).join('\n') || '(none)'}`,
        most: 2000,
      })
      if ('reason' in said) return { available: false, reason: said.reason, added: 0, items: said.reason === 'failed' ? before : [] }
      const known = new Set(before.map(({ text }) => text.toLowerCase()))
      const found = jsonIn(said.text)
      let added = 0
      for (const item of Array.isArray(found) ? found.slice(0, 20) : []) {
        const kind = KINDS.find((one) => isObject(item) && one === item.kind)
        const text = isObject(item) && typeof item.text === 'string' ? wellFormed(asMailLine(item.text).slice(0, 500)) : ''
        if (!kind || !text || known.has(text.toLowerCase())) continue
        known.add(text.toLowerCase())
        await query(`insert into pulse_items values ($1, $2, $3, $4, 'open', $5, $6)`, [
          randomUUID(),
          conversation,
          kind,
          text,
          lines[Number(item.line) - 1]?.id ?? null,
          Date.now(),
        ])
        added++
      }
      return { available: true, added, items: await pulseOf(conversation) }
    },
    async summary(conversation: string, parent: string): Promise<ThreadSummary> {
      const lines = await recent(conversation, { parent, most: MOST_READ })
      const said = await provider.ask(await orgOf(conversation), {
        system: `You summarise a thread of a team's chat in at most three sentences: what was asked, what was settled, what is open. ${DATA_ONLY} Answer in plain text and put the number of the message, like [3], after what comes from it.`,
        prompt: transcript(lines),
      })
      if ('reason' in said) return { available: said.reason === 'failed', reason: said.reason, summary: '', sources: [] }
      return { available: true, summary: said.text, sources: sourcesIn(said.text, lines) }
    },
    async recall(conversation: string, account: string, question: string | null): Promise<RecallAnswer> {
      const nothing = { empty: false, answer: '', sources: [] }
      const [mark] = await query<{ at: number }>(
        'select caught_up_at as at from conversation_people where conversation = $1 and account = $2',
        [conversation, account],
      )
      const org = await orgOf(conversation)
      const lines = await recent(conversation, { since: question ? 0 : (mark?.at ?? 0), most: MOST_READ })
      if (org && !lines.length) return { available: true, ...nothing, empty: true }
      const task = question
        ? `Answer this question from the messages alone, and say so when they do not tell: ${asMailLine(question)}`
        : 'Say in a few lines what was new: decisions first, then open questions, then the rest.'
      const said = await provider.ask(org, {
        system: `You help somebody to catch up with a team's channel. ${DATA_ONLY} Answer in plain text, briefly, and put the number of the message, like [3], after what comes from it.`,
        prompt: `${transcript(lines)}\n\n${task}`,
      })
      if ('reason' in said) return { available: said.reason === 'failed', reason: said.reason, ...nothing }
      return { available: true, empty: false, answer: said.text, sources: sourcesIn(said.text, lines) }
    },
  }
})
