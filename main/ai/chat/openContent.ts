// Reads what the user has on their screen, so that "summarise this" can be answered.
import type { ChatAttachment, OpenContent } from '../../../shared/assistant/types.ts'
import { docBodyToText } from '../../../shared/contentText/documentText.ts'
import { extractDocText, shortDocument } from '../../knowledge/content/index.ts'
import { documentScopeText } from '../../knowledge/passages/index.ts'

/** Of a longer text the beginning goes along, and what the question needs. */
const MOST_TEXT = 20_000

const WORDS: Readonly<Record<string, string>> = {
  doc: 'document',
  sheet: 'spreadsheet',
  slides: 'slide deck',
  map: 'diagram',
  design: 'design',
  draw: 'drawing',
  widget: 'work widget',
}

async function readDocument(id: string, question: string): Promise<ChatAttachment | null> {
  const document = shortDocument(id)
  if (!document) return null
  const { docType, title, body } = document
  // Drawings are in no index, and still say something.
  const text = extractDocText(docType, body) || docBodyToText(docType, body)
  return {
    kind: WORDS[docType] ?? 'document',
    title,
    source: `documentId ${id}`,
    text: text ? await documentScopeText(question, text, MOST_TEXT) : '(It is still empty.)',
    isOpen: true,
  }
}

async function readMail(uid: number): Promise<ChatAttachment | null> {
  const { readMailText } = await import('../../mail/grounding.ts')
  const mail = await readMailText(uid)
  return mail && { kind: 'email', title: mail.title, source: null, text: mail.text, isOpen: true }
}

/** Null when there is nothing open, or nothing of it can be read. */
export async function readOpenContent(open: OpenContent | null | undefined, question: string): Promise<ChatAttachment | null> {
  try {
    if (open?.kind === 'document') return await readDocument(open.id, question)
    return open?.kind === 'mail' ? await readMail(Number(open.id)) : null
  } catch (error) {
    console.error(`[chat] the open ${open?.kind} could not be read:`, error)
    return null
  }
}

/** The id under which a search would find it too. */
export const foundAs = ({ kind, id }: OpenContent): string => (kind === 'mail' ? `mail:${id}` : id)
