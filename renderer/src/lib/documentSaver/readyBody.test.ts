import { expect, test } from 'vitest'
import { type ReadyBody, readyBodyOf, readyBodySoon } from './readyBody.ts'

const textOf = ({ bytes }: ReadyBody) => new TextDecoder().decode(bytes)

test('a body written in slices is the same text', async () => {
  const rows = Array.from({ length: 3000 }, (_, r) => Array.from({ length: 12 }, (_, c) => `Zürich "${r}"\n${c} 🌷`))
  const bodies = [
    {
      version: 2,
      sheets: [{ id: 'a', rows, merges: [], formats: {}, gone: undefined, names: { x: [null, undefined, 1.5, true] } }],
      empty: {},
    },
    [],
    {},
    { a: [[], {}, [[[[[1]]]]]] },
    null,
    'text',
  ]
  for (const body of bodies) expect(textOf(await readyBodySoon(body)) === textOf(readyBodyOf(body))).toBe(true)
})
