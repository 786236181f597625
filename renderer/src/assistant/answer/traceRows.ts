// What a turn has done so far, as lines to read.
import { actionKindEntry } from '../../../../shared/assistant/kinds.ts'
import type { CitedSource, MentionReport, TurnTrace } from '../../../../shared/assistant/types.ts'
import { counted } from '../apply/types.ts'
import { sourceLook } from './sources.ts'

export interface TraceLeaf {
  key: string
  label: string
  icon: string
  source?: CitedSource
}
export interface TraceRow {
  key: string
  label: string
  icon: string
  leaves?: readonly TraceLeaf[]
}
export interface TraceRows {
  completed: TraceRow[]
  active: TraceRow | null
  error: TraceRow | null
}

export function traceSummary({ status, mentions, sources, tools }: TurnTrace): string {
  const resolved = mentions.filter((mention) => mention.resolved).length
  const parts = [
    resolved > 0 && `${resolved} mentioned`,
    sources.length > 0 && counted(sources.length, 'source'),
    tools.length > 0 && counted(tools.length, 'tool'),
  ].filter((part) => part !== false)
  if (status === 'error') return ['Failed', ...parts].join(' · ')
  return parts.join(' · ') || 'No sources used'
}

function mentionsRow(mentions: readonly MentionReport[]): TraceRow {
  const resolved = mentions.filter((mention) => mention.resolved).length
  const items = `${counted(mentions.length, 'item')} you referenced`
  const label = resolved === mentions.length ? `Read ${items}` : resolved ? `Read ${resolved} of ${items}` : `Could not read the ${items}`
  const leaves = mentions.map(({ kind, id, title, resolved: isRead, truncated, reason }) => ({
    key: `mention-${kind}-${id}`,
    label: isRead ? `${title}${truncated ? ' (shortened to fit)' : ''}` : `${title} — ${reason || 'could not be read'}`,
    icon: isRead ? 'alternate_email' : 'link_off',
  }))
  return { key: 'mentions', label, icon: 'alternate_email', leaves }
}

const sourceLeaf = (source: CitedSource): TraceLeaf => ({
  key: `source-${source.n}`,
  label: source.title,
  icon: sourceLook(source.docType).icon,
  source,
})

/** `readIndex`: how many of the sources have been shown as being read. */
export function buildTraceRows(trace: TurnTrace, readIndex: number): TraceRows {
  const { status, mentions, retrievedAt, searched, sources, repliedAt, completedAt, tools, activity } = trace
  const failed = status === 'error'
  const error = failed ? { key: 'failed', label: trace.error?.trim() || 'The request failed.', icon: 'error' } : null
  const completed: TraceRow[] = mentions.length ? [mentionsRow(mentions)] : []
  const stop = (key: string, label: string, icon: string): TraceRows => ({ completed, active: failed ? null : { key, label, icon }, error })

  if (retrievedAt === null) return stop('retrieve', 'Searching your workspace…', 'search')
  const web = sources.filter(({ docType }) => docType === 'web')
  const own = sources.filter(({ docType }) => docType !== 'web')
  if (!searched || searched.workspace) {
    const label = own.length ? `Searched your workspace · ${counted(own.length, 'result')}` : 'Searched your workspace · nothing that fits'
    completed.push({ key: 'retrieve', label, icon: 'search', leaves: own.map(sourceLeaf) })
  }
  if (web.length || searched?.web) {
    const found = web.length ? counted(web.length, 'result') : 'nothing came back'
    const words = searched?.query ? ` for “${searched.query}”` : ''
    completed.push({ key: 'web', label: `Searched the web${words} · ${found}`, icon: 'hub', leaves: web.map(sourceLeaf) })
  }
  const reading = sources[readIndex]
  if (reading) return stop(`read-${readIndex}`, `Reading ${reading.title}…`, 'description')
  if (repliedAt === null && completedAt === null) return stop('answer', 'Writing the answer…', 'edit_note')
  if (!failed || repliedAt !== null) completed.push({ key: 'answer', label: 'Wrote the answer', icon: 'edit_note' })
  if (tools.length) {
    const leaves = tools.map(({ index, label, kind }) => ({
      key: `tool-${index}`,
      label,
      icon: actionKindEntry(kind)?.traceIcon ?? 'bolt',
    }))
    completed.push({ key: 'tools', label: `Prepared ${counted(tools.length, 'tool')}`, icon: 'bolt', leaves })
  }
  if (status !== 'running') return { completed, active: null, error }
  if (activity && activity.index >= tools.length) {
    return stop(`activity-${activity.index}`, `${activity.label}…`, actionKindEntry(activity.kind)?.traceIcon ?? 'bolt')
  }
  return tools.length ? stop('tools-active', 'Preparing actions…', 'bolt') : { completed, active: null, error }
}

/** Nothing was looked at and nothing went wrong: a finished turn like that needs no line. */
export const isTraceEmpty = ({ status, mentions, sources, tools, searched }: TurnTrace): boolean =>
  status === 'done' && !mentions.length && !sources.length && !tools.length && !searched?.web

export function durationText({ startedAt, completedAt }: TurnTrace): string {
  const seconds = completedAt === null ? 0 : Math.round((completedAt - startedAt) / 1000)
  return seconds < 1 ? '' : seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
