// Everything in the workspace that a message can refer to.

import { titleMatchScore } from '../../../../shared/mentions/titleMatch.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../../lib/api/index.ts'
import { type MentionCandidate, searchMentionCandidates } from '../../lib/mentions/candidates.ts'
import { personName } from '../../lib/services/personName.ts'
import { searchHitIcon, searchHitKindLabel } from '../../lib/services/searchHits.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { mentionKey } from '../store/chatState.ts'

export const PICKER_LENGTH = 8

const KINDS: Partial<Record<SearchHit['type'], string>> = {
  folder: 'room',
  task: 'desk',
  widget: 'widget',
  document: 'document',
  file: 'file',
  knowledge: 'knowledge',
}

function fromHit(hit: SearchHit): MentionCandidate | null {
  const kind = KINDS[hit.type]
  if (!kind) return null
  const entry = hit.widgetKind ? findWidgetKind(hit.widgetKind) : null
  return {
    kind,
    id: hit.id,
    title: hit.title || 'Untitled',
    taskId: hit.taskId ?? (kind === 'desk' ? hit.id : null),
    icon: entry?.icon ?? searchHitIcon(hit),
    detail: entry?.label ?? searchHitKindLabel(hit),
  }
}

export async function searchMentionItems(given: string): Promise<MentionCandidate[]> {
  const query = given.trim()
  const { attempted, load } = usePeopleStore.getState()
  // The list may take a moment: whoever types on finds the people in it.
  if (!attempted) void load()
  const { people } = usePeopleStore.getState()
  const sources = {
    nodes: useNodeStore.getState().nodes,
    widgets: useWidgetStore.getState().widgets,
    documents: [],
    people: people.map((person) => ({ accountId: person.accountId, name: personName(person), email: person.email })),
  }
  const near = searchMentionCandidates(sources, query, 2 * PICKER_LENGTH)
  const searched = query.length >= 2 ? api.search.query(query) : []
  // What is at hand can be chosen even so.
  const hits = near.length ? await Promise.resolve(searched).catch(() => []) : await searched
  const found = [...near, ...hits.map(fromHit).filter((one) => one !== null)]
  const taken = new Set<string>()
  // All of them by their titles, so that many desks of a name never hide the document.
  return found
    .filter((one) => !taken.has(mentionKey(one)) && taken.add(mentionKey(one)))
    .map((candidate, at) => ({ candidate, at, score: titleMatchScore(candidate.title, query) }))
    .sort((a, b) => b.score - a.score || a.at - b.at)
    .slice(0, PICKER_LENGTH)
    .map(({ candidate }) => candidate)
}
