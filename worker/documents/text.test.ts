import { utils, write } from '@e965/xlsx'
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { officeText } from './text.ts'

const word = (body: string) => zipSync({ 'word/document.xml': strToU8(`<w:document><w:body>${body}</w:body></w:document>`) })

test('a Word document gives its paragraphs without what was deleted under review', () => {
  const file = word(
    `<w:p><w:r><w:t xml:space="preserve">Fire &amp; </w:t><w:t>cl&#228;y</w:t><w:tab/><w:delText>old</w:delText></w:r></w:p>
     <w:p w:rsidR="1"><w:r><w:t>Next</w:t><w:br/><w:t>line</w:t></w:r></w:p>`,
  )
  expect(officeText(file, 'docx')).toBe('Fire & cläy\t\n\nNext\nline')
})

test('a workbook gives the first eight sheets that say something', () => {
  const book = utils.book_new()
  for (let at = 0; at < 10; at++)
    utils.book_append_sheet(
      book,
      utils.aoa_to_sheet(
        at === 1
          ? []
          : [
              ['Name', 'Müller'],
              [at, 2],
            ],
      ),
      `S${at}`,
    )
  const text = officeText(write(book, { type: 'array', bookType: 'xlsx' }), 'xlsx')
  expect(text.match(/^# S\d$/gm)).toEqual(['S0', 'S2', 'S3', 'S4', 'S5', 'S6', 'S7'].map((name) => `# ${name}`))
  expect(text).toContain('# S2\nName,Müller\n2,2')
})

test.each([
  ['docx', new Uint8Array([1, 2, 3])],
  ['docx', zipSync({ 'other.xml': strToU8('x') })],
  ['pdf', new Uint8Array()],
])('an unreadable %s is refused', (kind, bytes) => expect(() => officeText(bytes, kind)).toThrow())
