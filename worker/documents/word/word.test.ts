// What a document keeps on its way to Word and back.
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { commentMark } from '../../../shared/writing/commentMarks.ts'
import { type DocPageSetup, defaultPageSetup } from '../../../shared/writing/pageSetup.ts'
import { readWord } from './read.ts'
import { writeWord } from './write.ts'

const write = (html: string, page: DocPageSetup = defaultPageSetup()) => writeWord({ html, title: 'Plan', page, files: {} })
const there = async (html: string) => (await readWord(await write(html))).html
const xmlOf = async (html: string, page?: DocPageSetup) => new TextDecoder().decode(unzipSync(await write(html, page))['word/document.xml'])

test.each([
  '<h1>Opening &lt;day&gt;</h1><h3 style="text-align: center">Doors</h3><p>At <strong>11</strong>, <em>not</em> <u>later</u>, <s>ten</s>.</p>',
  '<p style="text-align: right">H<sub>2</sub>O and x<sup>2</sup>, <code>a &lt; b</code></p><p></p><p style="text-align: justify">End</p>',
  '<ul><li>one<ul><li>inner</li></ul></li><li>two</li></ul><ol><li>first<p>and more</p></li><li>second</li></ol>',
  '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>done</p></li><li data-type="taskItem" data-checked="false"><p>open</p></li></ul>',
  '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>a</p><p>and more</p><ul data-type="taskList"><li data-type="taskItem" data-checked="false"><p>inner</p><p>too</p></li></ul></li><li data-type="taskItem" data-checked="false"><p>b</p></li></ul><ul><li>c</li></ul>',
  '<ol start="1987"><li>a</li><li>b</li></ol><pre><code>x</code></pre><ol start="1989"><li>c<ol start="4"><li>d</li></ol></li></ol><ol><li>anew</li></ol>',
  '<ol><li><p style="text-align: justify">clause</p></li><li><p style="text-align: right">two</p><p style="text-align: center">more</p></li></ol>',
  '<blockquote><p style="text-align: center">Clay</p></blockquote><ol><li><p></p><ol><li>inner</li></ol></li><li>next</li></ol>',
  '<table><tr><th><p style="text-align: right">Cost</p></th></tr></table>',
  '<blockquote><p>Clay remembers.</p><p>Always.</p></blockquote><pre><code>const a = 1\n  if (a &lt; 2) go()\n\nend</code></pre><hr><p>After</p>',
  '<p>Said<sup data-footnote="By the &quot;baker&quot;"></sup> and <a href="https://example.org/?a=1&amp;b=2">linked</a></p>',
  '<p style="line-height: 2">Wide</p><ul><li><p style="line-height: 2">lines</p></li></ul>',
  '<p><mark data-color="#bbf7d0" style="background-color: #bbf7d0">green</mark></p>',
  '<p>In <span style="color: #c00000; font-family: Georgia; font-size: 24px">red Georgia</span></p>',
])('%s', async (html) => expect(await there(html)).toBe(html))

test('a table keeps its head, its merged cells and, when asked, its repeated first row', async () => {
  const row = '<tr><td colspan="2"><p>both</p></td></tr><tr><td rowspan="2"><p>a</p></td><td><p>b</p></td></tr><tr><td><p>c</p></td></tr>'
  const head = '<tr><th><p>Item</p></th><th><p>Cost</p></th></tr>'
  const repeated = `<table data-header-repeat="true"><thead>${head}</thead><tbody>${row}</tbody></table>`
  expect(await there(repeated)).toBe(repeated)
  expect(await there(`<table><tbody>${head}${row}</tbody></table>`)).toBe(`<table>${head}${row}</table>`)
  const columns = [100, 300, 150].map((width) => `<col style="width: ${width}px">`).join('')
  const cells = '<tr><td><p>a</p></td><td colspan="2"><p>b</p></td></tr>'
  expect(await there(`<table><colgroup>${columns}</colgroup><tbody>${cells}</tbody></table>`)).toBe(
    '<table><tr><td colwidth="100"><p>a</p></td><td colspan="2" colwidth="300,150"><p>b</p></td></tr></table>',
  )
  const figures = '<tr><td style="text-align: right"><p>12</p><p style="text-align: center">m</p></td></tr>'
  expect(await there(`<table><tbody>${figures}</tbody></table>`)).toBe(
    '<table><tr><td><p style="text-align: right">12</p><p style="text-align: center">m</p></td></tr></table>',
  )
  const many = ['th', 'td'].map((name) => `<tr>${`<${name}><p>x</p></${name}>`.repeat(9)}</tr>`).join('')
  expect(await there(`<table><tbody>${many}</tbody></table>`)).toBe(`<table>${many}</table>`)
  const xml = await xmlOf(`<table><tbody>${row}</tbody></table>${repeated}`)
  expect(xml.match(/<w:tblHeader/g)).toHaveLength(1)
})

test('page set-up and running lines come back', async () => {
  const pages: DocPageSetup[] = [
    {
      size: 'a4',
      orientation: 'landscape',
      margin: { top: 0.5, right: 0, bottom: 1.25, left: 2 },
      header: { text: 'Fern & "Field"', showPageNumber: true },
      footer: { text: 'Draft' },
    },
    { size: 'letter', orientation: 'portrait', margin: { top: 1, right: 1, bottom: 1, left: 1 }, footer: { showPageNumber: true } },
  ]
  for (const page of pages) expect((await readWord(await write('<p>x</p>', page))).page).toEqual(page)
})

test('pictures fit the page; what XML forbids and what is under review stay out of the way', async () => {
  const png = await sharp({ create: { width: 2000, height: 500, channels: 3, background: 'red' } })
    .webp()
    .toBuffer()
  const picture = `<img src="data:image/webp;base64,${png.toString('base64')}" alt="Red" width="3000">`
  const html = `<p>${picture}</p><p>a\u0001b\ud800c</p><p><ins class="tc-insert" data-author="Ann" data-ts="1">new</ins><del class="tc-delete" data-author="Ann" data-ts="1">old</del></p>`
  const file = await write(html)
  const xml = new TextDecoder().decode(unzipSync(file)['word/document.xml'])
  expect(
    /<wp:extent cx="(\d+)" cy="(\d+)"/
      .exec(xml)
      ?.slice(1)
      .map((emu) => Number(emu) / 9525),
  ).toEqual([624, 156])
  expect(xml).toContain('>abc<')
  expect(xml).toMatch(/<w:ins [^>]*w:author="Ann"[\s\S]*<w:del /)
  const back = (await readWord(file)).html
  expect(back).toMatch(/^<img src="data:image\/png;base64,[^"]+" alt="Red" width="624">/)
  expect(back.endsWith(html.slice(html.indexOf('<p><ins')))).toBe(true)
})

