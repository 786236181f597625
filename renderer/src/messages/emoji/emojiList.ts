// The emoji by group, each with the words that find it.
import { EMOJI_TEXT } from './emojiData.ts'

export interface Emoji {
  sign: string
  name: string
  /** All its words, in lower case. */
  words: string
}
export interface EmojiGroup {
  name: string
  emoji: readonly Emoji[]
}

function read(): EmojiGroup[] {
  return EMOJI_TEXT.split(/^# /m)
    .slice(1)
    .map((part) => {
      const [name = '', ...lines] = part.trimEnd().split('\n')
      return {
        name,
        emoji: lines.map((line) => {
          const [sign = '', label = '', ...more] = line.split('|')
          return { sign, name: label, words: [label, ...more].join(' ').toLowerCase() }
        }),
      }
    })
}
let groups: readonly EmojiGroup[] | null = null
export const emojiGroups = (): readonly EmojiGroup[] => {
  groups ??= read()
  return groups
}

/** Every typed word must begin one of an emoji's words. */
export function findEmoji(query: string): readonly EmojiGroup[] {
  const typed = query.toLowerCase().split(/\s+/).filter(Boolean)
  if (!typed.length) return emojiGroups()
  const fits = ({ words }: Emoji) => typed.every((word) => ` ${words}`.includes(` ${word}`))
  return emojiGroups()
    .map(({ name, emoji }) => ({ name, emoji: emoji.filter(fits) }))
    .filter(({ emoji }) => emoji.length)
}
