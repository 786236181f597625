/*
 * Checks the text made from three pages: tabs between cells of one line, empty lines between cells
 * that hold blocks, and '...' where the nesting goes past the depth limit.
 */
import { expect, test } from 'vitest'
import { plainText } from './plainText.ts'

test('the figures of a table stay apart, and a page laid out with tables reads as text', () => {
  const cases = [
    [
      '<p>Windows:</p><table><tr><td>W1</td><td>1,20 m</td></tr><tr><td>W2</td> <td><b>0,90</b> m</td></tr></table>',
      'Windows:\n\nW1\t1,20 m\nW2\t0,90 m',
    ],
    [
      '<table><tr><td>&nbsp;</td><td><table><tr><td><p>Sale</p>Hats</td></tr></table></td><td><p>Now</p></td></tr></table>',
      'Sale\n\nHats\n\nNow',
    ],
    [`<table><tr><td>a</td><td>${'<i>'.repeat(9000)}`, 'a...'],
  ]
  for (const [html, text] of cases) expect(plainText(html as string)).toBe(text)
})
