import { expect, test } from 'vitest'
import { type StrayPress, StrayPresses } from './strayPresses.ts'

test('a press is whole, whichever part of it went astray', () => {
  const down: StrayPress = {
    type: 'mousedown',
    x: 10,
    y: 20,
    button: 0,
    buttons: 1,
    clickCount: 1,
    keys: { alt: false, ctrl: true, meta: false, shift: false },
    at: 5000,
  }
  const up: StrayPress = { ...down, type: 'mouseup', buttons: 0, at: 5080 }
  const cases: [string, (presses: StrayPresses) => void, string[]][] = [
    ['all', (presses) => [down, up].forEach((part) => void presses.handOn(part)), ['mousePressed', 'mouseReleased']],
    ['the end', (presses) => presses.handOn(up), ['mouseReleased']],
    ['the beginning', (presses) => [presses.handOn(down), presses.letGo(5080)], ['mousePressed', 'mouseReleased']],
    ['the beginning, heard late', (presses) => [presses.letGo(5080), presses.handOn(down)], ['mousePressed', 'mouseReleased']],
    ['the beginning, after a drag that ended there', (presses) => [presses.letGo(4700), presses.handOn(down)], ['mousePressed']],
  ]
  for (const [what, act, expected] of cases) {
    const sent: { type: string; modifiers: number }[] = []
    act(new StrayPresses({ send: async (_method: string, event: never) => void sent.push(event) } as never))
    expect([what, ...sent.map(({ type }) => type)]).toEqual([what, ...expected])
    expect(sent.every(({ modifiers }) => modifiers === 2)).toBe(true)
  }
})
