import { expect, test } from 'vitest'
import { CARD_PRIORITY, layOut } from './floatingCards.ts'

const card = (priority: keyof typeof CARD_PRIORITY, width: number, height: number) => ({ priority: CARD_PRIORITY[priority], width, height })

test('cards never lie on each other: messages stand on the last line, cards above it, and the rest goes on at the left', () => {
  const cards = new Map([
    ['tour', card('featureSpotlight', 320, 130)],
    ['notice', card('toast', 480, 44)],
    ['call', card('call', 340, 300)],
  ])
  const room = { width: 1100, height: 680, line: { right: 78, bottom: 76 }, cards: { right: 16, bottom: 142 } }
  expect(Object.fromEntries(layOut(cards, room))).toEqual({
    notice: { right: 78, bottom: 76, visible: true },
    call: { right: 16, bottom: 142, visible: true },
    tour: { right: 16, bottom: 454, visible: true },
  })
  expect(layOut(cards, { ...room, height: 500 }).get('tour')).toEqual({ right: 368, bottom: 142, visible: true })
  // A second message lifts the cards, and a card that is alone always shows, however small the window.
  cards.set('undone', card('toast', 300, 44))
  expect(layOut(cards, { ...room, height: 300 }).get('call')).toEqual({ right: 16, bottom: 188, visible: true })
})
