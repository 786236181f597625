import { expect, test } from 'vitest'
import { CARD_PRIORITY, layOut } from './floatingCards.ts'

const card = (priority: keyof typeof CARD_PRIORITY, width: number, height: number) => ({ priority: CARD_PRIORITY[priority], width, height })

test('cards never lie on each other: a notice comes on top, and what finds no room above goes on at the left', () => {
  const cards = new Map([
    ['notice', card('toast', 480, 44)],
    ['tour', card('featureSpotlight', 320, 130)],
    ['call', card('call', 340, 300)],
  ])
  const room = { width: 1100, height: 680, right: 78, bottom: 76 }
  expect(Object.fromEntries(layOut(cards, room))).toEqual({
    call: { right: 78, bottom: 76, visible: true },
    tour: { right: 78, bottom: 388, visible: true },
    notice: { right: 78, bottom: 530, visible: true },
  })
  const low = layOut(cards, { ...room, height: 500 })
  expect([low.get('tour'), low.get('notice')]).toEqual([
    { right: 430, bottom: 76, visible: true },
    { right: 430, bottom: 218, visible: true },
  ])
  // A card that is alone always shows, however small the window.
  expect(layOut(new Map([['call', card('call', 340, 900)]]), room).get('call')?.visible).toBe(true)
})
