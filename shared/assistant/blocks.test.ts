import { expect, test } from 'vitest'
import { clampBlockText, validateChatUiBlocks } from './blocks.ts'
import { validateChatQuestion } from './questions.ts'

test.each([
  [
    { prompt: ' Where? ', options: ['A', ' A ', 'B'], allowFreeText: 'false' },
    { prompt: 'Where?', options: ['A', 'B'], allowFreeText: true },
  ],
  [{ prompt: 'Where?', options: ['A', 'A'] }, null],
  [
    { prompt: 'Where?', options: [...'abcdefg'] },
    { prompt: 'Where?', options: [...'abcde'], allowFreeText: true },
  ],
])('checks the question %j', (raw, expected) => expect(validateChatQuestion(raw)).toEqual(expected))

const scale = (min: number, max: number) => validateChatUiBlocks([{ type: 'scale', label: 'How much?', min, max }]).length
test('keeps what can be drawn and numbers it', () => {
  expect([scale(0, 101), scale(0.4, 100.4), scale(5, 5), scale(4.6, 5.4)]).toEqual([0, 1, 0, 0])
  const choices = { type: 'choices', options: [{ label: 'A' }, {}, { label: 'B', icon: 'edit' }] }
  const blocks = validateChatUiBlocks([{ type: 'video' }, { type: 'icon-row', items: [{ label: 'No icon' }] }, ...Array(8).fill(choices)])
  expect(blocks).toHaveLength(6)
  expect(blocks[1]).toEqual({
    type: 'choices',
    id: 'b2',
    options: [
      { id: 'o1', label: 'A' },
      { id: 'o2', label: 'B', icon: 'edit' },
    ],
  })
  expect(validateChatUiBlocks([{ type: 'choices', options: [...Array(7).fill({}), { label: 'A' }, { label: 'B' }] }])).toEqual([])
})

test('cuts at a space when one is near, never inside an emoji', () => {
  expect(clampBlockText(`${'word '.repeat(30)}`, 80)).toMatch(/^(word ){14}word…$/)
  expect(clampBlockText('\u{1f600}'.repeat(60), 80)).toMatch(/^[\u{1f600}]+…$/u)
})
