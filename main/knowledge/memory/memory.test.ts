import { afterEach, beforeEach, expect, test } from 'vitest'
import type { MemoryInput } from '../../../shared/records/memory.ts'
import { setActiveOrgId } from '../../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { addMemories, addMemory, forgetMemory, listMemories, listMemoriesBalanced, parseMemoryResponse } from './index.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())
const texts = () => listMemories().map(({ text }) => text)
const read = { source: 'extracted', confidence: 0.8 } as const

test('the same thing said again is one memory, with the first wording', () => {
  const first = addMemory({ kind: 'preference', text: 'Prefers tea, not coffee.', due: 'soon', ...read })
  expect(addMemory({ kind: 'preference', text: ' prefers TEA not coffee' })).toMatchObject({ id: first?.id, confidence: 1, due: 'soon' })
  expect(addMemory({ kind: 'preference', text: 'prefers tea not coffee', due: '' })).toMatchObject({ due: '' })
  expect(texts()).toEqual(['Prefers tea, not coffee.'])
  expect(addMemory({ kind: 'fact', text: '  ' })).toBeNull()
  setActiveOrgId('elsewhere')
  expect(texts()).toEqual([])
  setActiveOrgId(null)
})

test.each<[string, MemoryInput, MemoryInput, boolean]>([
  ['more words for the same', fact('leads billing migration', 'ops team.'), fact('leads the billing migration project', 'Ops team'), true],
  ['one word in common', fact('likes kilns'), fact('sells kilns'), false],
  ['another subject', fact('leads billing migration', 'Ann'), fact('leads billing migration now', 'Bo'), false],
  ['another promise', promise('Will send the contract to Anna'), promise('Will send the invoice to Anna'), false],
  ['the same promise in more words', promise('Will send the invoice'), promise('Will send the invoice to Anna'), true],
  ['the same of somebody else', fact('Mia is allergic to nuts'), fact('Leo is allergic to nuts'), false],
  ['a newer reading', { ...fact('Mia teaches maths'), ...read }, { ...fact('Mia teaches physics'), ...read }, true],
  ['what the user stated', fact('leads billing migration'), { ...fact('leads billing migration project'), ...read }, false],
])('%s', (_name, prior, next, replaced) => {
  addMemory(prior)
  addMemory(next)
  expect(texts().sort()).toEqual([...(replaced ? [] : [prior.text]), next.text].sort())
})
function fact(text: string, subject = ''): MemoryInput {
  return { kind: 'fact', text, subject }
}
function promise(text: string): MemoryInput {
  return { kind: 'commitment', text }
}

test('what was forgotten comes back only when the user says it again', () => {
  const item = addMemory({ ...fact('works on Tuesdays'), ...read })
  expect([forgetMemory(item?.id ?? ''), forgetMemory('none'), texts()]).toEqual([true, false, []])
  expect(addMemory({ ...fact('works on Tuesdays'), ...read })).toBeNull()
  expect(addMemory(fact('works on Tuesdays'))?.id).toBe(item?.id)
})

test('a prompt gets some of each kind', () => {
  const many = (kind: MemoryInput['kind'], count: number) =>
    Array.from({ length: count }, (_, at): MemoryInput => ({ kind, text: `${kind} ${at}` }))
  addMemories([...many('commitment', 90), ...many('preference', 1), ...many('fact', 20)])
  expect(
    listMemoriesBalanced(12)
      .map(({ kind }) => kind[0])
      .join(''),
  ).toBe('ccccccccpfff')
  expect(
    listMemoriesBalanced(2)
      .map(({ kind }) => kind[0])
      .join(''),
  ).toBe('cp')
})

test('the answer of a model is read as far as it goes', () => {
  const reply = (facts: unknown, rest = {}) => `Here you are:\n\`\`\`json\n${JSON.stringify({ facts, ...rest })}\n\`\`\``
  expect(
    parseMemoryResponse(
      reply([{ text: ' x '.repeat(300), subject: 7 }, { text: '' }, 'no'], { commitments: [{ text: 'pay', due: 'May' }] }),
    ),
  ).toEqual([
    { kind: 'fact', text: expect.stringMatching(/^x.{199}$/), subject: '', due: '' },
    { kind: 'commitment', text: 'pay', subject: '', due: 'May' },
  ])
  const many = Array.from({ length: 25 }, (_, at) => ({ text: `fact ${at}` }))
  expect(parseMemoryResponse(reply(many, { commitments: [{ text: 'pay' }] })).filter(({ kind }) => kind === 'fact')).toHaveLength(20)
  for (const unread of ['', 'nothing', '[1]', 'null']) expect(parseMemoryResponse(unread)).toEqual([])
})
