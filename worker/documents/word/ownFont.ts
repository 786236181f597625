// The font of our documents travels inside the Word file: elsewhere few have it, and with another one all pages break at other places.
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { inflateSync } from 'node:zlib'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { PAPER_FONT } from '../../../shared/writing/paperLook.ts'

const { resolve } = createRequire(import.meta.url)
const FACES = [
  ['embedRegular', '400-normal'],
  ['embedBold', '700-normal'],
  ['embedItalic', '400-italic'],
  ['embedBoldItalic', '700-italic'],
] as const

const WOFF = { header: 44, row: 20 }
const SFNT = { header: 12, row: 16 }
const padded = (length: number) => (length + 3) & ~3

/** The packed font of web pages as the plain one that office programs read. */
function unpackFont(woff: Buffer): Buffer {
  const count = woff.readUInt16BE(12)
  const tables = Array.from({ length: count }, (_, at) => {
    const row = WOFF.header + at * WOFF.row
    const [from, packed, length] = [4, 8, 12].map((offset) => woff.readUInt32BE(row + offset)) as [number, number, number]
    const bytes = woff.subarray(from, from + packed)
    return { tag: woff.subarray(row, row + 4), sum: woff.readUInt32BE(row + 16), bytes: packed < length ? inflateSync(bytes) : bytes }
  })
  const head = Buffer.alloc(SFNT.header + count * SFNT.row)
  const power = 2 ** Math.floor(Math.log2(count))
  head.writeUInt32BE(woff.readUInt32BE(4), 0)
  for (const [at, value] of [count, power * 16, Math.log2(power), (count - power) * 16].entries()) head.writeUInt16BE(value, 4 + 2 * at)
  let place = head.length
  const parts: Uint8Array[] = [head]
  for (const [at, { tag, sum, bytes }] of tables.entries()) {
    const row = SFNT.header + at * SFNT.row
    tag.copy(head, row)
    head.writeUInt32BE(sum, row + 4)
    head.writeUInt32BE(place, row + 8)
    head.writeUInt32BE(bytes.length, row + 12)
    parts.push(bytes, Buffer.alloc(padded(bytes.length) - bytes.length))
    place += padded(bytes.length)
  }
  return Buffer.concat(parts)
}

/** The format wants the first 32 bytes mixed with the key that stands beside the font. */
function mix(font: Buffer, key: string): Uint8Array<ArrayBuffer> {
  const bytes = Buffer.from(key.replaceAll('-', ''), 'hex').reverse()
  const mixed = new Uint8Array(font)
  for (let at = 0; at < 32; at++) mixed[at] = (mixed[at] ?? 0) ^ (bytes[at % 16] ?? 0)
  return mixed
}

const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const MAIN = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'

export async function withOwnFont(file: Uint8Array): Promise<Uint8Array> {
  const parts = unzipSync(file)
  const text = strFromU8(parts['word/document.xml'] ?? new Uint8Array())
  const used = FACES.filter(([name]) => !name.includes('Italic') || text.includes('<w:i/>'))
  const relations: string[] = []
  const rows: string[] = []
  for (const [at, [name, face]] of used.entries()) {
    const key = randomUUID().toUpperCase()
    const font = unpackFont(await readFile(resolve(`@fontsource/inter/files/inter-latin-${face}.woff`)))
    parts[`word/fonts/font${at + 1}.odttf`] = mix(font, key)
    relations.push(`<Relationship Id="rId${at + 1}" Type="${RELATIONS}/font" Target="fonts/font${at + 1}.odttf"/>`)
    rows.push(`<w:${name} r:id="rId${at + 1}" w:fontKey="{${key}}"/>`)
  }
  const look = '<w:altName w:val="Arial"/><w:family w:val="swiss"/><w:pitch w:val="variable"/>'
  parts['word/fontTable.xml'] = strToU8(
    `${XML}<w:fonts xmlns:w="${MAIN}" xmlns:r="${RELATIONS}"><w:font w:name="${PAPER_FONT}">${look}${rows.join('')}</w:font></w:fonts>`,
  )
  parts['word/_rels/fontTable.xml.rels'] = strToU8(
    `${XML}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${relations.join('')}</Relationships>`,
  )
  const change = (name: string, from: string, to: string) => {
    const part = strFromU8(parts[name] ?? new Uint8Array())
    parts[name] = strToU8(part.replace(from, to))
  }
  const type = '<Default Extension="odttf" ContentType="application/vnd.openxmlformats-officedocument.obfuscatedFont"/>'
  change('[Content_Types].xml', '</Types>', `${type}</Types>`)
  change('word/settings.xml', '<w:displayBackgroundShape/>', '<w:displayBackgroundShape/><w:embedTrueTypeFonts/>')
  return zipSync(parts)
}
