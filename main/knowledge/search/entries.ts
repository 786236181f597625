import type { KnowledgeEntry } from '../../../shared/records/knowledge.ts'
import { listKnowledgeBriefly } from '../../db/knowledge.ts'
import { semanticSearchKnowledge } from '../entries/index.ts'
import { searchAll } from './index.ts'

const MOST = 20

/** Entries that follow a file, a document or a widget hold only its beginning: the words may stand further down. */
export async function searchEntries(text: string): Promise<KnowledgeEntry[]> {
  const entries = await listKnowledgeBriefly()
  const found = await semanticSearchKnowledge(text, MOST, entries)
  const following = new Map(entries.flatMap((entry) => (entry.source ? [[`${entry.source.kind} ${entry.source.id}`, entry]] : [])))
  const further = (await searchAll(text)).flatMap(({ type, id }) => following.get(`${type} ${id}`) ?? [])
  return [...new Set([...found, ...further])].slice(0, MOST)
}
