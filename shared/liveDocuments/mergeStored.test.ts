import { expect, test } from 'vitest'
import { seededRandom } from '../draw/seededRandom.ts'
import { mergeStep, mergeStored } from './mergeStored.ts'

const bodyOf = (lines: readonly string[]) => ({
  type: 'doc',
  content: lines.map((text) => ({ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) })),
})
const wordsOf = ({ content }: ReturnType<typeof bodyOf>) =>
  content.flatMap((line) => ('content' in line && line.content ? line.content.flatMap(({ text }) => text.split(' ')) : []))

test('what one writes in a text without a line and others write in it meanwhile stands there once: 2000 texts', () => {
  const faults: string[] = []
  for (let run = 1; run <= 2000; run++) {
    const random = seededRandom(run)
    const pick = (count: number) => Math.floor(random() * count)
    const added: string[] = []
    const write = (lines: readonly string[], who: string) => {
      const next = [...lines]
      for (let step = 0; step <= pick(3); step++) {
        const at = pick(next.length)
        const word = `${who}${added.length}`
        added.push(word)
        if (random() < 0.3) next.splice(at + 1, 0, word)
        else {
          const words = next[at]?.split(' ') ?? []
          next[at] = words
            .toSpliced(pick(words.length + 1), 0, word)
            .join(' ')
            .trim()
        }
      }
      return next
    }
    const before = [['Soup of the day'], ['Soup of the day', 'Bread and butter for all'], ['']][pick(3)] ?? []
    const [others, own] = [write(before, 'others'), write(before, 'own')]
    const merged = mergeStored(bodyOf(before), bodyOf(others), bodyOf(own))
    const words = wordsOf(merged)
    if (added.some((word) => words.filter((one) => one === word).length !== 1)) faults.push(`${run}: ${[others, own, words].join(' | ')}`)
  }
  expect(faults).toEqual([])
})

test('so do the words on a shape and the notes of a slide', () => {
  const bodyOf = (label: string, notes: string) => ({ nodes: [{ id: 'n', label }], slides: [{ id: 's', notes }] })
  const merged = mergeStored(
    bodyOf('Fair', 'Say hello'),
    bodyOf('Fair with roses', 'Say hello to Ida'),
    bodyOf('Fair in May', 'Say hello, then start'),
  )
  expect(merged).toEqual(bodyOf('Fair in May with roses', 'Say hello, then start to Ida'))
})

test('a word that one has deleted stays away where the other has written around it', () => {
  const [old, deleted, written] = ['We do not meet on Friday', 'We do meet on Friday', 'Ida: We do not meet on Friday at nine']
  const merge = (shared: string, stored: string) => mergeStored(bodyOf([old]), bodyOf([shared]), bodyOf([stored]))
  expect([merge(written, deleted), merge(deleted, written)]).toEqual(Array(2).fill(bodyOf(['Ida: We do meet on Friday at nine'])))
})

test('a slide that one has added stays after Undo where others have put a picture on it; one that others deleted stays away', () => {
  const slide = (id: string, ...elements: string[]) => ({ id, elements: elements.map((one) => ({ id: one })) })
  const deckOf = (...slides: object[]) => ({ slides })
  const [before, added] = [deckOf(slide('a')), deckOf(slide('a'), slide('b', 'title'))]
  const withPicture = deckOf(slide('a'), slide('b', 'title', 'picture'))
  expect(mergeStep(added, before, withPicture)).toEqual(withPicture)
  const moved = deckOf(slide('a'), { ...slide('b', 'title'), hidden: true })
  expect(mergeStep(added, before, moved)).toEqual(before)
  // One had taken the picture away, and the others the whole slide.
  expect(mergeStep(added, withPicture, before)).toEqual(before)
})
