/*
 * Checks the tolerant XML reader with damaged, packed and oversized input. The parsing cases
 * flatten the tree into one string with `short`, so that structure, attributes and text are
 * compared at once. Parser and payload decoder report trouble by appending to a list the caller
 * passes in, so most cases check that list beside the result. Payloads are packed here with the
 * same library that unpacks them.
 */
import { deflateSync, strToU8 } from 'fflate'
import { describe, expect, test } from 'vitest'
import { decodeDiagramPayload, decodeXmlEntities, findElement, fullText, parseLooseXml, type XmlElement } from './xml.ts'

/** The tree in short: name, attributes, text and children. */
const short = ({ name, attrs, text, children }: XmlElement): string =>
  `${name}${[...attrs].map(([key, value]) => ` ${key}=${value}`).join('')}(${text}${children.map(short).join('')})`

describe('reads', () => {
  test.each([
    ['elements left open inside a closed one', '<a><b></a>', 'a(b())', []],
    ['a stray closing tag', '<a></b></a>', 'a()', ['XML: unexpected closing tag </b>']],
    ['open ends', '<a><b>', 'a(b())', ['XML: 2 element(s) were not closed']],
    ['text around a comment', '<a>x<!-- > --><?p <z>?>y</a>', 'a(xy)', []],
    ['a CDATA section', '<a><![CDATA[a &amp; <b>]]></a>', 'a(a &amp; <b>)', []],
    ['attributes of every form', `<a w=12 h='1"' x = "&lt;" hidden/>`, 'a w=12 h=1" x=< hidden=()', []],
    ['a lone "<"', '<a>1 < 2</a>', 'a(1 < 2)', []],
    ['a document type with declarations', '<!DOCTYPE a [<!ENTITY b "<c>"> ]><a>&b;</a>', 'a(&b;)', []],
    ['an unfinished value', '<a b="c', 'a b=c()', ['XML: 1 element(s) were not closed']],
  ])('%s', (_, text, tree, problems) => {
    // A fresh list for each case, since the parser appends to whatever it is given.
    const warnings: string[] = []
    // The `#root` element is left out by starting from its children.
    expect(parseLooseXml(text, warnings).children.map(short).join('')).toBe(tree)
    expect(warnings).toEqual(problems)
  })
})

test('references are decoded once', () => {
  // One pass only: `&amp;lt;` becomes `&lt;` and is not read again. 1114112 is 0x110000, one above
  // the last code point, so that reference stays as written, like the unknown `&foo;`.
  expect(decodeXmlEntities('&#x41;&#65;&AMP;&foo;&amp;lt;&#1114112;')).toBe('AA&&foo;&lt;&#1114112;')
})

test('elements are found in document order', () => {
  const root = parseLooseXml('<a><c n="1"><b n="2"/></c><b n="3"/></a>')
  // The nested `b` comes first because `c` is followed down before its sibling; a search level by
  // level would give 3.
  expect(findElement(root, 'b')?.attrs.get('n')).toBe('2')
  expect(findElement(root, 'x')).toBeUndefined()
})

test('text is read through all elements in order', () => {
  // The text of `t` is stored in one piece, and `at` tells where each child cuts it: the two `f`
  // stand at 5 and 9, which gives "Page ", then " of ", then ".".
  expect(fullText(parseLooseXml('<t><cp/>Page <f>1<b/></f> of <f>2</f>.</t>'))).toBe('Page 1 of 2.')
})

const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString('base64')
/**
 * `deflateSync` writes raw DEFLATE without a zlib header, the form `Inflate` expects.
 */
const packed = (text: string) => base64(deflateSync(strToU8(text)))

describe('page payloads', () => {
  test.each([
    ['plain', ' <mx/> ', '<mx/>'],
    ['percent-encoded', '%3cmx%2F%3E', '<mx/>'],
    ['compressed and percent-encoded', packed(encodeURIComponent('<mx a="ü"/>')), '<mx a="ü"/>'],
    ['compressed only', packed('<mx a="ü"/>'), '<mx a="ü"/>'],
    [
      'broken over lines, in the other alphabet',
      packed('<mx a="?>?>?>ü"/>')
        .replace(/(.{7})/g, '$1\n')
        .replace(/\+/g, '-')
        .replace(/\//g, '_'),
      '<mx a="?>?>?>ü"/>',
    ],
    ['empty', '  ', undefined],
  ])('%s', (_, payload, xml) => {
    const warnings: string[] = []
    expect(decodeDiagramPayload(payload, warnings, 'P')).toBe(xml)
    // Holds for the empty payload too: undefined without a warning means there was nothing to
    // read.
    expect(warnings).toEqual([])
  })

  test.each([
    ['no compressed data', '////////', /^P: could not decompress the diagram \(.+\)$/],
    ['a broken percent sequence', '%3Cmx%ZZ', /could not decompress/],
    ['a bomb', base64(deflateSync(new Uint8Array(70 * 1024 * 1024))), /more than 64 MB/],
  ])('%s is refused in one sentence', (_, payload, sentence) => {
    const warnings: string[] = []
    expect(decodeDiagramPayload(payload, warnings, 'P')).toBeUndefined()
    // Exactly one sentence, so a failure is neither silent nor reported twice.
    expect(warnings).toEqual([expect.stringMatching(sentence)])
  })
})

test('hostile text costs neither time nor depth', () => {
  for (const text of [
    '<a>'.repeat(300_000),
    '<a>'.repeat(500) + '</b>'.repeat(300_000),
    '<'.repeat(300_000),
    '<a b='.repeat(100_000),
    '&'.repeat(300_000),
  ]) {
    const warnings: string[] = []
    // No element has this name, so the search has to walk the whole tree.
    findElement(parseLooseXml(text, warnings), 'none')
    // `warn` stops at 201 entries: 200 sentences and the one saying there were more. The 300,000
    // stray closing tags reach that end.
    expect(warnings.length).toBeLessThanOrEqual(202)
  }
}, 60_000)
