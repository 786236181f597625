// AI members of an organisation: they answer where they are mentioned, and do scheduled tasks. The work is a job, so an answer may take its time.
import { randomUUID } from 'node:crypto'
import type { ChatProposal } from '../../shared/assistant/proposals.ts'
import { asMailLine } from '../../shared/mail/headers.ts'
import { mentionedHandles } from '../../shared/people/handles.ts'
import { isObject } from '../../shared/records/common.ts'
import type { ChannelSchedule, TeamMessage } from '../../shared/service/messages.ts'
import { perService } from '../context.ts'
import { AI_MEMBER, conversationsOf } from './conversations.ts'
import { DATA_ONLY, type Line, providerOf, transcript } from './provider.ts'

const DAY = 86_400_000
const PROPOSE = /^PROPOSE:[ \t]*(.+)$/gm

interface Bot {
  id: string
  name: string
  instructions: string
}
const OMBRI: Bot = { id: AI_MEMBER, name: 'Ombri', instructions: 'You help the team with whatever they ask.' }

export function nextRun(recurrence: ChannelSchedule['recurrence'], from: number): number {
  if (recurrence !== 'monthly') return from + (recurrence === 'daily' ? DAY : 7 * DAY)
  const next = new Date(from)
  next.setUTCMonth(next.getUTCMonth() + 1)
  // The 31st of a short month is its last day, not the first of the next one.
  if (next.getUTCDate() !== new Date(from).getUTCDate()) next.setUTCDate(0)
  return next.getTime()
}

export const aiMembersOf = perService((service) => {
  const { query, jobs } = service
  const conversations = conversationsOf(service)
  const provider = providerOf(service)
  const orgOf = async (conversation: string) =>
    (await query<{ org: string | null }>('select org from conversations where id = $1 and archived_at is null', [conversation]))[0]?.org ??
    null

  /** The newest messages, oldest first. */
  async function recent(conversation: string, { parent, since = 0, most }: { parent?: string | null; since?: number; most: number }) {
    const rows = await query<Line & { id: string; at: number }>(
      `select m.id, m.created_at as at, m.body, coalesce(nullif(concat_ws(' ', a.first_name, a.last_name), ''), a.handle, b.name,
           case when m.author = '${AI_MEMBER}' then 'Ombri' end, 'Someone') as "fromName"
         from messages m left join accounts a on a.id = m.author left join bots b on 'bot:' || b.id = m.author
       where m.conversation = $1 and m.deleted_at is null and m.body <> '' and m.created_at > $2 and ($3::text is null or m.id = $3 or m.parent = $3)
       order by m.created_at desc limit $4`,
      [conversation, since, parent ?? null, most],
    )
    return rows.reverse()
  }
  /** Lines that propose a desk become cards below the message, for somebody to accept. */
  function draftOf(said: string) {
    const proposals: ChatProposal[] = [...said.matchAll(PROPOSE)]
      .slice(0, 3)
      .map(([, title = '']) => ({ id: randomUUID(), kind: 'create-task', title: title.trim().slice(0, 200) }))
    return { text: said.replace(PROPOSE, '').trim() || 'Shall I make this a desk?', ...(proposals.length ? { proposals } : {}) }
  }
  const systemFor = ({ name, instructions }: Bot) =>
    `You are ${asMailLine(name)}, an AI member of a team's chat. ${instructions}\nAnswer in plain text, briefly, in the language of the question. Where work should follow that nobody has taken on, add a line "PROPOSE: " with a short title for it, at most three. ${DATA_ONLY}`

  jobs.serve('ai-reply', async (data) => {
    if (!isObject(data)) return null
    const [message] = await query<{ id: string; conversation: string; parent: string | null; body: string }>(
      'select id, conversation, parent, body from messages where id = $1 and deleted_at is null',
      [data.message],
    )
    const org = message && (await orgOf(message.conversation))
    if (!message || !org) return null
    const [role] = await query<Bot>(`select 'bot:' || id as id, name, instructions from bots where 'bot:' || id = $1 and org = $2`, [
      data.bot,
      org,
    ])
    const bot = data.bot === AI_MEMBER ? OMBRI : role
    if (!bot) return null
    const lines = await recent(message.conversation, { parent: message.parent, most: 40 })
    const said = await provider.ask(org, {
      system: systemFor(bot),
      prompt: `${transcript(lines)}\n\nYou were mentioned in this message; answer it:\n${asMailLine(message.body)}`,
    })
    // The same answer under the same id: a job that was cut off after sending does not say it twice.
    if ('text' in said)
      await conversations.send(message.conversation, bot.id, {
        ...draftOf(said.text),
        parentId: message.parent ?? undefined,
        id: `reply-${message.id}-${bot.id}`,
      })
    return null
  })

  jobs.serve('schedule', async (data) => {
    const [schedule] = await query<ChannelSchedule & { conversation: string }>(
      'select id, conversation, instruction, recurrence, next_run_at as "nextRunAt" from schedules where id = $1 and enabled',
      [isObject(data) ? data.id : ''],
    )
    const org = schedule && (await orgOf(schedule.conversation))
    if (!schedule || !org) return null
    const since = schedule.nextRunAt - (nextRun(schedule.recurrence, schedule.nextRunAt) - schedule.nextRunAt)
    const said = await provider.ask(org, {
      system: systemFor(OMBRI),
      prompt: `Messages since the last time:\n${transcript(await recent(schedule.conversation, { since, most: 200 })) || '(none)'}\n\nYour task now: ${asMailLine(schedule.instruction)}`,
    })
    if ('text' in said)
      await conversations.send(schedule.conversation, AI_MEMBER, {
        ...draftOf(said.text),
        id: `schedule-${schedule.id}-${schedule.nextRunAt}`,
      })
    // Runs that were missed while the service stood still are not made up for.
    let next = schedule.nextRunAt
    while (next <= Date.now()) next = nextRun(schedule.recurrence, next)
    await query('update schedules set next_run_at = $2 where id = $1', [schedule.id, next])
    return next
  })

  return {
    orgOf,
    recent,
    /** After somebody wrote: whoever of the AI members is mentioned answers. */
    async listen(message: TeamMessage) {
      const handles = mentionedHandles(message.body)
      const org = handles.length ? await orgOf(message.conversationId) : null
      if (!org) return
      const bots = await query<{ id: string }>(
        `select '${AI_MEMBER}' as id from orgs where id = $1 and ai_key is not null and 'ombri' = any($2)
         union all select 'bot:' || b.id from bots b join orgs o on o.id = b.org and o.ai_key is not null where b.org = $1 and lower(b.handle) = any($2)`,
        [org, handles],
      )
      for (const { id } of bots) await jobs.put('ai-reply', Date.now(), { message: message.id, bot: id }, `ai-reply:${message.id}:${id}`)
    },
    schedule: ({ id, nextRunAt }: ChannelSchedule) => jobs.put('schedule', nextRunAt, { id }, `schedule:${id}`),
    unschedule: (id: string) => jobs.drop(`schedule:${id}`),
  }
})