test('a picture higher than the page becomes smaller, in its own shape', async () => {
  const png = await sharp({ create: { width: 540, height: 1080, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const tower = `<img src="data:image/png;base64,${png.toString('base64')}" alt="Tower" width="600">`
  const xml = await xmlOf(tower)
  const size = /<wp:extent cx="(\d+)" cy="(\d+)"/.exec(xml)?.slice(1)
  expect(size?.map((emu) => Number(emu) / 9525)).toEqual([387, 774])
  // Several do not become one line, which would be higher than any page.
  expect((await xmlOf(tower + tower)).match(/<w:p>/g)).toHaveLength(2)
})

test('a page without running lines gets none, and a line is as high as the picture in it', async () => {
  const parts = unzipSync(await write('<p style="line-height: 1.5">x</p>'))
  expect(Object.keys(parts).filter((name) => /footer\d/.test(name))).toEqual([])
  const spacings = ['word/styles.xml', 'word/document.xml'].flatMap(
    (name) => strFromU8(parts[name] ?? new Uint8Array()).match(/<w:spacing [^>]*w:line="[^>]*>/g) ?? [],
  )
  expect(spacings.length).toBeGreaterThan(1)
  expect(spacings.filter((spacing) => !/w:lineRule="(?:auto|atLeast)"/.test(spacing))).toEqual([])
})

test('words look as the styles of their file say', async () => {
  const parts = unzipSync(await write('<p>Fern</p>'))
  const look = '<w:pPr><w:jc w:val="center"/></w:pPr><w:rPr><w:b/><w:color w:val="C00000"/></w:rPr>'
  const style = `<w:style w:type="paragraph" w:styleId="Cover"><w:name w:val="Cover"/>${look}</w:style>`
  const edit = (name: string, from: string, to: string) => ({
    [name]: strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(from, to)),
  })
  const file = zipSync({
    ...parts,
    ...edit('word/styles.xml', '</w:styles>', `${style}</w:styles>`),
    ...edit('word/document.xml', '<w:p>', '<w:p><w:pPr><w:pStyle w:val="Cover"/></w:pPr>'),
  })
  const words = '<span style="color: #c00000"><strong>Fern</strong></span>'
  expect((await readWord(file)).html).toBe(`<p style="text-align: center">${words}</p>`)
})

test('numbers go on behind other paragraphs, and headings keep theirs as words', async () => {
  const parts = unzipSync(await write('<ol><li>a</li></ol><p>between</p><p>Scope</p><h1>Aims</h1><h2>Costs</h2>'))
  const edit = (name: string, from: RegExp, to: string) => ({
    [name]: strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(from, to)),
  })
  const numbered = strFromU8(parts['word/document.xml'] ?? new Uint8Array()).match(/<w:numPr>.*?<\/w:numPr>/)?.[0] ?? ''
  const level = (depth: number, text: string) =>
    `<w:lvl w:ilvl="${depth}"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:pStyle w:val="Heading${depth + 1}"/><w:lvlText w:val="${text}"/></w:lvl>`
  const outline = `<w:abstractNum w:abstractNumId="77">${level(0, '%1')}${level(1, '%1.%2')}</w:abstractNum><w:num w:numId="77"><w:abstractNumId w:val="77"/></w:num>`
  const own = '<w:numPr><w:numId w:val="77"/></w:numPr>'
  const file = zipSync({
    ...parts,
    ...edit('word/document.xml', /<w:p>(?=<w:r><w:t[^>]*>Scope)/, `<w:p><w:pPr>${numbered}</w:pPr>`),
    ...edit('word/numbering.xml', /<\/w:numbering>/, `${outline}</w:numbering>`),
    ...edit('word/styles.xml', /(w:styleId="Heading[12]">.*?<w:pPr>)/g, `$1${own}`),
  })
  expect((await readWord(file)).html).toBe(
    '<ol><li>a</li></ol><p>between</p><ol start="2"><li>Scope</li></ol><h1>1 Aims</h1><h2>1.1 Costs</h2>',
  )
})

test('clauses keep the numbers that people refer to, and a list may begin further in', async () => {
  const parts = unzipSync(
    await write(['Rent', 'Flat', 'Key', 'Due', 'Term', 'between', 'inner', 'Pets'].map((words) => `<p>${words}</p>`).join('')),
  )
  const edit = (name: string, from: RegExp, to: (text: string) => string) => ({
    [name]: strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(from, to)),
  })
  const levels = [
    ['decimal', '§ %1'],
    ['decimalZero', '%1.%2'],
    ['lowerLetter', '(%3)'],
  ].map(([format, text], at) => `<w:lvl w:ilvl="${at}"><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`)
  const plain =
    '<w:lvl w:ilvl="0"><w:numFmt w:val="none"/><w:lvlText w:val="Note:"/></w:lvl><w:lvl w:ilvl="1"><w:numFmt w:val="decimal"/><w:lvlText w:val="%2."/></w:lvl>'
  const lists = [levels.join(''), plain].map((own, at) => `<w:abstractNum w:abstractNumId="${70 + at}">${own}</w:abstractNum>`)
  const uses = [70, 71].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`)
  const depths: Readonly<Record<string, [number, number]>> = {
    Rent: [70, 0],
    Flat: [70, 1],
    Key: [70, 2],
    Due: [70, 1],
    Term: [70, 0],
    inner: [71, 1],
    Pets: [71, 0],
  }
  const file = zipSync({
    ...parts,
    ...edit('word/numbering.xml', /<\/w:numbering>/, (end) => `${lists.join('')}${uses.join('')}${end}`),
    ...edit('word/document.xml', /<w:p>(?=<w:r><w:t[^>]*>(\w+))/g, (...[, words]: string[]) => {
      const [id, depth] = depths[words ?? ''] ?? []
      return id ? `<w:p><w:pPr><w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${id}"/></w:numPr><w:jc w:val="both"/></w:pPr>` : '<w:p>'
    }),
  })
  const clauses = ['§ 1 Rent', '1.01 Flat', '(a) Key', '1.02 Due', '§ 2 Term', 'Note: Pets'].map(
    (text) => `<p style="text-align: justify">${text}</p>`,
  )
  const inner = '<ol><li><p style="text-align: justify">inner</p></li></ol>'
  const { html, notKept } = await readWord(file)
  expect([html, notKept]).toEqual([`${clauses.slice(0, -1).join('')}<p>between</p>${inner}${clauses.at(-1)}`, undefined])
})

