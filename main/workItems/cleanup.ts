// Offers a crisp title and a clean note for a capture that rambles.
import type { CleanupProposal } from '../../shared/workItems/capture.ts'
import { askForJson } from './aiClient.ts'
import { countWords, cutText, wholeWords } from './capture/words.ts'

const FILLER_RE = wholeWords(
  'um+|uh+|so basically|basically|you know|i think maybe|kind of|sort of|or something|stuff like that|whatever|anyway|like i said',
  { flags: 'giu' },
)
const BREAK_INSIDE = /[.!?;\r\n]./s

export function needsCleanup(written: string): boolean {
  const text = written.trim()
  const words = countWords(text)
  return words >= 30 || (text.match(FILLER_RE)?.length ?? 0) >= 2 || (words >= 18 && !BREAK_INSIDE.test(text))
}

export function qualifiesForTidy(written: string, notes = ''): boolean {
  const text = written.trim()
  if (!text) return false
  return notes.trim() !== '' || countWords(text) >= 5 || BREAK_INSIDE.test(text) || needsCleanup(text)
}

const SYSTEM = `You tidy ONE messy captured note. Extract a crisp title (max 90 chars) stating the actual ask or fact, and a clean note preserving EVERY concrete detail (names, dates, amounts, links). Never invent, never editorialize, never drop a fact. Keep the writer's language. When NOTES are supplied, tidy them into the note field rather than replacing them with a summary of the title.
FORMATTING MATTERS AS MUCH AS WORDING (DEC-046): collapse stray blank lines and double spacing; when the content covers several points, steps, or entries, format the note as short "- " bullet lines (one point each) instead of a paragraph; keep a genuine single thought as 1-3 sentences. Newlines in the note field are real newlines.
Return ONLY JSON: {"title":"...","note":"..."}. No prose.`

/** Of a longer text the end would be lost. */
const LONGEST = 4000

/** null when the text is fine as it is, and without a model. */
export async function proposeCleanup(written: string, givenNotes = ''): Promise<CleanupProposal | null> {
  const [text, notes] = [written.trim(), givenNotes.trim()]
  if (!qualifiesForTidy(text, notes)) return null
  const whole = notes ? `TASK: ${text}\n\nNOTES: ${notes}` : text
  if (whole.length > LONGEST) return null
  const answer = await askForJson({ purpose: 'capture_cleanup', system: SYSTEM, text: whole, maxTokens: 250 })
  const title = readText(answer?.title)
  return title && title.length <= 140 ? { title: cutText(title, 90), note: readText(answer?.note) } : null
}

const readText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')
