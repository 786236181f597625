// What somebody should know before a meeting: what came out of the last one, and what is open with those who are invited.
import type { CarriedItem, MeetingPrep, MeetingPrepInput, SeriesPrefs } from '../../shared/meetings/records.ts'
import { isObject } from '../../shared/records/common.ts'
import { getActiveOrgId } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { IS_OPEN_WORK_ITEM } from '../workItems/scope.ts'

const MOST_INVITEES = 12
const SHORTEST_TOKEN = 3

const ITEM = 'SELECT id, title, work_item_state AS state, intent_class AS intentClass, due_at AS dueAt FROM nodes'
const OPEN = `${IS_OPEN_WORK_ITEM} AND trashed_at IS NULL AND org_id = ?`
const DUE_FIRST = 'ORDER BY due_at IS NULL, due_at'

/** Before the one that is left out, which may itself be an old one. */
function lastOfSeries(seriesId: string, except: string, orgId: string): MeetingPrep['lastMeeting'] {
  return (
    sql<string[], NonNullable<MeetingPrep['lastMeeting']>>(
      `SELECT id, title, created_at AS createdAt FROM zv_meetings WHERE series_id = ? AND id <> ? AND org_id = ?
       AND created_at <= coalesce((SELECT created_at FROM zv_meetings WHERE id = ?), created_at) ORDER BY created_at DESC LIMIT 1`,
    ).get(seriesId, except, orgId, except) ?? null
  )
}

const carriedFrom = (meetingId: string, orgId: string) =>
  sql<string[], CarriedItem>(`${ITEM} WHERE ${OPEN} AND source_type = 'meeting' AND source_ref = ? ${DUE_FIRST}, created_at`).all(
    orgId,
    meetingId,
  )

function itemsWith(invitee: string, orgId: string): CarriedItem[] {
  const address = invitee.trim().toLowerCase()
  const name = (address.split('@')[0] ?? '').replace(/[._-]+/g, ' ').trim()
  const tokens = [...new Set([address, name])].filter((token) => token.length >= SHORTEST_TOKEN)
  if (!tokens.length) return []
  const mentioned = tokens.map(() => 'instr(lower(mentions), ?) > 0').join(' OR ')
  return sql<string[], CarriedItem>(`${ITEM} WHERE ${OPEN} AND mentions IS NOT NULL AND (${mentioned}) ${DUE_FIRST} LIMIT 5`).all(
    orgId,
    ...tokens,
  )
}

export function buildMeetingPrep({ seriesId, excludeMeetingId, agenda, invitees }: MeetingPrepInput): MeetingPrep {
  const about = (typeof agenda === 'string' && agenda.trim()) || null
  try {
    const orgId = getActiveOrgId()
    const lastMeeting = seriesId ? lastOfSeries(seriesId, excludeMeetingId ?? '', orgId) : null
    const people = (Array.isArray(invitees) ? invitees : []).filter((invitee) => typeof invitee === 'string').slice(0, MOST_INVITEES)
    return {
      agenda: about,
      lastMeeting,
      carried: lastMeeting ? carriedFrom(lastMeeting.id, orgId) : [],
      attendees: people.map((invitee) => ({ invitee, items: itemsWith(invitee, orgId) })).filter(({ items }) => items.length > 0),
    }
  } catch (error) {
    console.warn('[meetings] the preparation could not be read:', error)
    return { agenda: about, lastMeeting: null, carried: [], attendees: [] }
  }
}

const PREFS = 'meeting-series-prefs.json'
const entryOf = (all: unknown, seriesId: string): Record<string, unknown> => {
  const entry = isObject(all) && Object.hasOwn(all, seriesId) ? all[seriesId] : null
  return isObject(entry) ? entry : {}
}

export function getSeriesPrefs(seriesId: string): SeriesPrefs {
  const { briefs, shareBriefs, followBriefs } = entryOf(readJsonFile(PREFS), seriesId)
  return {
    briefs: briefs !== false,
    shareBriefs: shareBriefs === true,
    followBriefs: typeof followBriefs === 'boolean' ? followBriefs : null,
  }
}

export function setSeriesPrefs(seriesId: string, patch: Partial<SeriesPrefs>): SeriesPrefs {
  const all = readJsonFile(PREFS)
  try {
    writeJsonFile(PREFS, { ...(isObject(all) ? all : {}), [seriesId]: { ...entryOf(all, seriesId), ...patch } })
  } catch (error) {
    console.warn('[meetings] the choices of a series could not be saved:', error)
  }
  return getSeriesPrefs(seriesId)
}
