import { expect, test } from 'vitest'
import { migrateSlidesBody } from '../../../../shared/slides/deck.ts'
import { fillToCss } from '../../../../shared/slides/paint.ts'
import { withPlainText } from '../../../../shared/slides/text.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { SlidesSession } from '../editor/session.ts'
import { applyGenerated, createSlideIdeas, linesOfHtml, slideText } from './slideIdeas.ts'

const deckOf = (theme: string, ...slides: object[]) => migrateSlidesBody({ slides, theme })

test.each([
  ['<h2>Open  day</h2><ul><li>Tea<br>Cake</li><li><p>Clay</p></li></ul>', 'Open day\nTea\nCake\nClay'],
  ['No <b>blocks</b> at all', 'No blocks at all'],
  ['<style>p{}</style><p> </p><p>1 &lt; 2</p>', '1 < 2'],
])('markup becomes lines: %s', (html, lines) => {
  expect(linesOfHtml(html)).toBe(lines)
})

test('made slides join the deck in its theme, a redesigned one stays the same slide, and a new deck brings its own', () => {
  const made = deckOf('midnight', { id: 'new', title: 'New', notes: 'Theirs' })
  const open = () => {
    const session = new SlidesSession(deckOf('editorial', { id: 'a', title: 'A', notes: 'Mine' }, { id: 'b', title: 'B' }), {
      readOnly: false,
      onChange() {},
    })
    return session
  }
  const after = (mode: Parameters<typeof applyGenerated>[1]) => {
    const session = open()
    applyGenerated(session, mode, made)
    const { deck } = session.state
    const words = JSON.stringify(session.slide?.elements).includes('New')
    return [deck.theme, deck.slides.map(({ id }) => id).join(), session.slide?.notes, fillToCss(session.slide?.background), words]
  }
  expect(after('append')).toEqual(['editorial', 'a,new,b', 'Theirs', '#fdfaf3', true])
  expect(after('redesign')).toEqual(['editorial', 'a,b', 'Mine', '#fdfaf3', true])
  expect(after('deck').slice(0, 3)).toEqual(['midnight', 'new', 'Theirs'])
})

test('a rewrite goes to the slide it was asked for, whatever is open by then', async () => {
  answerCalls({ ai: { rewriteSelection: () => ({ ok: true, html: '<p>Shorter</p>' }) } } as object)
  const deck = deckOf('editorial', { id: 'a', title: 'Long words' }, { id: 'b', title: 'Mine' })
  const session = new SlidesSession(deck, { readOnly: false, onChange() {} })
  const ideas = createSlideIdeas(session)
  await ideas.transform('Shorten', 'Shorten text')
  session.goTo(1)
  ideas.apply()
  expect(session.state.deck.slides.map(slideText)).toEqual(['Shorter', 'Mine'])
})

test('a rewrite and notes leave alone what was written since they were asked for, and can still be copied', async () => {
  answerCalls({
    ai: { rewriteSelection: () => ({ ok: true, html: '<p>Shorter</p>' }), suggestDocContent: () => ({ ok: true, html: '<p>Hello</p>' }) },
  } as object)
  const session = new SlidesSession(deckOf('editorial', { id: 'a', title: 'Long words', notes: 'Mine' }), {
    readOnly: false,
    onChange() {},
  })
  const ideas = createSlideIdeas(session)
  await ideas.transform('Shorten', 'Shorten text')
  const [title] = session.slide?.elements ?? []
  session.changeElement(title?.id ?? '', (element) => (element.type === 'text' ? withPlainText(element, 'Long words, and more') : element))
  ideas.apply()
  expect([slideText(session.slide), ideas.store.getState().result]).toEqual(['Long words, and more', 'Shorter'])
  await ideas.draftNotes()
  session.changeSlide((slide) => ({ ...slide, notes: 'Mine, and more' }))
  ideas.apply()
  expect([session.slide?.notes, ideas.store.getState().result]).toEqual(['Mine, and more', 'Hello'])
  await ideas.draftNotes()
  ideas.apply()
  expect([session.slide?.notes, ideas.store.getState().result]).toEqual(['Hello', null])
})