test('pictures stand at the side of their paragraph, as do the words around them', async () => {
  const png = await sharp({ create: { width: 40, height: 20, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const src = `data:image/png;base64,${png.toString('base64')}`
  const picture = `<img src="${src}" alt="Red" width="40">`
  const placed = (side: string) => `<img src="${src}" alt="Red" width="40" style="text-align: ${side}">`
  const centred = (words: string) => `<p style="text-align: center">${words}</p>`
  expect(await there(placed('right'))).toBe(placed('right'))
  expect(await there(centred(`<strong>Press ${picture} now</strong>`))).toBe(
    `${centred('<strong>Press </strong>')}${placed('center')}${centred('<strong> now</strong>')}`,
  )
  expect(await there(`<ul><li>one<br>${picture}</li></ul>`)).toBe(`<ul><li><p>one</p>${picture}</li></ul>`)
  const floating = unzipSync(await write(picture))
  const xml = strFromU8(floating['word/document.xml'] ?? new Uint8Array()).replace(
    /<wp:inline([^>]*)>([\s\S]*?)<\/wp:inline>/,
    '<wp:anchor$1><wp:positionH relativeFrom="column"><wp:align>right</wp:align></wp:positionH>$2</wp:anchor>',
  )
  expect((await readWord(zipSync({ ...floating, 'word/document.xml': strToU8(xml) }))).html).toBe(placed('right'))
  // Both forms of one picture, and one that has only the older.
  const [drawing = '', id = ''] = /<w:drawing>[\s\S]*<\/w:drawing>/.exec(xml)?.[0].match(/^[\s\S]*r:embed="([^"]+)"[\s\S]*$/) ?? []
  const old = (style: string) => `<w:pict><v:shape style="${style}"><v:imagedata r:id="${id}"/></v:shape></w:pict>`
  const both = `<mc:AlternateContent><mc:Choice>${drawing}</mc:Choice><mc:Fallback>${old('')}</mc:Fallback></mc:AlternateContent>`
  const older = xml.replace(drawing, both).replace(/<\/w:p>/, `</w:p><w:p><w:r>${old('width:30pt')}</w:r></w:p>`)
  const { html } = await readWord(zipSync({ ...floating, 'word/document.xml': strToU8(older) }))
  expect(html).toBe(`${placed('right')}<img src="${src}" width="40">`)
  // In a box with words.
  const words = `<w:txbxContent><w:p><w:r>${drawing}</w:r></w:p><w:p><w:r><w:t>Below</w:t></w:r></w:p></w:txbxContent>`
  const shape = `<a:graphic><a:graphicData><wps:wsp><wps:txbx>${words}</wps:txbx></wps:wsp></a:graphicData></a:graphic>`
  const boxed = xml.replace(drawing, `<w:drawing><wp:inline><wp:extent cx="9" cy="9"/>${shape}</wp:inline></w:drawing>`)
  const read = await readWord(zipSync({ ...floating, 'word/document.xml': strToU8(boxed) }))
  expect(read.html).toContain(`${placed('right')}<p>Below</p>`)
})

test('a picture that was cut and turned is shown as it was seen', async () => {
  const half = { create: { width: 20, height: 20, channels: 3 as const, background: 'blue' } }
  const png = await sharp({ create: { ...half.create, width: 40, background: 'red' } })
    .composite([{ input: await sharp(half).png().toBuffer(), left: 20, top: 0 }])
    .png()
    .toBuffer()
  const parts = unzipSync(await write(`<img src="data:image/png;base64,${png.toString('base64')}" alt="" width="40">`))
  const xml = strFromU8(parts['word/document.xml'] ?? new Uint8Array())
  const shown = async (cut: string, turn: string) => {
    const changed = xml.replace(/<a:srcRect[^>]*>/, `<a:srcRect ${cut}/>`).replace(/<a:xfrm[^>]*>/, `<a:xfrm ${turn}>`)
    const { html } = await readWord(zipSync({ ...parts, 'word/document.xml': strToU8(changed) }))
    const [, data = '', width] = /base64,([^"]+)".* width="(\d+)"/.exec(html) ?? []
    const { data: pixels, info } = await sharp(Buffer.from(data, 'base64')).removeAlpha().raw().toBuffer({ resolveWithObject: true })
    return [info.width, info.height, width, pixels[0] ? 'red' : 'blue']
  }
  expect(await shown('', '')).toEqual([40, 20, '40', 'red'])
  expect(await shown('l="50000"', '')).toEqual([20, 20, '40', 'blue'])
  expect(await shown('', 'rot="16200000"')).toEqual([20, 40, '20', 'blue'])
  expect(await shown('', 'flipH="1" rot="5400000"')).toEqual([20, 40, '20', 'blue'])
})

test('pages of another size or direction are told, and a wide page needs no word for it', async () => {
  const parts = unzipSync(await write('<p>a</p>'))
  const withPaper = async (paper: string, more = '') => {
    const xml = strFromU8(parts['word/document.xml'] ?? new Uint8Array()).replace(/<w:pgSz[^>]*>/, `<w:pgSz ${paper}/>`)
    const sections = xml.replace('<w:p>', `${more}<w:p>`)
    const { page, notKept } = await readWord(zipSync({ ...parts, 'word/document.xml': strToU8(sections) }))
    return [page?.size, page?.orientation, notKept]
  }
  expect(await withPaper('w:w="16838" w:h="11906"')).toEqual(['a4', 'landscape', undefined])
  expect(await withPaper('w:w="8391" w:h="11906"')).toEqual(['a4', 'portrait', '1 page size or direction'])
  const upright = '<w:p><w:pPr><w:sectPr><w:pgSz w:w="11906" w:h="16838"/></w:sectPr></w:pPr></w:p>'
  expect(await withPaper('w:w="16838" w:h="11906" w:orient="landscape"', upright)).toEqual(['a4', 'portrait', '1 page size or direction'])
})

test('cells of a row that begins further in stay below their columns', async () => {
  const rows = [['a', 'b', 'c'], ['d']].map((cells) => `<tr>${cells.map((words) => `<td><p>${words}</p></td>`).join('')}</tr>`)
  const parts = unzipSync(await write(`<table>${rows.join('')}</table>`))
  const xml = strFromU8(parts['word/document.xml'] ?? new Uint8Array())
  const at = xml.lastIndexOf('<w:trPr>') + '<w:trPr>'.length
  const later = `${xml.slice(0, at)}<w:gridBefore w:val="2"/>${xml.slice(at)}`
  const { html } = await readWord(zipSync({ ...parts, 'word/document.xml': strToU8(later) }))
  expect(html).toContain('<tr><td colspan="2"><p></p></td><td><p>d</p></td></tr>')
})

test('what is struck out twice is struck out, and the paragraphs of a note stay apart', async () => {
  const parts = unzipSync(await write('<p><s>640</s><sup data-footnote="One"></sup></p>'))
  const edit = (name: string, from: RegExp, to: string) => ({
    [name]: strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(from, to)),
  })
  const mark = (kind: string) => `<w:r><w:fldChar w:fldCharType="${kind}"/></w:r>`
  const leads = '<w:r><w:instrText> HYPERLINK "https://x.org" </w:instrText></w:r>'
  const link = `${mark('begin')}${leads}${mark('separate')}<w:r><w:t xml:space="preserve"> here</w:t></w:r>${mark('end')}`
  const file = zipSync({
    ...parts,
    ...edit('word/document.xml', /<w:strike\/>/, '<w:strike w:val="false"/><w:dstrike/>'),
    ...edit('word/footnotes.xml', /(One<\/w:t><\/w:r><\/w:p>)/, `$1<w:p><w:r><w:t>Two</w:t><w:br/><w:t>more</w:t></w:r>${link}</w:p>`),
  })
  expect((await readWord(file)).html).toBe('<p><s>640</s><sup data-footnote="One Two more here (https://x.org)"></sup></p>')
})

test('an item at a level that no file has is an item all the same', async () => {
  const parts = unzipSync(await write('<ol><li>a</li></ol>'))
  for (const level of ['-1', 'x', '99999999999']) {
    const xml = strFromU8(parts['word/document.xml'] ?? new Uint8Array()).replace(/<w:ilvl w:val="0"\/>/, `<w:ilvl w:val="${level}"/>`)
    expect((await readWord(zipSync({ ...parts, 'word/document.xml': strToU8(xml) }))).html, level).toContain('a')
  }
})

test('boxes that Word has drawn are tasks, and signs where they stand among words', async () => {
  const parts = unzipSync(await write('<p>A</p><p>B</p>'))
  const box = (isDone: boolean) =>
    `<w:sdt><w:sdtPr><w14:checkbox><w14:checked w14:val="${Number(isDone)}"/></w14:checkbox></w:sdtPr><w:sdtContent><w:r><w:rPr><w:rFonts w:ascii="MS Gothic"/></w:rPr><w:t>x</w:t></w:r></w:sdtContent></w:sdt>`
  const xml = strFromU8(parts['word/document.xml'] ?? new Uint8Array())
    .replace(/<w:p>(?=<w:r><w:t[^>]*>A)/, `<w:p>${box(true)}`)
    .replace(/(>B<\/w:t><\/w:r>)/, `$1${box(true)}${box(false)}`)
  expect((await readWord(zipSync({ ...parts, 'word/document.xml': strToU8(xml) }))).html).toBe(
    '<ul data-type="taskList"><li data-type="taskItem" data-checked="true"><p>A</p></li></ul><p>B<span style="font-family: MS Gothic">☒☐</span></p>',
  )
})

test('hidden text stays hidden, and is named', async () => {
  const parts = unzipSync(await write('<p>Price: 40</p><p>End<sup data-footnote="Note"></sup></p>'))
  const main = 'word/document.xml'
  const run = (text: string, value = '') => `<w:r><w:rPr><w:vanish${value}/></w:rPr><w:t>${text}</w:t></w:r>`
  const hidden = `<w:p><w:pPr><w:rPr><w:vanish/></w:rPr></w:pPr>${run('for us alone')}</w:p>`
  const xml = strFromU8(parts[main] ?? new Uint8Array()).replace(
    '</w:p>',
    `${run(' euros', ' w:val="0"')}${run(' (cost 12,')}${run(' a secret)')}</w:p><w:p>${run('x').replace('<w:vanish/>', '')}</w:p>${hidden}`,
  )
  const foot = 'word/footnotes.xml'
  const notes = strFromU8(parts[foot] ?? new Uint8Array()).replace(/(Note<\/w:t><\/w:r>)/, `$1${run(' to us')}`)
  const { html, notKept } = await readWord(zipSync({ ...parts, [main]: strToU8(xml), [foot]: strToU8(notes) }))
  expect([html, notKept]).toEqual(['<p>Price: 40 euros</p><p>x</p><p>End<sup data-footnote="Note"></sup></p>', '3 hidden texts'])
})

test('what Word alone can draw becomes words, and is counted', async () => {
  const parts = unzipSync(await write('<p>before</p><p>after</p>'))
  const main = 'word/document.xml'
  const math = '<m:oMath><m:f><m:num><m:r><m:t>a+1</m:t></m:r></m:num><m:den><m:r><m:t>b</m:t></m:r></m:den></m:f></m:oMath>'
  const art = '<w:r><w:pict><v:shape><v:textpath string="Grand opening"/></v:shape></w:pict></w:r>'
  const chart = '<w:r><w:drawing><wp:inline><a:graphic><a:graphicData><c:chart/></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>'
  const xml = strFromU8(parts[main] ?? new Uint8Array()).replace('</w:p>', `${math}${art}${chart}</w:p>`)
  const { html, notKept } = await readWord(zipSync({ ...parts, [main]: strToU8(xml) }))
  expect(html).toBe('<p>before(a+1)/b</p><p>Grand opening</p><p>after</p>')
  expect(notKept).toBe('1 equation, 1 drawn text, 1 chart')
})

test('contents are a field of Word with a page for each heading, and contents again here', async () => {
  const entry = (level: number, name: string, text: string, page: string) =>
    `<p class="entry" style="margin-left:${(level - 1) * 16}px"><span><a href="#${name}">${text}</a></span><span></span><span>${page}</span></p>`
  const contents = `<div class="contents"><p><strong>Contents</strong></p>${entry(1, 'heading-1', 'A &amp; B', '2')}${entry(2, 'heading-2', 'C', '12')}</div>`
  const html = `${contents}<p>x</p><h1 id="heading-1">A &amp; B</h1><h2 id="heading-2">C</h2>`
  const xml = await xmlOf(html)
  expect(xml.match(/ (?:TOC|PAGEREF) [^<]*/g)).toEqual([
    ' TOC \\o &quot;1-2&quot; \\h \\z \\u ',
    ' PAGEREF heading_1 \\h ',
    ' PAGEREF heading_2 \\h ',
  ])
  expect(xml.match(/w:fldCharType="begin"/g)?.length).toBe(xml.match(/w:fldCharType="end"/g)?.length)
  const marks = [...xml.matchAll(/<w:bookmarkStart w:name="(\w+)" w:id="(\d+)"/g)].map(([, name, id]) => `${name} ${id}`)
  expect(marks).toEqual(['heading_1 1', 'heading_2 2'])
  const items = JSON.stringify([
    { level: 1, text: 'A & B' },
    { level: 2, text: 'C' },
  ])
  const kept = items.replaceAll('&', '&amp;').replaceAll('"', '&quot;')
  expect(await there(html)).toBe(`<div data-table-of-contents="" data-items="${kept}"></div><p>x</p><h1>A &amp; B</h1><h2>C</h2>`)
  // Words that were struck, and still wait for somebody to agree, are no part of a heading's name.
  const struck = html.replace('B</h1>', 'B<del class="tc-delete" data-author="Ann" data-ts="1"> and more</del></h1>')
  expect(await there(struck)).toContain(`data-items="${kept}"`)
  const noted = html.replace('B</h1>', 'B<sup data-footnote="A note"></sup></h1>')
  expect(await there(noted)).toContain(`data-items="${kept}"`)
})

test('a diagram of Word is the picture that its file holds, else a list in the order of reading', async () => {
  const parts = unzipSync(await write('<p>before</p>'))
  const point = (id: string, text = '', type = 'node') =>
    `<dgm:pt modelId="${id}" type="${type}"><dgm:t><a:p><a:r><a:t>${text}</a:t></a:r></a:p></dgm:t></dgm:pt>`
  const link = (from: string, to: string, order: number) => `<dgm:cxn srcId="${from}" destId="${to}" srcOrd="${order}"/>`
  const links = link('d', '2', 1) + link('d', '1', 0) + link('1', '3', 0)
  const data = `<dgm:dataModel><dgm:ptLst>${point('3', 'Ben')}${point('2', 'Last')}${point('1', 'Ann')}${point('d', '', 'doc')}</dgm:ptLst><dgm:cxnLst>${links}</dgm:cxnLst></dgm:dataModel>`
  const frame = '<wp:extent cx="952500" cy="476250"/><a:graphic><a:graphicData><dgm:relIds r:dm="data"/></a:graphicData></a:graphic>'
  const change = (name: string, from: string, to: string) => strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(from, to))
  const relations = 'word/_rels/document.xml.rels'
  const withDiagram = {
    ...parts,
    'word/document.xml': change('word/document.xml', '</w:p>', `<w:r><w:drawing><wp:inline>${frame}</wp:inline></w:drawing></w:r></w:p>`),
    'word/diagrams/data1.xml': strToU8(data),
    [relations]: change(
      relations,
      '</Relationships>',
      '<Relationship Id="data" Target="diagrams/data1.xml"/><Relationship Id="drawn" Target="diagrams/drawing1.xml"/></Relationships>',
    ),
  }
  const list = await readWord(zipSync(withDiagram))
  expect([list.html, list.notKept]).toEqual([
    '<p>before</p><ul><li>Ann<ul><li>Ben</li></ul></li><li>Last</li></ul>',
    '1 diagram kept as a list',
  ])
  const place = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="952500" cy="476250"/></a:xfrm><a:prstGeom prst="chevron"/>'
  const shape = `<dsp:sp><dsp:spPr>${place}<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></dsp:spPr><dsp:txBody><a:p><a:r><a:t>Ann</a:t></a:r></a:p></dsp:txBody></dsp:sp>`
  const drawing = strToU8(`<dsp:drawing><dsp:spTree>${shape}</dsp:spTree></dsp:drawing>`)
  const drawn = await readWord(zipSync({ ...withDiagram, 'word/diagrams/drawing1.xml': drawing }))
  const [, picture = ''] =
    /^<p>before<\/p><img src="data:image\/svg\+xml;base64,([^"]+)" alt="Ann, Ben, Last" width="100">$/.exec(drawn.html) ?? []
  expect(Buffer.from(picture, 'base64').toString()).toMatch(/<path [^>]*fill="#ff0000".*<text [^>]*>Ann<\/text>/)
  expect(drawn.notKept).toBeUndefined()
})

