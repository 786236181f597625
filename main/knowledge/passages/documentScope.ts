// Narrows a long open document to the passages that a question about it needs.
import { chunkPassageText, PASSAGE_GAP, queryTerms, termVariants } from '../ranking/index.ts'
import { meanings } from '../vectors/index.ts'

export const DOC_SCOPE_CHARS = 12_000

export async function documentScopeText(question: string, text: string, cap = DOC_SCOPE_CHARS): Promise<string> {
  if (text.length <= cap) return text
  const passages = chunkPassageText(text)
  const near = await meanings()
    .nearnessOfTexts(question, passages)
    .catch(() => null)
  return pickDocumentPassages(question, passages, near, cap)
}

/** The first passage, which says what the document is, and the best others, in the order of the document. */
export function pickDocumentPassages(
  question: string,
  passages: readonly string[],
  near: readonly (number | null)[] | null,
  cap = DOC_SCOPE_CHARS,
): string {
  const terms = queryTerms(question).map(termVariants)
  const hits = passages.map((passage) => {
    const text = passage.toLowerCase()
    return terms.filter((forms) => forms.some((form) => text.includes(form))).length
  })
  const most = Math.max(1, ...hits)
  const knowsMeaning = near?.some((value) => value !== null) ?? false
  const ranked = passages
    .map((_, at) => {
      const byWords = (hits[at] ?? 0) / most
      return { at, score: knowsMeaning ? 0.7 * Math.max(0, near?.[at] ?? 0) + 0.3 * byWords : byWords }
    })
    .slice(1)
    .sort((a, b) => b.score - a.score)
  const chosen = [0]
  let length = passages[0]?.length ?? 0
  for (const { at } of ranked) {
    const more = (passages[at]?.length ?? 0) + PASSAGE_GAP.length
    if (length + more > cap) continue
    chosen.push(at)
    length += more
  }
  return chosen
    .sort((a, b) => a - b)
    .map((at) => passages[at])
    .join(PASSAGE_GAP)
    .slice(0, cap)
}
