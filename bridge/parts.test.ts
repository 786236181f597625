import { expect, test } from 'vitest'
import { cutTexts, inParts, makeJoiner } from './parts.ts'
import { keptSteady, packPieces, SteadyPieces, unpack } from './wire.ts'

const utf8 = new TextEncoder()
/** As a socket brings them: half a sign would come out as something else. */
const arrive = (parts: readonly (string | Uint8Array)[]) => {
  const join = makeJoiner()
  return parts.map((part) => join(new TextDecoder().decode(typeof part === 'string' ? utf8.encode(part) : part)))
}

test.each([0, 1, 2, 3])('a long text arrives whole wherever it is cut (%i)', (shift) => {
  const text = ' '.repeat(shift) + '漢🙂'.repeat(70_000)
  const sent = [...inParts(text), ...inParts('[1]'), ...cutTexts(['[', utf8.encode(text), ']'])]
  expect(arrive(sent).filter((message) => message !== null)).toEqual([text, '[1]', `[${text}]`])
  expect(Math.max(...sent.map((part) => part.length))).toBeLessThan(70_000)
})

test('long bytes arrive whole, between other messages', () => {
  const bytes = Uint8Array.from({ length: 200_001 }, (_, at) => at % 251)
  const join = makeJoiner()
  const sent = [...inParts('[1]'), ...inParts(bytes), ...inParts(bytes.subarray(0, 9)), ...inParts('[2]')]
  expect(sent.map(join).filter((message) => message !== null)).toEqual(['[1]', bytes, bytes.subarray(0, 9), '[2]'])
  expect(Math.max(...sent.map((part) => part.length))).toBeLessThan(70_000)
})

test('bytes that are kept steady go out as they lie, all others as they were when they were sent', () => {
  const long = () => Uint8Array.from({ length: 200_001 }, (_, at) => at % 251)
  const [own, steady] = [long(), keptSteady(long())]
  const pieces = new SteadyPieces([steady.subarray(0, 9), new Uint8Array(0), steady.subarray(9)])
  const sent = inParts(packPieces(['call', 1, own, pieces, new Uint8Array([7])]))
  expect(sent.filter((part) => typeof part !== 'string' && part.buffer === steady.buffer)).toHaveLength(5)
  own.fill(0)
  const [message] = sent.map(makeJoiner()).filter((part) => part !== null)
  expect(unpack(message as Uint8Array)).toEqual(['call', 1, long(), long(), new Uint8Array([7])])
})
