// The model on this device reads documents for what is worth remembering. No text leaves the computer.
import type { Learned } from '../../../bridge/families/memory.ts'
import { localChat } from '../../ai/embedding/index.ts'
import { listDocuments } from '../../db/documents.ts'
import { addMemories, buildMemoryPrompt, MEMORY_SYSTEM, parseMemoryResponse } from '../memory/index.ts'
import { isModelReady } from './enrich.ts'
import { type DocumentText, readDocument } from './texts.ts'

const CONFIDENCE = 0.8
const MOST_DOCUMENTS = 50

/** How many memories came of it; null when no model answered. */
export async function learnFrom({ id, title, text }: DocumentText): Promise<number | null> {
  const reply = await localChat({ purpose: 'memory_extract', system: MEMORY_SYSTEM, prompt: buildMemoryPrompt(title, text), json: true })
  if (reply === null) return null
  const found = parseMemoryResponse(reply).map((draft) => ({
    ...draft,
    source: 'extracted' as const,
    sourceRef: id,
    confidence: CONFIDENCE,
  }))
  return addMemories(found).length
}

/** The user asked for it: the newest documents, whether they were read before or not. */
export async function extractMemoryFromDocuments(limit = MOST_DOCUMENTS): Promise<Learned> {
  const learned: Learned = { scanned: 0, added: 0 }
  if (!(await isModelReady())) return { ...learned, reason: 'no_local_model' }
  for (const { id } of listDocuments().slice(0, limit)) {
    const document = readDocument(id)
    if (!document?.text.trim()) continue
    learned.scanned++
    learned.added += (await learnFrom(document)) ?? 0
  }
  return learned
}
