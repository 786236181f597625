// Who a capture names, in any script.
import { bareLetters } from '../../../shared/bareLetters.ts'
import { type DirectoryPerson, personDisplayName } from '../../../shared/records/people.ts'
import type { PeopleScan, PersonQuestion } from '../../../shared/workItems/capture.ts'
import { findWord, plainText } from './words.ts'

const MAX_PEOPLE = 4
/** Names that are also ordinary words: only their exact spelling is a name. */
const COMMON_WORD_NAMES = new Set(
  `will bill mark grace art may june april dawn rose guy frank jack hope faith joy penny ray rob pat gene miles lane chase dean clay drew
  chuck sandy wade sunny skip buck hunter chip`.split(/\s+/),
)

/**
 * Looks from the surest evidence to the weakest: full names, then handles, then single first or
 * last names. The order matters, because a person found earlier settles the single names that they
 * share with others. A single name with several owners binds nobody and becomes a question
 * instead.
 */
export function extractPeople(text: string, directory: readonly DirectoryPerson[]): PeopleScan {
  const plain = plainText(text)
  if (!plain.trim() || !directory.length) return { people: [], clarify: null }
  const lower = plain.toLowerCase()
  const found = new Map<DirectoryPerson, number>()
  const bind = (person: DirectoryPerson, name: string) => {
    const at = findWord(lower, plainText(name).toLowerCase())
    if (at >= 0) found.set(person, at)
  }
  for (const person of directory) {
    const fullName = [person.firstName, person.lastName].filter(Boolean).join(' ')
    if (fullName.includes(' ')) bind(person, fullName)
  }
  for (const person of directory) if (!found.has(person)) bind(person, person.handle)

  let question: (PersonQuestion & { at: number }) | null = null
  for (const [key, { spelling, owners }] of byName(directory)) {
    const at = COMMON_WORD_NAMES.has(key) ? findWord(plain, spelling) : findName(plain, lower, key)
    const [only] = owners
    // After "Dana Okafor" was found in full, "Dana" raises no question about a second Dana. It
    // also keeps the first position when somebody's last name follows their first name in the map.
    if (at < 0 || !only || owners.some((owner) => found.has(owner))) continue
    if (owners.length === 1) found.set(only, at)
    else if (!question || at < question.at) {
      const candidates = owners.map((owner) => ({ ...named(owner), hint: owner.handle || owner.role }))
      question = { phrase: spelling, candidates, at }
    }
  }
  // Sorted before cutting, so that the people mentioned first remain and not those who come first
  // in the directory.
  const people = [...found]
    .sort(([, a], [, b]) => a - b)
    .slice(0, MAX_PEOPLE)
    .map(([person]) => named(person))
  return { people, clarify: question && { phrase: question.phrase, candidates: question.candidates } }
}

/** Many type "Jurgen" for Jürgen; but who writes "Zoë" doesn't mean Zoe. */
function findName(plain: string, lower: string, key: string): number {
  const exact = findWord(lower, key)
  const bare = withoutAccents(key)
  if (exact >= 0 || bare === key) return exact
  if (bare.length > MOST_OF_A_SHORT_NAME) return findWord(lower, bare)
  // "Do the dishes" names no Đỗ: a short one needs its capital inside the sentence, or what belongs to it.
  const capital = findWord(
    plain,
    bare.replace(/^./u, (letter) => letter.toUpperCase()),
  )
  // At position 0 the capital may just begin the sentence, so there only the form with 's is
  // accepted.
  return capital > 0 ? capital : findWord(lower, `${bare}'s`)
}
const MOST_OF_A_SHORT_NAME = 4
/**
 * NFD splits a letter from its accents so that they can be removed. NFC then joins what else was
 * split, such as Korean syllables; otherwise those names would no longer equal their own key.
 */
const withoutAccents = (name: string): string =>
  bareLetters(
    name
      .normalize('NFD')
      .replace(/[\u0300-\u036f]/g, '')
      .normalize('NFC'),
  )

const named = (person: DirectoryPerson) => ({ id: person.accountId, title: personDisplayName(person) })

/** First and last names with everybody who bears them, in the order of the directory. */
function byName(directory: readonly DirectoryPerson[]): Map<string, { spelling: string; owners: DirectoryPerson[] }> {
  const names = new Map<string, { spelling: string; owners: DirectoryPerson[] }>()
  for (const person of directory) {
    for (const name of [person.firstName, person.lastName]) {
      const spelling = plainText(name ?? '').trim()
      if (!spelling) continue
      // Somebody whose first and last name are the same is listed once, or they would be asked to
      // choose between themselves.
      const known = names.get(spelling.toLowerCase())
      if (!known) names.set(spelling.toLowerCase(), { spelling, owners: [person] })
      else if (!known.owners.includes(person)) known.owners.push(person)
    }
  }
  return names
}
