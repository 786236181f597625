import { expect, test } from 'vitest'
import {
  blendSemantic,
  chunkPassageText,
  cosineSim,
  coverageNeeded,
  gateSemantic,
  interleaveByAffinity,
  matcherFor,
  queryTerms,
  type RetrievalSource,
  rankSources,
  relevanceGate,
  scoreHay,
  selectPassages,
  snippetFor,
  termVariants,
} from './index.ts'

const source = (docId: string, text: string, score = 1): RetrievalSource => ({
  docId,
  title: docId,
  docType: 'doc',
  snippet: '',
  text,
  score,
})

test.each([
  ['How do I list the parties?', ['parties']],
  ['Was ist mit Müller & हिन्दी?', ['ist', 'mit', 'müller', 'हिन्दी']],
  ['show me all', []],
])('"%s" asks for %j', (query, terms) => expect(queryTerms(query)).toEqual(terms))

test.each([
  ['parties', ['parties', 'party', 'partie']],
  ['glazing', ['glazing', 'glaz', 'glaze']],
  ['glass', ['glass']],
  ['kiln', ['kiln']],
])('%s has the forms %j', (term, forms) => expect(termVariants(term)).toEqual(forms))

test.each([
  ['party', 'Two parties met', true],
  ['party', 'a counterparty', false],
  ['glaze', 'Glazing day', true],
  ['ärzte', 'Die Ärzte.', true],
  ['ärzte', 'Zahnärzte', false],
  ['cancel', 'Free cancellation', true],
  ['kiln', 'kilnwash', false],
])('whole words only: %s in "%s" is %s', (term, text, found) => expect(matcherFor(term).test(text)).toBe(found))

test('texts are cut at lines, and the passages that speak of the question are picked', () => {
  const text = `${'Intro line. '.repeat(60)}\n${'Kiln kiln. '.repeat(30)}\n${'Other things. '.repeat(50)}\nOne kiln`
  expect(chunkPassageText(text).map(({ length }) => length)).toEqual([719, 329, 709])
  expect(scoreHay('kiln '.repeat(10), ['kiln'])).toBe(6)
  expect(selectPassages('kilns', text)).toMatch(/^Kiln kiln.+\n…\nOther things.+One kiln$/s)
  expect(snippetFor(`${'a '.repeat(100)}kiln`, 'the kilns')).toMatch(/^… a a .* kiln$/)
})

test('sources are ranked by title and best passages, and a question without terms finds nothing', () => {
  const records = [
    { docId: 'a', title: 'Clay', docType: 'doc', text: 'A kiln.' },
    { docId: 'b', title: 'Kiln', docType: 'doc', text: 'Hot.' },
    { docId: 'c', title: 'Other', docType: 'doc', text: 'Nothing' },
  ]
  expect(rankSources('kilns and clay', records).map(({ docId, score }) => [docId, score])).toEqual([['a', 5]])
  expect(rankSources('what is the', records)).toEqual([])
})

test('off the desk a source must have several words of the question, on it one', () => {
  const sources = [
    source('both', 'clay kiln shelf'),
    source('one', 'clay'),
    source('weak', 'clay kiln', 0.2),
    source('desk', 'shelf', 0.05),
  ]
  const keep = (query: string, onDesk?: Set<string>) => relevanceGate(query, sources, onDesk).map(({ docId }) => docId)
  expect([keep('clay kiln shelf', new Set(['desk'])), keep('what is the').length]).toEqual([['both', 'desk'], 4])
  expect([1, 2, 4, 5, 7, 20].map(coverageNeeded)).toEqual([1, 2, 2, 3, 4, 4])
})

test('a word that no source has speaks against none of them', () => {
  const sources = [source('price', 'The florist takes 450 euros'), source('other', 'A seat for the driver')]
  const keep = (query: string) => relevanceGate(query, sources).map(({ docId }) => docId)
  expect([keep('What does the florist charge?'), keep('Where is a seat for the florist?')]).toEqual([['price'], ['price', 'other']])
})

test('pools take turns, what stands elsewhere comes last, and nothing comes twice', () => {
  const far = { ...source('far', ''), inScope: false }
  const order = interleaveByAffinity(
    [
      [source('a', ''), far, source('b', '')],
      [source('a', ''), source('c', '')],
    ],
    9,
  )
  expect(order.map(({ docId }) => docId)).toEqual(['a', 'b', 'c', 'far'])
})

test('meaning counts where shared words vouch for it, or where it stands out by itself', () => {
  const item = (name: string, keyword: number, semantic: number | null) => ({ item: name, keyword, semantic })
  const near = [item('a', 0, 0.9), item('b', 0, 0.88)]
  expect(blendSemantic(gateSemantic(near))).toEqual([])
  expect(blendSemantic(gateSemantic([...near, item('c', 2, 0.87), item('d', 1, null)]))).toEqual(['c', 'a', 'b', 'd'])
  const unrelated = [item('x', 0, 0.71), item('y', 0, 0.7), item('z', 0, 0.72)]
  expect(blendSemantic(gateSemantic([item('same', 0, 0.86), ...unrelated]))).toEqual(['same'])
  const many = [
    ...Array.from({ length: 10 }, (_, at) => item(`s${at}`, 1, 0.9)),
    ...Array.from({ length: 5 }, (_, at) => item(`w${at}`, 1, null)),
  ]
  expect(blendSemantic(many, { limit: 10, coverage: 0.4 }).filter((name) => name.startsWith('w'))).toHaveLength(3)
  expect([cosineSim([1, 0], [0, 0]), cosineSim([1, 2, 3], [1, 2, 3, 4]), cosineSim([2, 0], [5, 0])]).toEqual([0, 0, 1])
})
