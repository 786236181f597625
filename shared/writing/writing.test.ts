import { expect, test } from 'vitest'
import { findTextMatches, isValidSearchPattern, type SearchOptions } from '../findText.ts'
import { checkDocAccessibility } from './accessibility.ts'
import { headingsOfContents } from './contents.ts'
import { headingStylesCss, normalizeHeadingStyles } from './headingStyles.ts'
import { defaultPageSetup, normalizePageSetup, pageGeometry } from './pageSetup.ts'

test('page setups keep what is sound', () => {
  expect(
    normalizePageSetup({ size: 'A4', margin: { left: -1, right: 9, top: '2' }, header: '  ', footer: { showPageNumber: true } }),
  ).toEqual({
    size: 'letter',
    orientation: 'portrait',
    margin: { top: 1, right: 4, bottom: 1, left: 0 },
    footer: { showPageNumber: true },
  })
  const wide = { ...defaultPageSetup(), size: 'a4', orientation: 'landscape' } as const
  expect(pageGeometry(wide, { top: 9, right: 1, bottom: 9, left: 1 })).toMatchObject({ width: 1123, height: 794, textHeight: 1 })
})

test('heading styles cannot carry anything else into the style sheet', () => {
  const styles = normalizeHeadingStyles({ 1: { bold: false, color: 'red;} body{display:none' }, 2: { color: 'url(x)' }, 7: { bold: true } })
  expect(headingStylesCss('own', styles)).toBe('.own h1,.own h1 *{font-weight:400 !important}')
})

test.each<[string, string, SearchOptions, string[]]>([
  ['aaaa', 'aa', {}, ['0-2', '2-4']],
  ['category cat', 'cat', { wholeWord: true }, ['9-12']],
  ['hello_ hello1 Hello-', 'hello', { wholeWord: true }, ['14-19']],
  ['baa', 'a*', { regex: true }, ['1-3']],
  ['(((', '(', { regex: true }, []],
  ['İ and Cat', 'cat', {}, ['6-9']],
  ['Cat', 'cat', { caseSensitive: true }, []],
  ['Cat CAT', 'c[at]+', { regex: true }, ['0-3', '4-7']],
])('in "%s" looking for "%s" with %o finds %o', (text, query, options, found) => {
  expect(findTextMatches(text, query, options).map(({ start, end }) => `${start}-${end}`)).toEqual(found)
})

test('a pattern that does not compile, or could search forever, is known as such', () => {
  expect(['(', '', 'a+', '(a*)*\\1b'].map((pattern) => isValidSearchPattern(pattern))).toEqual([false, false, true, false])
})

test('the accessibility check names pictures, headings and links in that order', () => {
  const heading = (level: number) => ({ type: 'heading', attrs: { level } })
  const link = { type: 'text', text: 'https://a.b', marks: [{ type: 'link', attrs: { href: 'https://a.b/' } }] }
  const found = checkDocAccessibility({
    type: 'doc',
    content: [link, heading(2), heading(4), heading(1), { type: 'image', attrs: { alt: ' ' } }],
  })
  expect(found.map(({ severity, text: words }) => `${severity}: ${words.slice(0, 28)}`)).toEqual([
    'error: 1 image missing alt text — a',
    'warning: The first heading is H2; a d',
    'warning: Heading level skips from H2 ',
    'warning: 1 link use a bare URL as the',
  ])
})

test.each([
  ['the same names', 'Day Day Night', 'Day Day Night', [0, 1, 2]],
  ['some are called otherwise', 'Day Money Night', 'Morning Accounts Night', [0, 1, 2]],
  ['one is gone', 'Day Money Night', 'Day Night', [0, -1, 1]],
  ['one is new', 'Day Night', 'Day Noon Night', [0, 2]],
])('contents find their headings: %s', (_, made, now, places) => {
  const listed = (names: string) => names.split(' ').map((text) => ({ level: 1, text }))
  const headings = listed(now)
  expect(headingsOfContents(listed(made), headings).map((heading) => (heading ? headings.indexOf(heading) : -1))).toEqual(places)
})