test('hidden words of a running line stay hidden', async () => {
  const parts = unzipSync(await write('<p>x</p>', { ...defaultPageSetup(), header: { text: 'Müller – offer' } }))
  const name = Object.keys(parts).find((part) => /header\d\.xml$/.test(part)) ?? ''
  const hidden = '<w:r><w:rPr><w:vanish/></w:rPr><w:t> for us 12</w:t></w:r></w:p>'
  const header = strFromU8(parts[name] ?? new Uint8Array()).replace('</w:p>', hidden)
  const { page, notKept } = await readWord(zipSync({ ...parts, [name]: strToU8(header) }))
  expect([page?.header, notKept]).toEqual([{ text: 'Müller – offer' }, '1 hidden text'])
})

test('the pieces of a running line do not run together', async () => {
  const parts = unzipSync(await write('<p>x</p>', { ...defaultPageSetup(), header: { text: 'Left' } }))
  const name = Object.keys(parts).find((part) => /header\d\.xml$/.test(part)) ?? ''
  const header = strFromU8(parts[name] ?? new Uint8Array()).replace('</w:p>', '</w:p><w:p><w:r><w:t>Right</w:t></w:r></w:p>')
  expect((await readWord(zipSync({ ...parts, [name]: strToU8(header) }))).page?.header).toEqual({ text: 'Left Right' })
})

