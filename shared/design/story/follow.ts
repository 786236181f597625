// Where a caret stands once others have written in the same story: it stays with the words around it.
import type { DesignText } from '../text.ts'
import { clampPlace, placeIn, type StoryPosition, type StorySelection, segmentIndex, segmentsOf } from './places.ts'

/** All texts of a story, each ended by a break. */
const wordsOf = (story: DesignText): string =>
  segmentsOf(story)
    .map(({ text }) => `${text}\n`)
    .join('')

function letterAt(story: DesignText, place: StoryPosition): number {
  const segments = segmentsOf(story)
  const own = clampPlace(story, place)
  const before = segments.slice(0, segmentIndex(segments, own))
  return before.reduce((sum, { text }) => sum + text.length + 1, own.offset)
}

function placeOfLetter(story: DesignText, at: number): StoryPosition {
  let rest = at
  for (const segment of segmentsOf(story)) {
    if (rest <= segment.text.length) return placeIn(segment, Math.max(0, rest))
    rest -= segment.text.length + 1
  }
  return clampPlace(story, { block: story.blocks.length, offset: Number.MAX_SAFE_INTEGER })
}

export function followStory(before: DesignText, after: DesignText, { anchor, focus }: StorySelection): StorySelection {
  const [old, words] = [wordsOf(before), wordsOf(after)]
  const shorter = Math.min(old.length, words.length)
  let from = 0
  while (from < shorter && old[from] === words[from]) from++
  const follow = (place: StoryPosition) => {
    const at = letterAt(before, place)
    return placeOfLetter(after, at <= from ? at : Math.max(from, at + words.length - old.length))
  }
  return { anchor: follow(anchor), focus: follow(focus) }
}
