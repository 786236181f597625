// The words of a question and the forms in which a text may have them.

/** Function words, auxiliaries and words that ask for something to be done. Words that can be the subject are not among them. */
const STOPWORDS: ReadonlySet<string> = new Set(
  `the and for that this with from are was but not you your our its has have had will can all any out who what when where how why were they their
  them then than into over per via etc also such each about would there which been more some one two get got use using new did does doing done
  much many add top make create list show find give put set need want please help tell write build update fill generate populate best good great thing
  things stuff something anything everything just like now here`.split(/\s+/),
)

export function queryTerms(query: string): string[] {
  const words = query.toLowerCase().match(/[\p{L}\p{N}\p{M}]+/gu) ?? []
  return [...new Set(words.filter((word) => word.length > 2 && !STOPWORDS.has(word)))]
}

/** The term, and what is left without the ending of a plural or a verb. */
export function termVariants(term: string): string[] {
  const forms = [term]
  if (term.length > 4) {
    const without = (ending: string) => term.slice(0, -ending.length)
    if (term.endsWith('ies')) forms.push(`${without('ies')}y`)
    else if (term.endsWith('es')) forms.push(without('es'))
    if (/[^s]s$/.test(term)) forms.push(without('s'))
    if (term.endsWith('ed')) forms.push(without('ed'), without('d'))
    if (term.endsWith('ing')) forms.push(without('ing'), `${without('ing')}e`)
  }
  return [...new Set(forms)].filter((form) => form.length > 2)
}

const matchers = new Map<string, RegExp>()

/** A term so long says what a longer word that begins with it is about: "cancel" and "cancellation". */
const LEAST_BEGINNING = 6

/** Finds any form of the term as a whole word, in any script. */
export function matcherFor(term: string): RegExp {
  const kept = matchers.get(term)
  if (kept) return kept
  const forms = termVariants(term).flatMap((form) => [
    form,
    ...['s', 'es', 'ed', 'ing'].map((ending) => form + ending),
    ...(form.endsWith('e') ? [`${form}d`, `${form.slice(0, -1)}ing`] : []),
    ...(form.endsWith('y') ? [`${form.slice(0, -1)}ies`] : []),
  ])
  const longestFirst = [...new Set(forms.length ? forms : [term])].sort((a, b) => b.length - a.length).map(literally)
  const longer = term.length >= LEAST_BEGINNING ? `|${literally(term)}\\p{L}+` : ''
  const matcher = new RegExp(`(?<![\\p{L}\\p{N}])(?:${longestFirst.join('|')}${longer})(?![\\p{L}\\p{N}])`, 'iu')
  matchers.set(term, matcher)
  return matcher
}
const literally = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')

export const termMatches = (text: string, term: string): boolean => matcherFor(term).test(text)