test.each([
  ['Our book – page ', ' of ', 'Our book'],
  ['Seite ', '/', ''],
  ['', ' | ', ''],
  ['Ada S. Hart, p. ', '', 'Ada S. Hart'],
  ['Chapter 3 (', ' von ', 'Chapter 3'],
])('a foot line "%s3%s14" keeps its words, and nothing is missing', async (before, between, text) => {
  const parts = unzipSync(await write('<p>x</p>', { ...defaultPageSetup(), footer: { text: 'FOOT' } }))
  const name = Object.keys(parts).find((part) => /footer\d\.xml$/.test(part)) ?? ''
  const run = (inside: string) => `<w:r>${inside}</w:r>`
  const field = (code: string, shown: string) =>
    run('<w:fldChar w:fldCharType="begin"/>') +
    run(`<w:instrText xml:space="preserve"> ${code} </w:instrText>`) +
    run('<w:fldChar w:fldCharType="separate"/>') +
    run(`<w:t>${shown}</w:t>`) +
    run('<w:fldChar w:fldCharType="end"/>')
  const words = (text: string) => run(`<w:t xml:space="preserve">${text}</w:t>`)
  const line = words(before) + field('PAGE', '3') + (between && words(between) + field('NUMPAGES', '14'))
  const footer = `<w:ftr><w:p>${line}</w:p></w:ftr>`
  const { page, notKept } = await readWord(zipSync({ ...parts, [name]: strToU8(footer) }))
  expect([page?.footer, notKept]).toEqual([{ ...(text && { text }), showPageNumber: true }, undefined])
})

test('links and pictures that lead nowhere keep nobody from reading the rest', async () => {
  const parts = unzipSync(await write('<p>before</p>'))
  const main = 'word/document.xml'
  const relations = 'word/_rels/document.xml.rels'
  const link = '<w:hyperlink r:id="gone" w:history="1"><w:r><w:t> link</w:t></w:r></w:hyperlink>'
  const picture = (blip: string) =>
    `<w:r><w:drawing><wp:inline><wp:extent cx="952500" cy="476250"/><wp:docPr id="1" name="x"/><a:graphic><a:graphicData uri="x"><pic:pic><pic:blipFill><a:blip ${blip}/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`
  const kind = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/image'
  const linked = `<Relationship Id="far" Type="${kind}" Target="file:///C:/far.png" TargetMode="External"/><Relationship Id="lost" Type="${kind}" Target="media/lost.png"/>`
  const put = (name: string, before: string, text: string) => ({
    [name]: strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(before, `${text}${before}`)),
  })
  const inside = link + picture('r:embed="gone"') + picture('r:embed="lost"') + picture('r:link="far"')
  const { html, notKept } = await readWord(
    zipSync({ ...parts, ...put(main, '</w:p>', inside), ...put(relations, '</Relationships>', linked) }),
  )
  expect([html, notKept]).toEqual(['<p>before link</p>', '3 pictures'])
})

