import { pbkdf2 } from 'node:crypto'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { drawPdf, pdfPages, pdfText, pdfWords } from './pdf.ts'
import { reasonUnread } from './unpack.ts'

const bytesOf = (text: string) => Buffer.from(text, 'latin1')
/** One page that shows `content`, with one picture when there is one. */
function pdf(content: string, picture?: { jpeg: Buffer; width: number; height: number }): Uint8Array {
  const stream = (head: string, body: Buffer) =>
    Buffer.concat([bytesOf(`<< ${head} /Length ${body.length} >>\nstream\n`), body, bytesOf('\nendstream')])
  const size = picture && `/Width ${picture.width} /Height ${picture.height}`
  const objects = [
    bytesOf('<< /Type /Catalog /Pages 2 0 R >>'),
    bytesOf('<< /Type /Pages /Kids [3 0 R] /Count 1 >>'),
    bytesOf(`<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 200] /Contents 4 0 R
      /Resources << /Font << /F1 5 0 R >> ${picture ? '/XObject << /Im 6 0 R >>' : ''} >> >>`),
    stream('', bytesOf(content)),
    bytesOf('<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>'),
    ...(picture
      ? [stream(`/Type /XObject /Subtype /Image ${size} /ColorSpace /DeviceRGB /BitsPerComponent 8 /Filter /DCTDecode`, picture.jpeg)]
      : []),
  ]
  const numbered = objects.flatMap((object, at) => [bytesOf(`${at + 1} 0 obj\n`), object, bytesOf('\nendobj\n')])
  return Buffer.concat([bytesOf('%PDF-1.4\n'), ...numbered, bytesOf('trailer << /Root 1 0 R >>\n%%EOF')])
}
const written = pdf('BT /F1 24 Tf 20 120 Td (Twelve people at the wheel) Tj 0 -40 Td (Kiln wiring on Monday) Tj ET')

test('a PDF gives its words, its sizes and its pages', async () => {
  expect(await pdfText(written)).toBe('Twelve people at the wheel\nKiln wiring on Monday')
  expect(await pdfPages(written)).toEqual([{ width: 400, height: 200 }])
  expect(await pdfWords(written)).toMatchObject([
    [
      { text: 'Twelve people at the wheel', x: 20, y: 80, size: 24, angle: 0, ends: true },
      { text: 'Kiln wiring on Monday', x: 20, y: 120 },
    ],
  ])
  const typewritten = Buffer.from(Buffer.from(written).toString('latin1').replace('Helvetica', 'Courier'), 'latin1')
  expect(new Set((await pdfWords(typewritten)).flat().map(({ font }) => font))).toEqual(new Set(['monospace']))
  const pictures = await drawPdf(written, { pages: [1, 7], edge: 256 })
  expect(pictures).toHaveLength(1)
  expect(await sharp(pictures[0]).metadata()).toMatchObject({ format: 'png', width: 256, height: 128 })
  await expect(pdfText(bytesOf('no pdf'))).rejects.toThrow()
})

test('pages are drawn while memory is cleared', async () => {
  setFlagsFromString('--expose-gc')
  const clear: () => void = runInNewContext('gc')
  const clearing = setInterval(clear, 1)
  for (let round = 0; round < 6; round++) {
    // The other threads are busy, so the pictures wait for theirs.
    for (let other = 0; other < 8; other++) pbkdf2('', '', 60_000, 64, 'sha512', () => {})
    const drawn = await Promise.all(Array.from({ length: 16 }, () => drawPdf(written, { pages: [1], scale: 3 })))
    expect(drawn.flat()).toHaveLength(16)
  }
  clearInterval(clearing)
}, 30_000)

test('a scan is read from its picture', async () => {
  const [png] = await drawPdf(written, { pages: [1], scale: 2 })
  const jpeg = await sharp(png).jpeg().toBuffer()
  const text = await pdfText(pdf('400 0 0 200 0 0 cm /Im Do', { jpeg, width: 800, height: 400 }))
  expect(text).toContain('Twelve people at the wheel')
}, 30_000)

test('a PDF with a password says so', async () => {
  const lock = `/ID [<00> <00>] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <${'00'.repeat(32)}> /U <${'00'.repeat(32)}> >>`
  const locked = bytesOf(Buffer.from(written).toString('latin1').replace('trailer <<', `trailer << ${lock}`))
  expect(reasonUnread(await pdfPages(locked).catch((fault: unknown) => fault))).toMatch(/protected with a password/)
})
