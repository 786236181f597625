// Summaries of meetings that teammates send into a chat can be filed as items of one's own.
import { type MeetingBrief, parseMeetingBriefMessage } from '../../../../shared/messages/brief.ts'
import type { TeamMessage } from '../../../../shared/service/messages.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'

const PROCESSED = 'zv.briefs.processed'
const MOST_REMEMBERED = 300
const NOTICE_MS = 10_000

const makeItem = ({ title, summary }: MeetingBrief) =>
  useWorkItemStore.getState().create({
    title: `Meeting brief — ${title}`,
    notes: summary,
    intentClass: 'to_know',
    dueAt: null,
    confidence: 1,
    approvalState: 'approved',
    wiOrigin: 'ai',
    sourceType: 'note',
  })

export async function fileBrief(brief: MeetingBrief): Promise<void> {
  await makeItem(brief)
  showNotice({ text: `Meeting brief filed — ${brief.title}`, icon: 'history_edu' }, NOTICE_MS)
}

async function offerBrief(brief: MeetingBrief, sender: string): Promise<void> {
  const { seriesId, title } = brief
  const prefs = await api.meetings.getSeriesPrefs(seriesId).catch(() => null)
  const follow = (followBriefs: boolean) => api.meetings.setSeriesPrefs(seriesId, { followBriefs })
  if (prefs?.followBriefs === false) return
  if (prefs?.followBriefs) {
    await makeItem(brief)
    const action = { label: 'Stop following this series', run: () => follow(false) }
    return showNotice({ text: `Meeting brief filed — ${title}`, icon: 'history_edu', action }, NOTICE_MS)
  }
  const action = {
    label: 'File it + follow this series',
    run: async () => {
      await follow(true)
      await makeItem(brief)
    },
  }
  showNotice({ text: `${sender} shared the meeting brief for “${title}”`, icon: 'history_edu', action }, NOTICE_MS)
}

/** Offers each brief once. */
export function checkMeetingBrief({ id, body, deletedAt, fromAccount }: TeamMessage, senderName: () => string): void {
  if (!body.startsWith('📋') || deletedAt || fromAccount === useAccountStore.getState().account?.id) return
  const brief = parseMeetingBriefMessage(body)
  if (!brief) return
  const stored = readStored(PROCESSED)
  const processed = Array.isArray(stored) ? stored : []
  if (processed.includes(id)) return
  writeStored(PROCESSED, [...processed, id].slice(-MOST_REMEMBERED))
  offerBrief(brief, senderName()).catch((error) => console.error('[messages] a meeting brief could not be offered:', error))
}
