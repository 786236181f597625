import { expect, test } from 'vitest'
import { writeOfficeMarkup } from './copiedMarkup.ts'
import { readOfficeMarkup } from './officeMarkup.ts'

test.each([
  ['<p align="center" style="line-height: 0.26in">a</p>', '<p align="center" style="text-align: center;">a</p>'],
  ['<p style="line-height: 150%">a</p>', '<p style="line-height: 1.5;">a</p>'],
  [
    '<p><font color="#c00000"><font size="5" style="font-size: 18pt">red</font></font></p>',
    '<p><span style="color: #c00000;"><span style="font-size: 24px;">red</span></span></p>',
  ],
  [
    '<p>Said<a name="n1anc" href="#n1sym"><sup>1</sup></a> and <a href="#x" name="y">x</a></p><div id="n1"><p><a name="n1sym" href="#n1anc">1</a>By\n the baker</p></div>',
    '<p>Said<sup data-footnote="By the baker"></sup> and <a href="#x" name="y">x</a></p>',
  ],
  ['<p>plain</p>', '<p>plain</p>'],
])('%s', (html, read) => expect(readOfficeMarkup(html)).toBe(read))

test('copied footnotes keep their words in other programs, and are footnotes again here', () => {
  const html = '<p>Said<sup data-footnote="By the baker"></sup>, twice<sup data-footnote="So &amp; so"></sup></p>'
  const { content } = Object.assign(document.createElement('template'), { innerHTML: html })
  writeOfficeMarkup(content)
  const holder = document.createElement('div')
  holder.append(content)
  expect(holder.textContent).toBe('Said1, twice21 By the baker2 So & so')
  expect(readOfficeMarkup(holder.innerHTML)).toBe(html)
})
