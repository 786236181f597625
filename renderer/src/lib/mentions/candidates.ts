// What can be mentioned: desks, rooms, widgets, documents and people.
import type { Mention } from '../../../../shared/mentions/mentions.ts'
import { titleMatchScore } from '../../../../shared/mentions/titleMatch.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { findWidgetKind, widgetName } from '../widgetKinds.ts'

export interface MentionCandidate extends Mention {
  icon: string
  /** A few quiet words: what it is. */
  detail: string
}

export interface MentionSources {
  nodes: readonly Pick<Node, 'id' | 'kind' | 'title' | 'archived'>[]
  widgets: readonly Pick<Widget, 'id' | 'kind' | 'title' | 'taskId' | 'archived' | 'syncGroupId'>[]
  documents: readonly { id: string; title: string; docType: string; widgetKind?: string | null }[]
  people: readonly { accountId: string; name: string; email?: string | null }[]
}

const FEWER_FOR_WIDGETS = 5

export function searchMentionCandidates(sources: MentionSources, query: string, limit = 8): MentionCandidate[] {
  const found: (MentionCandidate & { score: number })[] = []
  const add = (candidate: MentionCandidate, less = 0) => {
    const score = titleMatchScore(candidate.title, query)
    if (score > 0) found.push({ ...candidate, score: score - less })
  }
  for (const { id, kind, title, archived } of sources.nodes) {
    if (archived) continue
    if (kind === 'task') add({ kind: 'desk', id, title: title || 'Untitled desk', taskId: id, icon: 'space_dashboard', detail: 'Desk' })
    if (kind === 'folder') add({ kind: 'room', id, title: title || 'Untitled room', taskId: null, icon: 'folder', detail: 'Room' })
  }
  const shownFiles = new Set<string>()
  for (const { id, kind, title, taskId, archived, syncGroupId } of sources.widgets) {
    if (archived) continue
    const file = syncGroupId && fromWidgetFileRef(syncGroupId)
    if (file) shownFiles.add(file)
    const entry = findWidgetKind(kind)
    const detail = entry?.label ?? kind
    add({ kind: 'widget', id, title: widgetName({ title, kind }), taskId, icon: entry?.icon ?? 'widgets', detail }, FEWER_FOR_WIDGETS)
  }
  for (const { id, title, docType, widgetKind } of sources.documents) {
    if (shownFiles.has(id)) continue
    const entry = widgetKind ? findWidgetKind(widgetKind) : null
    const isWidget = docType === 'widget'
    const icon = isWidget ? (entry?.icon ?? 'widgets') : 'description'
    const detail = isWidget ? (entry?.label ?? 'Work widget') : docType || 'Document'
    add({ kind: 'document', id, title: title || 'Untitled', taskId: null, icon, detail })
  }
  for (const { accountId, name, email } of sources.people) {
    add({ kind: 'person', id: accountId, title: name, taskId: null, icon: 'person', detail: email || 'Person' })
  }
  found.sort((a, b) => b.score - a.score || a.title.localeCompare(b.title))
  return found.slice(0, limit).map(({ score: _, ...candidate }) => candidate)
}
