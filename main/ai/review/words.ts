// The words by which the review tells a claim from ordinary prose, all in lower case.

const words = (text: string) => text.trim().split(/\s+/)

const SMALL = words(
  'one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen twenty',
)
const TENS = words('thirty forty fifty sixty seventy eighty ninety')
export const NUMBER_WORDS: ReadonlyMap<string, string> = new Map([
  ...SMALL.map((word, at) => [word, String(at + 1)] as const),
  ...TENS.map((word, at) => [word, String((at + 3) * 10)] as const),
  ['hundred', '100'],
  ['thousand', '1000'],
  ['million', '1000000'],
])

/** Parts of the document itself: "three steps" claims nothing. */
export const STRUCTURAL_NOUNS: ReadonlySet<string> = new Set(
  words(`step steps phase phases stage stages section sections slide slides page pages part parts chapter chapters column
    columns row rows cell cells item items point points bullet bullets paragraph paragraphs heading headings option options
    example examples question questions tab tabs field fields level levels category categories column_header placeholder
    placeholders list lists table tables chart charts appendix note notes`),
)

const MONTHS = words('january february march april may june july august september october november december')

/** Capitalised words that make no name. */
export const NOT_A_NAME: ReadonlySet<string> = new Set([
  ...words('monday tuesday wednesday thursday friday saturday sunday'),
  ...MONTHS,
  ...words(`the a an and or but for of to in on at by with from this that these those it we you they he she our your their
    his her its if when while after before because however then next first second third finally overview summary
    introduction conclusion background purpose scope goals objectives risks timeline budget owner status notes appendix
    agenda actions yes no`),
])

/** Verbs that open a capitalised sentence. */
export const SENTENCE_LEAD: ReadonlySet<string> = new Set(
  words(`introducing announcing presenting launching welcome meet discover try get join visit book order save learn read see
    explore celebrate enjoy shop start build make take find choose bring keep review consider remember note imagine say ask
    use add`),
)

/** Pattern sources. */
export const MONTH =
  '(?:jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?)'
export const UNIT = `(?:${words(`minutes? mins? hours? hrs? days? weeks? months? years? quarters? seconds? secs? ms times x users?
  customers? clients? people persons? employees? staff members? subscribers? seats? licen[cs]es? accounts? teams? stores?
  offices? orders? requests? tickets? leads? deals? units? products? sales? visits? views? downloads? installs? signups?
  sign-ups? kg lbs? km miles? m ft gb mb tb kb`).join('|')})`

// A number starts where no digit stands before it: else a long run of digits is read again from each of them.
export const FIGURE = '(?<![\\d,.])\\d+(?:,\\d{3})*(?:\\.\\d+)?'
/** Amounts of money, with their currency before or behind them. */
export const MONEY: readonly RegExp[] = [
  /[$£€]\s?\d+(?:,\d+)*(?:\.\d+)?(?:\s?(?:k|m|bn|billion|million|thousand)\b)?/gi,
  new RegExp(`\\b(?:eur|usd|gbp|chf)\\s?${FIGURE}`, 'gi'),
  new RegExp(`${FIGURE}\\s?(?:[$£€]|(?:euros?|dollars?|pounds?(?!\\s+of)|francs?|eur|usd|gbp|chf)\\b)`, 'gi'),
]

export const monthOf = (word: string): number => MONTHS.findIndex((month) => month.startsWith(word.slice(0, 3).toLowerCase())) + 1
