// A rule such as `* + *` anywhere in the window makes the browser work out the style of the whole desk again whenever a widget
// is mounted: ten milliseconds instead of a tenth. `.list > :not(:first-child)` says the same and costs nothing.
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** Before + or ~ stands neither a class, an attribute nor an element. */
const universal = /(?:\*|(?:^|[\s,>+~(]):(?!is\(|where\()[\w-]+(?:\([^)]*\))?)\s*[+~]\s/
const guilty = (css: string) => css.split('\n').filter((line) => /[{,]\s*$/.test(line) && universal.test(line))

test('no stylesheet ties elements to just any sibling', () => {
  expect([guilty('.text > * + * {'), guilty('.tab + .tab {')].map((lines) => lines.length)).toEqual([1, 0])
  const folder = 'renderer/src'
  const sheets = readdirSync(folder, { recursive: true }).filter((name) => String(name).endsWith('.css'))
  const found = sheets.flatMap((name) => guilty(readFileSync(`${folder}/${name}`, 'utf8')).map((line) => `${name}: ${line}`))
  expect(found).toEqual([])
})