test('a footnote is raised by itself, and what stands behind it is not', async () => {
  const parts = unzipSync(await write('<p>tea<sup data-footnote="green"></sup> now</p>'))
  const main = 'word/document.xml'
  const raised = '<w:rPr><w:vertAlign w:val="superscript"/></w:rPr>'
  const xml = strFromU8(parts[main] ?? new Uint8Array()).replace(
    /<w:r>(?:<w:rPr>(?:(?!<\/w:rPr>).)*<\/w:rPr>)?<w:footnoteReference/,
    `<w:r>${raised}<w:footnoteReference`,
  )
  expect(xml).toContain(raised)
  expect((await readWord(zipSync({ ...parts, [main]: strToU8(xml) }))).html).toBe('<p>tea<sup data-footnote="green"></sup> now</p>')
})

test('drawn shapes and charts become pictures; columns are named', async () => {
  const parts = unzipSync(await write('<p>before</p>'))
  const main = 'word/document.xml'
  const place = '<a:xfrm><a:off x="0" y="0"/><a:ext cx="952500" cy="476250"/></a:xfrm>'
  const look = '<a:prstGeom prst="ellipse"/><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>'
  const shape = `<wps:wsp><wps:spPr>${place}${look}</wps:spPr></wps:wsp>`
  const frame = `<wp:extent cx="952500" cy="476250"/><wp:docPr descr="Sun"/><a:graphic><a:graphicData>${shape}</a:graphicData></a:graphic>`
  const xml = strFromU8(parts[main] ?? new Uint8Array())
    .replace('</w:p>', `<w:r><w:drawing><wp:inline>${frame}</wp:inline></w:drawing></w:r></w:p>`)
    .replace('</w:sectPr>', '<w:cols w:num="2"/></w:sectPr>')
  const { html, notKept } = await readWord(zipSync({ ...parts, [main]: strToU8(xml) }))
  const [, picture = ''] = /^<p>before<\/p><img src="data:image\/svg\+xml;base64,([^"]+)" alt="Sun" width="100">$/.exec(html) ?? []
  expect(Buffer.from(picture, 'base64').toString()).toMatch(/<path [^>]*A50 25 [^>]*fill="#ff0000"/)
  expect(notKept).toBe('1 column layout')

  const old = '<w:r><w:pict><v:oval style="width:75pt;height:30pt" fillcolor="#00ff00" strokecolor="blue"/></w:pict></w:r>'
  const header = strToU8('<w:hdr><w:p><w:r><w:t>For the first page</w:t></w:r><w:r><w:drawing><a:blip/></w:drawing></w:r></w:p></w:hdr>')
  const older = { ...parts, [main]: strToU8(strFromU8(parts[main] ?? new Uint8Array()).replace('</w:p>', `${old}</w:p>`)) }
  const read = await readWord(zipSync({ ...older, 'word/header7.xml': header }))
  expect(read.html).toMatch(/^<p>before<\/p><img src="data:image\/svg\+xml;base64,[^"]+" alt="" width="100">$/)
  expect(read.notKept).toBe('1 picture, 1 further header or footer')
})

test('a chart of Word is drawn with its values', async () => {
  const parts = unzipSync(await write('<p>before</p>'))
  const values = (name: string, ...numbers: number[]) =>
    `<c:${name}><c:numRef><c:numCache>${numbers.map((v, idx) => `<c:pt idx="${idx}"><c:v>${v}</c:v></c:pt>`).join('')}</c:numCache></c:numRef></c:${name}>`
  const row = `<c:ser>${values('xVal', 1, 2, 4)}${values('yVal', 5, 7, 6)}</c:ser>`
  const chart = `<c:chartSpace><c:chart><c:plotArea><c:scatterChart>${row}</c:scatterChart></c:plotArea></c:chart></c:chartSpace>`
  const frame = '<wp:extent cx="1905000" cy="1428750"/><a:graphic><a:graphicData><c:chart r:id="chart"/></a:graphicData></a:graphic>'
  const put = (name: string, before: string, text: string) => ({
    [name]: strToU8(strFromU8(parts[name] ?? new Uint8Array()).replace(before, `${text}${before}`)),
  })
  const { html, notKept } = await readWord(
    zipSync({
      ...parts,
      ...put('word/document.xml', '</w:p>', `<w:r><w:drawing><wp:inline>${frame}</wp:inline></w:drawing></w:r>`),
      ...put('word/_rels/document.xml.rels', '</Relationships>', '<Relationship Id="chart" Target="charts/chart1.xml"/>'),
      'word/charts/chart1.xml': strToU8(chart),
    }),
  )
  const svg = Buffer.from(/base64,([^"]+)" alt="[^"]*" width="200"/.exec(html)?.[1] ?? '', 'base64').toString()
  expect([svg.match(/<circle /g)?.length, notKept]).toEqual([3, undefined])
})

test.each([
  ['a protected file', Buffer.concat([Buffer.from([0xd0, 0xcf, 0x11, 0xe0]), Buffer.from('EncryptedPackage', 'utf16le')]), /password/],
  ['an old file', Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0, 0]), /older kind/],
  ['no Word file', Buffer.from('hello'), /./],
])('%s is refused with a reason', async (_, bytes, reason) => {
  await expect(readWord(bytes)).rejects.toThrow(reason)
})

test('a file in a font and size of its own keeps them, and cells keep their colours', async () => {
  const parts = unzipSync(
    await write(
      '<h2>Dear Ann</h2><p>Hello</p><table><tr><td style="background-color: #ffcc00"><p>a</p></td><td><p>b</p></td></tr></table>',
    ),
  )
  const styles = strFromU8(parts['word/styles.xml'] ?? new Uint8Array())
  const other = styles.replaceAll('"Inter"', '"Times New Roman"').replace('<w:sz w:val="22"/>', '<w:sz w:val="24"/>')
  const { html } = await readWord(zipSync({ ...parts, 'word/styles.xml': strToU8(other) }))
  expect(html).toContain('<h2><span style="font-family: Times New Roman">Dear Ann</span></h2>')
  expect(html).toContain('<p><span style="font-family: Times New Roman; font-size: 16px">Hello</span></p>')
  expect(html).toMatch(/<td style="background-color: #ffcc00">.*<td><p>/)
})

const withBody = async (body: string, more: Readonly<Record<string, string>> = {}) => {
  const parts = unzipSync(await write('<p>x</p>'))
  const xml = strFromU8(parts['word/document.xml'] ?? new Uint8Array()).replace(/<w:p>.*<\/w:p>/s, body)
  const others = Object.entries(more).map(([name, text]) => [name, strToU8(text)] as const)
  return readWord(zipSync({ ...parts, 'word/document.xml': strToU8(xml), ...Object.fromEntries(others) }), { takesComments: true })
}

