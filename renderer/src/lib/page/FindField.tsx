// A field to narrow a list by words, once it is too long to be taken in at a glance.
import { bareLetters } from '../../../../shared/bareLetters.ts'
import { titleMatchScore } from '../../../../shared/mentions/titleMatch.ts'

const GLANCE = 20

export interface FindFieldProps {
  /** How many there are without it. */
  among: number
  /** "Search plans". */
  label: string
  value: string
  onChange: (words: string) => void
  /** As wide as the column it stands in. */
  wide?: boolean
}

export function FindField({ among, label, value, onChange, wide = false }: FindFieldProps) {
  if (among <= GLANCE && !value) return null
  return (
    <input
      type="search"
      className="zv-field"
      style={{ width: wide ? '100%' : 220, flex: 'none' }}
      placeholder={label}
      aria-label={label}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !value) return
        event.stopPropagation()
        onChange('')
      }}
    />
  )
}

const plain = (text: string) => bareLetters(text.toLowerCase().normalize('NFD').replace(/\p{M}/gu, ''))

/** Whether a text has every one of the words, in any order. */
export function findWords(words: string): (text: string) => boolean {
  const wanted = plain(words).split(/\s+/).filter(Boolean)
  return (text) => {
    const own = plain(text)
    return wanted.every((word) => own.includes(word))
  }
}

/** For lists of which Enter takes the first, or only the beginning is shown: names that have the words as typed come first, others keep their order. */
export const findNamed = <T,>(list: readonly T[], words: string, nameOf: (one: T) => string): T[] =>
  list
    .map((one) => ({ one, score: titleMatchScore(nameOf(one), words) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => Math.floor(b.score / 10) - Math.floor(a.score / 10))
    .map(({ one }) => one)
