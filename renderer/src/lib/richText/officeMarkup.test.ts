import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { writeOfficeMarkup } from './copiedMarkup.ts'
import { buildDocEditorExtensions } from './extensions.ts'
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
  // A title in a list of contents and its chapter lead to each other, too.
  ...[
    '<ul><li><a name="t" href="#c">1 Oven</a></li></ul><div><h2><a name="c" href="#t">1 Oven</a></h2><p>All about it.</p></div>',
    '<p><a name="t" href="#c">1.</a> Oven</p><div><h2><a name="c" href="#t">1.</a> Oven</h2><p>All about it.</p></div>',
  ].map((html) => [html, html]),
  [
    '<p>a <span style="background:yellow;mso-highlight:yellow">b</span><span style="background:white">c</span></p>',
    '<p>a <span style="background:yellow;mso-highlight:yellow"><mark style="background-color: yellow;">b</mark></span><span style="background:white">c</span></p>',
  ],
  ['<p><span style="background: #eee">of a page</span></p>', '<p><span style="background: #eee">of a page</span></p>'],
])('%s', (html, read) => expect(readOfficeMarkup(html)).toBe(read))

test('copied footnotes keep their words in other programs, and are footnotes again here', () => {
  const html = '<p>Said<sup data-footnote="By the baker"></sup>, twice<sup data-footnote="So &amp; so"></sup></p>'
  const { content } = Object.assign(document.createElement('template'), { innerHTML: html })
  writeOfficeMarkup(content)
  const holder = document.createElement('div')
  holder.append(content)
  expect(holder.textContent).toBe('Said[1], twice[2][1] By the baker[2] So & so')
  expect(readOfficeMarkup(holder.innerHTML)).toBe(html)
  expect(readOfficeMarkup(holder.innerHTML.replaceAll('href="', 'href="about:blank'))).toBe(html)
})

test.each([
  '<a name="sdfootnote1anc" href="#sdfootnote1sym"><sup>[1]</sup></a> so</p><div><p><a name="sdfootnote1sym" href="#sdfootnote1anc">[1]</a> By the baker</p></div>',
  '<a name="_ftnref1" href="#_ftn1">[1]</a> so</p><div><p><a name="_ftn1" href="#_ftnref1">[1]</a> By the baker</p></div>',
])('footnotes that went through a text without any are footnotes again: %s', (copied) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions({}) })
  // Twice the same part.
  for (const words of ['Said', 'Heard'])
    editor.commands.insertContentAt(editor.state.doc.content.size, readOfficeMarkup(`<p>${words}${copied}`, false))
  const holder = document.createElement('div')
  holder.innerHTML = readOfficeMarkup(editor.getHTML())
  const notes = [...holder.querySelectorAll('sup')].map(({ dataset, parentElement }) => [parentElement?.textContent, dataset.footnote])
  expect([notes, holder.querySelector('a')]).toEqual([
    [
      ['Said so', 'By the baker'],
      ['Heard so', 'By the baker'],
    ],
    null,
  ])
  editor.destroy()
})

test('rows of a table take their footnotes along, and give them back', () => {
  const rows = '<tr><td><p>Roof</p></td><td><p>9,324.00<sup data-footnote="Without scaffold"></sup></p></td></tr>'
  const { content } = Object.assign(document.createElement('template'), { innerHTML: rows })
  writeOfficeMarkup(content)
  const holder = document.createElement('tbody')
  holder.append(content)
  const table = (inner: string) => `<table><tbody>${inner}</tbody></table>`
  expect(readOfficeMarkup(table(holder.innerHTML))).toBe(table(rows))
})

test('copied tasks say in other programs what is done, and are tasks again here', () => {
  const task = (isDone: boolean, text: string, inner = '') =>
    `<li data-type="taskItem" data-checked="${isDone}"><label><input type="checkbox"></label><div><p>${text}</p>${inner}</div></li>`
  const list = (...tasks: string[]) => `<ul data-type="taskList">${tasks.join('')}</ul>`
  const html = list(task(true, 'a', list(task(false, 'b'))), task(false, ''))
  const { content } = Object.assign(document.createElement('template'), { innerHTML: html })
  writeOfficeMarkup(content)
  const holder = document.createElement('div')
  holder.append(content)
  expect(holder.textContent).toBe('☑ a☐ b☐ ')
  expect(readOfficeMarkup(holder.innerHTML)).toBe(html.replaceAll('<label><input type="checkbox"></label>', ''))
})

test('items that are written as paragraphs with a sign become lists, each at its depth', () => {
  const item = (list: string, sign: string, text: string) =>
    `<p style="mso-list:${list} lfo1"><![if !supportLists]><span style="mso-list:Ignore">${sign}<span>&nbsp; </span></span><![endif]>${text}</p>\n`
  const bullets = item('l0 level1', '·', 'Beans') + item('l0 level2', 'o', 'white') + item('l0 level1', '·', 'Leek')
  const numbers = item('l1 level1', '3.', 'Dry') + item('l1 level2', 'a)', 'in the sun')
  const holder = document.createElement('div')
  holder.innerHTML = readOfficeMarkup(`${bullets}${numbers}<p>Then</p>${item('l1 level1', '4.', 'Label')}`)
  for (const element of holder.querySelectorAll('p')) element.removeAttribute('style')
  expect(holder.innerHTML.replace(/<!--.*?-->|\s*\n\s*/g, '')).toBe(
    '<ul><li><p>Beans</p><ul><li><p>white</p></li></ul></li><li><p>Leek</p></li></ul>' +
      '<ol start="3"><li><p>Dry</p><ol><li><p>in the sun</p></li></ol></li></ol><p>Then</p><ol start="4"><li><p>Label</p></li></ol>',
  )
})