test('paragraphs and rows that somebody suggests to add come and go as such', async () => {
  const ins = (text: string) => `<ins class="tc-insert" data-author="Ann" data-ts="1000">${text}</ins>`
  const html = `<p>one</p><p data-added="">${ins('new')}</p><h2>two</h2><p data-added="">halves</p><ul><li>a</li><li><p data-added="">${ins('b')}</p></li></ul><table><tr><td><p>1</p></td></tr><tr><td><p data-added="">${ins('2')}</p></td></tr></table>`
  const xml = await xmlOf(html)
  expect(xml.match(/<w:rPr><w:ins /g)).toHaveLength(4)
  expect(xml.match(/<w:trPr>.*?<\/w:trPr>/g)?.map((row) => row.includes('<w:ins '))).toEqual([false, true])
  expect(await there(html)).toBe(html)
  const change = (kind: string) => `<w:${kind} w:id="1" w:author="Ann" w:date="2027-01-01T00:00:00Z"`
  const joined = `<w:p><w:pPr><w:rPr>${change('del')}/></w:rPr></w:pPr><w:r><w:t>a</w:t></w:r></w:p><w:p><w:r><w:rPr>${change('rPrChange')}/></w:rPr><w:t>b</w:t></w:r></w:p>`
  expect((await withBody(joined)).notKept).toBe('1 suggested joining of paragraphs, 1 suggested change of format')
})

test('notes, breaks and pictures go with the suggestion around them, and words struck again are never old ones', async () => {
  const change = (kind: 'ins' | 'del', text: string) =>
    `<${kind} class="tc-${kind === 'ins' ? 'insert' : 'delete'}" data-author="Ann" data-ts="1000">${text}</${kind}>`
  const png = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const things = `a<sup data-footnote="Said"></sup><br><img src="data:image/png;base64,${png.toString('base64')}" alt="Red">`
  for (const kind of ['ins', 'del'] as const) {
    const xml = await xmlOf(`<p>old${change(kind, things)}</p>`)
    const beside = xml.replace(new RegExp(`<w:${kind} .*?</w:${kind}>`, 'gs'), '')
    expect(beside).not.toMatch(/<w:(?:footnoteReference|br|drawing)\b/)
  }
  const again = change('ins', change('del', 'orchestra<sup data-footnote="Said"></sup>'))
  const html = `<p>${change('del', 'ensemble')}${again}</p>`
  expect(await xmlOf(`<p>${change('del', change('ins', 'x'))}</p>`)).toMatch(/<w:ins [^>]*><w:del [^>]*><w:r>.*<w:delText/)
  expect(await there(html)).toBe(html)
  const picture = `<img src="data:image/png;base64,${png.toString('base64')}" alt="Red" width="9" data-added="">`
  const parted = `<p>one</p>${picture}<p>two</p>${picture}<p data-added="">halves</p>`
  expect(await there(parted)).toBe(parted)
})

test('the number of a clause goes with its suggestion, and a comment over several finds them again', async () => {
  const numbered = '<w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="9"/></w:numPr></w:pPr>'
  const list = '<w:abstractNum w:abstractNumId="9"><w:lvl w:ilvl="0"><w:lvlText w:val="§ %1"/></w:lvl></w:abstractNum>'
  const mark = (kind: string) => `<w:comment${kind} w:id="4"/>`
  const clause = (words: string) => `<w:p>${numbered}${words}</w:p>`
  const change = '<w:ins w:id="1" w:author="Ann" w:date="1970-01-01T00:00:01Z"><w:r><w:t>Due</w:t></w:r></w:ins>'
  const body = `${clause(`<w:r><w:t>Rent</w:t></w:r>${change}`)}${clause(mark('RangeStart') + change)}${clause(`<w:r><w:t>Term</w:t></w:r>${mark('RangeEnd')}`)}`
  const said = '<w:comment w:id="4" w:author="Ben"><w:p><w:r><w:t>Both?</w:t></w:r></w:p></w:comment>'
  const { html, comments } = await withBody(body, {
    'word/numbering.xml': `<w:numbering>${list}<w:num w:numId="9"><w:abstractNumId w:val="9"/></w:num></w:numbering>`,
    'word/comments.xml': `<w:comments>${said}</w:comments>`,
  })
  const ins = (text: string) => `<ins class="tc-insert" data-author="Ann" data-ts="1000">${text}</ins>`
  expect(html).toBe(`<p>§ 1 Rent${ins('Due')}</p><p>${ins('§ 2 Due')}</p><p>§ 3 Term</p>`)
  expect(comments).toMatchObject([{ quote: '§ 2 Due\n§ 3 Term' }])
})

test('no words are lost in what stands around them', async () => {
  const said = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`
  const ruby = `<w:r><w:ruby><w:rubyPr/><w:rt>${said('kan')}</w:rt><w:rubyBase>${said('漢')}</w:rubyBase></w:ruby></w:r>`
  const choice = '<w:ddList><w:result w:val="1"/><w:listEntry w:val="small"/><w:listEntry w:val="large"/></w:ddList>'
  const field = `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${choice}</w:ffData></w:fldChar></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`
  const initial = `<w:p><w:pPr><w:framePr w:dropCap="drop"/></w:pPr><w:r><w:rPr><w:sz w:val="120"/></w:rPr><w:t>O</w:t></w:r></w:p>`
  const around = `<w:bdo w:val="ltr">${said('a')}</w:bdo><w:r><w:cr/></w:r><w:dir w:val="ltr">${said('b')}</w:dir>`
  const sign = '<w:r><w:rPr><w:rFonts w:ascii="Wingdings"/></w:rPr><w:t>\uf0fc</w:t></w:r>'
  const { html, notKept } = await withBody(
    `${initial}<w:p>${said('nce')}</w:p><w:p>${around}${ruby}${field}${sign}</w:p><w:altChunk r:id="rId1"/>`,
  )
  expect([html, notKept]).toEqual([
    '<p>Once</p><p>a<br>b漢(kan)large<span style="font-family: Wingdings">✓</span></p>',
    '1 embedded document',
  ])
})

test('tabs stay, and what a page here cannot place is named', async () => {
  expect(await xmlOf('<p>a\tb</p>')).toContain('<w:t xml:space="preserve">a</w:t><w:tab/>')
  const tabs = '<w:pPr><w:tabs><w:tab w:val="right" w:pos="9000"/></w:tabs></w:pPr>'
  const cells = '<w:tc><w:p/></w:tc>'
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="900"/></w:tblGrid><w:tr><w:trPr><w:trHeight w:val="2000"/></w:trPr>${cells}</w:tr></w:tbl>`
  const next = '<w:p><w:pPr><w:bidi/><w:pageBreakBefore w:val="0"/></w:pPr><w:r><w:br w:type="page"/><w:t>End</w:t></w:r></w:p>'
  const { html, notKept } = await withBody(`<w:p>${tabs}<w:r><w:t>Clay</w:t><w:tab/><w:t>40</w:t></w:r></w:p>${table}${next}`)
  expect(html).toBe('<p>Clay\t40</p><table><tr><td colwidth="60"><p></p></td></tr></table><p>End</p>')
  expect(notKept).toBe('1 tab stop, 1 table without lines, 1 row height, 1 paragraph from right to left, 1 page break')
})

test('words of a field that says its command beside them stay', async () => {
  const field = '<w:fldSimple w:instr=" CITATION a "><w:r><w:t>(Ann, 2008)</w:t></w:r></w:fldSimple>'
  expect((await withBody(`<w:p><w:r><w:t xml:space="preserve">So it is </w:t></w:r>${field}</w:p>`)).html).toBe(
    '<p>So it is (Ann, 2008)</p>',
  )
})

