import { expect, test } from 'vitest'
import { fontFaces, svgWithFonts } from './fonts.ts'

const facesIn = (text: string) =>
  [...text.matchAll(/@font-face\s*{[^}]*font-family:\s*'?([\w ]+?)'?;[^}]*font-style:\s*(\w+)[^}]*font-weight:\s*(\d+)/g)].map(
    ([, ...face]) => face.join(' '),
  )

test('each weight that the words ask for comes along', async () => {
  const faces = new Set(
    facesIn(await fontFaces('<text font-family="Inter" font-weight="300">Thin</text><b style="font-weight: 800">Inter</b>')),
  )
  expect([...faces].sort()).toEqual(
    ['300', '400', '700', '800'].flatMap((weight) => [`Inter italic ${weight}`, `Inter normal ${weight}`]).sort(),
  )
})

test('a picture has the fonts of its words in itself, and no more than they need', async () => {
  const plain = '<svg xmlns="http://www.w3.org/2000/svg"><path d="M0 0"/></svg>'
  expect(await svgWithFonts(plain)).toBe(plain)
  const written = await svgWithFonts(
    '<svg xmlns="http://www.w3.org/2000/svg"><text font-family="Lexend" font-weight="600">Fern</text></svg>',
  )
  expect(facesIn(written)).toEqual(['Lexend normal 400', 'Lexend normal 600'])
  expect(written).toMatch(/^<svg[^>]*><style>@font-face/)
})
