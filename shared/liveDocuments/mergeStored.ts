// What the stored body of a shared document gained, on a desk or without a connection, goes into the shared one: the words of both stay.
import { joinByWord } from '../carryOver.ts'
import { joinAdded } from '../mergeTexts.ts'
import { keepSame } from './keepSame.ts'
import { mergeJoining } from './mergeBodies.ts'

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean)
/** All words of the part stand in the whole, in their order. */
function holds(whole: string, part: string): boolean {
  const words = wordsOf(whole)
  let from = 0
  return wordsOf(part).every((word) => {
    from = words.indexOf(word, from) + 1
    return from > 0
  })
}

/** More than the old words that are left: whoever has only deleted some has got nothing. */
const hasGot = (whole: string, part: string, old: string) => holds(whole, part) && !holds(old, part)

type Join = (old: string, first: string, second: string) => string | null
/** The stored body may have got some of the others' words by now, and would bring them a second time. */
const unlessHad =
  (join: Join): Join =>
  (old, shared, stored) =>
    hasGot(shared, stored, old) ? shared : hasGot(stored, shared, old) ? stored : join(old, shared, stored)
const JOIN = { added: unlessHad(joinAdded), changed: unlessHad(joinByWord) }

/** `ancestor`: as both were when they were the same. */
export const mergeStored = <Body>(ancestor: Body, shared: Body, stored: Body): Body => mergeJoining(ancestor, shared, stored, JOIN).body

const STEP = {
  added: joinAdded,
  changed: (old: string, next: string, step: string) => joinByWord(old, step, next) ?? next,
  keepsAdded: true,
}
/** A step of Undo once others have written: it takes back only what was done here. Where they changed the same words, theirs stay. */
export const mergeStep = <Body>(shown: Body, step: Body, next: Body): Body => keepSame(next, mergeJoining(shown, next, step, STEP).body)