test('words that other programs highlight by their ground stay so, and white words on black can be read', async () => {
  const run = (fill: string) => `<w:r><w:rPr><w:shd w:val="clear" w:fill="${fill}"/></w:rPr><w:t>${fill}</w:t></w:r>`
  const { html } = await withBody(`<w:p>${['FFFF00', '000000', 'FFFFFF'].map(run).join('')}</w:p>`)
  expect(html).toBe('<p><mark data-color="#fdf0c4" style="background-color: #fdf0c4">FFFF00</mark>000000FFFFFF</p>')
})

test('grey patterns and the fonts of the theme stay', async () => {
  const cell = (shade: string) => `<w:tc><w:tcPr><w:shd ${shade}/></w:tcPr><w:p/></w:tc>`
  const shades = [
    'w:val="pct25" w:color="auto" w:fill="auto"',
    'w:val="clear" w:fill="FFFFFF"',
    'w:val="solid" w:color="FF0000" w:fill="auto"',
  ]
  const table = `<w:tbl><w:tblGrid/><w:tr>${shades.map(cell).join('')}</w:tr></w:tbl>`
  const run = '<w:p><w:r><w:rPr><w:rFonts w:asciiTheme="minorHAnsi"/></w:rPr><w:t>Fern</w:t></w:r></w:p>'
  const theme = '<a:theme><a:fontScheme><a:minorFont><a:latin typeface="Cambria"/></a:minorFont></a:fontScheme></a:theme>'
  const { html } = await withBody(run + table, { 'word/theme/theme1.xml': theme })
  expect(html).toBe(
    '<p><span style="font-family: Cambria">Fern</span></p><table><tr><td style="background-color: #bfbfbf"><p></p></td><td><p></p></td><td style="background-color: #ff0000"><p></p></td></tr></table>',
  )
})

test('a form of many narrow columns is as wide as its page', async () => {
  // Two rows whose cells end a little apart: 3 columns of 100, 8 and 500 pixels.
  const cell = (span: number) => `<w:tc><w:tcPr><w:gridSpan w:val="${span}"/></w:tcPr><w:p/></w:tc>`
  const grid = [1500, 120, 7500].map((width) => `<w:gridCol w:w="${width}"/>`).join('')
  const table = `<w:tbl><w:tblGrid>${grid}</w:tblGrid><w:tr>${cell(1)}${cell(2)}</w:tr><w:tr>${cell(2)}${cell(1)}</w:tr></w:tbl>`
  const { html } = await withBody(table)
  expect([...html.matchAll(/colwidth="([^"]+)"/g)].map(([, widths]) => widths)).toEqual(['108', '500', '108', '500'])
})

test('where the grid of a table only holds the place, its cells and its own width say how wide the columns are', async () => {
  const widthsOf = async (table: string, ...cells: string[]) => {
    const row = cells.map((width) => `<w:tc><w:tcPr><w:tcW ${width}/></w:tcPr><w:p/></w:tc>`).join('')
    const grid = '<w:gridCol w:w="100"/>'.repeat(cells.length)
    const { html } = await withBody(
      `<w:tbl><w:tblPr><w:tblW ${table}/></w:tblPr><w:tblGrid>${grid}</w:tblGrid><w:tr>${row}</w:tr></w:tbl><w:p/>`,
    )
    return [...html.matchAll(/colwidth="([^"]+)"/g)].map(([, width]) => Number(width))
  }
  const [open, full] = ['w:type="auto" w:w="100"', 'w:type="pct" w:w="100%"']
  expect(await widthsOf(open, 'w:type="dxa" w:w="1500"', 'w:type="dxa" w:w="4500"')).toEqual([100, 300])
  expect(await widthsOf('w:type="dxa" w:w="6000"', 'w:type="pct" w:w="25%"', 'w:type="pct" w:w="3750"')).toEqual([100, 300])
  expect(await widthsOf('w:type="dxa" w:w="6000"', open, open)).toEqual([200, 200])
  // As wide as the page, or as their words ask for.
  expect(await widthsOf(full, open, open)).toEqual([])
  expect(await widthsOf(open, open, open)).toEqual([])
})

test('a link to a heading finds it again', async () => {
  const html = await there('<h2 id="heading-1">Opening day</h2><p>See <a href="#heading-1">there</a> or <a href="#gone">nowhere</a></p>')
  expect(html).toBe('<h2>Opening day</h2><p>See <a href="#Opening%20day">there</a> or nowhere</p>')
})

test('comments have numbers of their own, apart from those of the footnotes', async () => {
  const said = (number: number) => `${commentMark(number, false)}said${commentMark(number, true)}`
  const html = `<p>${said(0)}<sup data-footnote="A"></sup> ${said(1)}<sup data-footnote="B"></sup></p>`
  const comments = ['Really?', 'Since when?'].map((line) => ({ author: 'Ann', createdAt: 0, lines: [line] }))
  const parts = unzipSync(await writeWord({ html, title: 'Plan', page: defaultPageSetup(), files: {}, comments }))
  const text = strFromU8(parts['word/document.xml'] ?? new Uint8Array())
  const numbers = [...text.matchAll(/<w:(?:footnote|comment)Reference w:id="(\d+)"/g)].map(([, id]) => id)
  expect([numbers.length, new Set(numbers).size]).toEqual([4, 4])
})

test('comments go along with their words, each once, and come back', async () => {
  const [start, end] = [commentMark(0, false), commentMark(0, true)]
  const comments = [
    {
      author: 'Ann',
      createdAt: 60_000,
      lines: ['Six or seven?'],
      replies: [{ author: 'Ben', createdAt: 120_000, lines: ['Seven.', 'Or so.'] }],
    },
  ]
  const html = `<p>Six <b>car${start}go</b> bikes${end}</p><p>${start}again${end}</p><pre>${start}x${commentMark(7, true)}</pre>`
  const file = await writeWord({ html, title: 'Plan', page: defaultPageSetup(), files: {}, comments })
  const read = await readWord(file, { takesComments: true })
  const place = { quote: 'go bikes', before: 'Six car', after: '\nagain\nx\n' }
  expect(read.comments).toEqual([
    { author: 'Ann', text: 'Six or seven?', time: 60_000, ...place },
    { author: 'Ben', text: 'Seven.\nOr so.', time: 120_000, parent: 0, ...place },
  ])
  expect(read.html).not.toMatch(/[\ue0c0\ue0c1]/)
  // The library writes no such thing for a comment without answers.
  const alone = [{ author: 'Ann', createdAt: 0, lines: ['Done?'], resolved: true }]
  const resolved = await readWord(await writeWord({ html, title: 'Plan', page: defaultPageSetup(), files: {}, comments: alone }), {
    takesComments: true,
  })
  expect(resolved.comments).toEqual([{ author: 'Ann', text: 'Done?', resolved: true, ...place }])
})
