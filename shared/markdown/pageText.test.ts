import { expect, test } from 'vitest'
import { pageToText, textToPage } from './pageText.ts'

const written = `# Opening
Doors at **eleven**, see [the plan](https://example.org/plan)

- Cups
- Tea *and* bread
1. Light the kiln
- [x] Flyers
- [ ] Chairs
> Keep it small
---
\`\`\`
a - b
\`\`\`
2 * 3 * 4, 5 ** 2 ** 1, ~~ x ~~ and \`x * y\``

test('a page becomes lines that make the same page again', () => {
  const page = textToPage(written)
  expect(pageToText(page)).toBe(written)
  expect(textToPage(pageToText(page))).toEqual(page)
  expect(page.content.map(({ type }) => type)).toEqual([
    'heading',
    'paragraph',
    'paragraph',
    'bulletList',
    'orderedList',
    'taskList',
    'blockquote',
    'horizontalRule',
    'codeBlock',
    'paragraph',
  ])
  expect(textToPage('')).toEqual({ type: 'doc', content: [{ type: 'paragraph' }] })
  expect(textToPage('a\n\nb', { gaps: false }).content).toHaveLength(2)
})
