// Some rules make the browser work out the style of the whole desk again, ten milliseconds instead of a tenth. `* + *` does so whenever
// a widget is mounted, and so does `p + *`; `.card:hover > :last-child` does so at every step of the pointer, also far from any card.
// Give what is styled a class of its own, or write `.list > :not(:first-child)`.
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** At commas, or at blanks and combinators, that stand in no brackets. */
function split(text: string, at: RegExp): string[] {
  const parts = ['']
  let depth = 0
  for (const [piece] of text.matchAll(/\s*[>+~]\s*|\s+|[\s\S]/g)) {
    if (/[([]/.test(piece)) depth++
    if (/[)\]]/.test(piece)) depth--
    if (depth === 0 && at.test(piece)) parts.push(piece.trim(), '')
    else parts[parts.length - 1] += piece
  }
  return parts
}
const selectorsOf = (list: string) => split(list, /^,$/).filter((_, index) => index % 2 === 0)
const compoundsOf = (selector: string) => split(selector.trim(), /^(?:\s*[>+~]\s*|\s+)$/)

/** What the browser can look elements up by. `:not(.card)` names none; `:is()` does when all that it lists do. */
function names(compound: string, sign: RegExp): boolean {
  const lists = [...compound.matchAll(/:(?:is|where)(\((?:[^()]|\([^()]*\))*\))/g)].map(([, list = '']) => list.slice(1, -1))
  const plain = compound.replace(/:[\w-]+\((?:[^()]|\([^()]*\))*\)/g, '').replace(/::?[\w-]+/g, '')
  return sign.test(plain) || lists.some((list) => selectorsOf(list).every((one) => names(compoundsOf(one).at(-1) ?? '', sign)))
}
const ANY_NAME = /[.#[&\w]/
const NO_TAG = /[.#[&]/

function isCostly(selector: string): boolean {
  const parts = compoundsOf(selector)
  const isFound = names(parts.at(-1) ?? '', ANY_NAME)
  return parts.slice(0, -1).some((part, index) => {
    if (index % 2) return false
    const isBesides = /[+~]/.test(parts[index + 1] ?? '')
    if (isBesides && !(names(part, ANY_NAME) && (isFound || names(part, NO_TAG)))) return true
    return !isFound && part.includes(':hover')
  })
}

const guilty = (css: string): string[] =>
  [
    ...css
      .replace(/\/\*[\s\S]*?\*\//g, '')
      .replace(/:global\(([^()]*)\)/g, '$1')
      .matchAll(/([^{};]+)\{/g),
  ]
    .flatMap(([, head = '']) => (head.trim().startsWith('@') ? [] : selectorsOf(head)))
    .map((selector) => selector.trim())
    .filter(isCostly)

test('no rule makes the browser style the whole desk again', () => {
  const costly = ['.a > * + *', ':is(p, li) + *', '.a:hover > :last-child', '.a:hover ::-webkit-scrollbar-thumb', ':hover > :not(.b)']
  const cheap = ['.a + .b', '.a + *', 'p + p', '.a:hover > :is(.b, .c:first-child)', '.a:hover button', '.a > :hover', '.a:hover::after']
  expect(guilty([...costly, ...cheap].map((one) => `${one} { top: 0 }`).join('\n'))).toEqual(costly)
  const folder = 'renderer/src'
  const sheets = readdirSync(folder, { recursive: true }).filter((name) => String(name).endsWith('.css'))
  expect(sheets.flatMap((name) => guilty(readFileSync(`${folder}/${name}`, 'utf8')).map((one) => `${name}: ${one}`))).toEqual([])
})
