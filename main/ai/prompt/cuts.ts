// Tells the user what the model could not read.

export interface CutCount {
  total: number
  shortened: number
  omitted: number
}
export interface ContextCuts {
  contextTokens: number
  desk?: CutCount
  pages?: CutCount
  mentions?: CutCount
  retrieval?: CutCount
}

export function partPhrase(count: CutCount | undefined, noun: string, nouns: string, verbOmitted: string): string | null {
  if (!count || (!count.shortened && !count.omitted)) return null
  const { total, shortened, omitted } = count
  const of = `of ${total} ${total === 1 ? noun : nouns}`
  const were = (number: number) => (number === 1 ? 'was' : 'were')
  return [
    shortened && `${shortened} ${of} ${were(shortened)} shortened`,
    omitted && `${omitted}${shortened ? '' : ` ${of}`} ${were(omitted)} ${verbOmitted}`,
  ]
    .filter((part) => part)
    .join(' and ')
}

export function contextCutsNotice({ contextTokens, desk, pages, mentions, retrieval }: ContextCuts): string | null {
  const phrases = [
    partPhrase(desk, 'work widget on this desk', 'work widgets on this desk', 'left out'),
    partPhrase(pages, 'open page or document', 'open pages and documents', 'not read'),
    partPhrase(mentions, 'item you referenced', 'items you referenced', 'not read'),
    partPhrase(retrieval, 'matching workspace item', 'matching workspace items', 'left out'),
  ].filter((phrase) => phrase !== null)
  if (!phrases.length) return null
  const thousands = Math.max(1, Math.round(contextTokens / 1024))
  return `*Not everything was read: the on-device model reads about ${thousands}k tokens at once, so ${phrases.join('; ')}. This answer rests only on what was read. To have a particular work widget, page or document read first, @-mention it in your question.*`
}

/** For a call that the model refused as too long. 0: nobody spoke, a feature asked. */
export function contextWindowError(userTurns: number): string {
  if (userTurns > 1) return 'This conversation has grown longer than the AI model can read at once. Start a new conversation to carry on.'
  if (userTurns === 1)
    return 'This request, with the desk and workspace material sent alongside it, is more than the AI model can read at once, so nothing was generated. Ask about one part of the desk at a time, or narrow the question.'
  return 'This was more than the AI model can read at once, so nothing was generated. Try again with a smaller request.'
}
