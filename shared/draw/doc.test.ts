import { expect, test } from 'vitest'
import { assetIdFor, isDrawImageSrc, normAssets, provideSha256, sha256Hex } from './doc/assets.ts'
import { base64ToBytes, bytesToBase64 } from './doc/base64.ts'
import { drawingPieces } from './doc/bodyText.ts'
import { isSafeCssColor, safeCssColor } from './doc/colours.ts'
import { drawDocCompatibility, refusesDrawDocOverwrite, v1Blocker, v2ToV1 } from './doc/compatibility.ts'
import { normalizeDrawDoc } from './doc/normalise.ts'
import { blankDrawBody, DRAW_SIZES, normalizeDrawBody, v1ToV2 } from './doc/olderBody.ts'
import { imageDimensions, sniffImageType } from './doc/pictureFiles.ts'
import type { DrawDocV2, DrawNode } from './doc/types.ts'
import { seededDrawing, seededRandom } from './seededDrawing.ts'

const PICTURE = 'data:image/png;base64,iVBORw0KGgo='
const path = {
  subpaths: [
    {
      closed: true,
      nodes: [
        { x: 0, y: 0 },
        { x: 9, y: 0, inX: 1 },
      ],
    },
  ],
}
const older = {
  width: 800,
  layers: [
    {
      name: 'Art',
      objects: [{ id: 'a', path }, { type: 'image', src: PICTURE, w: 4 }, { type: 'image', src: PICTURE }, { type: 'group' }],
    },
    { kind: 'raster', src: PICTURE, opacity: 3 },
    null,
  ],
}

test('whatever is stored becomes a whole drawing, and reading it again changes nothing', () => {
  const blank = { schemaVersion: 2, minWriterVersion: 2, swatches: [], guides: [], settings: {}, assets: {} }
  for (const raw of [null, [], 7, {}, 'x'])
    expect(normalizeDrawDoc(raw)).toMatchObject({
      ...blank,
      artboards: [{ id: 'artboard-1', name: 'Artboard 1', x: 0, y: 0, w: 1920, h: 1080, background: { type: 'solid', color: '#ffffff' } }],
      activeArtboardId: 'artboard-1',
      layers: [{ name: 'Layer 1', kind: 'vector', objects: [] }],
    })
  const strange = {
    schemaVersion: 2,
    minWriterVersion: 2.7,
    later: { kept: true },
    artboards: [null, { w: 5, h: '300', mood: 'calm' }, { w: 100.5, h: 20_000 }],
    layers: [
      null,
      {
        name: '',
        frame: 4,
        newer: 1,
        objects: [{ id: 'a b', path, x: 5, blend: 'no', halo: [1] }, { path: {} }, { type: 'spiral', turns: 3 }],
      },
      { kind: 'raster', src: PICTURE, frame: { x: 10.4, y: -3.5, w: 640, h: 480 } },
      { kind: 'raster', frame: { x: 0, y: 0, w: 0, h: 9 } },
    ],
    activeLayerId: 'nobody',
    swatches: [{ color: 'url(#a)' }, { name: 'n'.repeat(300), color: ' #ABC ' }],
    guides: [
      { axis: 'z', at: 1 },
      { axis: 'y', at: 4 },
    ],
    settings: { snap: { tolerance: -1 }, grid: { size: 8, subdivisions: 0 }, other: 1 },
  }
  const doc = normalizeDrawDoc(strange)
  expect(doc).toMatchObject({
    later: { kept: true },
    minWriterVersion: 2,
    artboards: [
      { name: 'Artboard 2', w: 16, h: 1080, mood: 'calm' },
      { w: 101, h: 12_000 },
    ],
    layers: [
      { name: 'Layer 1', kind: 'vector' },
      {
        name: 'Layer 2',
        newer: 1,
        objects: [
          { x: 5, blend: 'normal', halo: [1] },
          { type: 'opaque', originalType: 'spiral', raw: { turns: 3 } },
        ],
      },
      { frame: { x: 10, y: -3, w: 640, h: 480 }, assetId: assetIdFor(PICTURE) },
      { kind: 'raster' },
    ],
    swatches: [{ name: 'n'.repeat(200), color: '#ABC' }],
    guides: [{ axis: 'y', at: 4 }],
    settings: { snap: {}, grid: { size: 8, subdivisions: 1 } },
  })
  expect(doc.activeLayerId).toBe(doc.layers.at(-1)?.id)
  expect('frame' in (doc.layers[3] ?? {})).toBe(false)
  const stored = JSON.parse(JSON.stringify(doc))
  expect(normalizeDrawDoc(stored)).toEqual(stored)
  const large = JSON.parse(JSON.stringify(seededDrawing(300)))
  expect(normalizeDrawDoc(large)).toEqual(large)
})

test('an older drawing comes back from the newer form as it was', () => {
  const bodies = [normalizeDrawBody(older), ...DRAW_SIZES.map(blankDrawBody), normalizeDrawBody({ dpi: 300, background: { type: 'none' } })]
  for (const body of bodies) {
    const doc = v1ToV2(body)
    expect(v1Blocker(doc)).toBe(
      body.layers.some((layer) => layer.kind === 'vector' && layer.objects.some(({ type }) => type === 'opaque')) ? 'a opaque' : undefined,
    )
    if (!v1Blocker(doc)) expect(normalizeDrawBody(JSON.parse(JSON.stringify(v2ToV1(doc))))).toEqual(body)
  }
  const doc = v1ToV2(normalizeDrawBody({ ...older, layers: older.layers.slice(1) }))
  expect([Object.keys(doc.assets).length, doc.layers[0]]).toMatchObject([1, { assetId: assetIdFor(PICTURE) }])
  const [board] = doc.artboards
  const rows: [object, string | undefined][] = [
    [{}, undefined],
    [{ swatches: [{ id: 's', name: '', color: 'red' }] }, 'swatches'],
    [{ artboards: [{ ...board, x: 10 }] }, 'an artboard that is not at the origin'],
    [{ artboards: [{ ...board, name: 'Front' }] }, 'a named artboard'],
    [{ artboards: [board, board] }, '2 artboards'],
    [{ settings: { units: 'mm' } }, 'the "units" setting'],
    [{ later: 1 }, 'document field "later"'],
    [{ layers: [{ ...doc.layers[0], frame: { x: 0, y: 0, w: 1, h: 1 } }] }, 'layer field "frame"'],
  ]
  for (const [change, phrase] of rows) expect(v1Blocker({ ...doc, ...change })).toBe(phrase)
  expect(() => v2ToV1({ ...doc, guides: [{ id: 'g', axis: 'x', at: 1 }] })).toThrow('older format: it has guides.')
})

test('what a newer release wrote is only looked at, and never written over', () => {
  const inLayer = (...objects: unknown[]) => ({ schemaVersion: 2, layers: [{ objects }] })
  let deep: unknown = { type: 'path' }
  for (let level = 0; level < 65; level++) deep = { type: 'group', children: [deep] }
  const rows: [unknown, readonly string[]][] = [
    [null, []],
    [{ schemaVersion: 3 }, ['newer-schema']],
    [{ schemaVersion: 2, minWriterVersion: 2.9 }, []],
    [{ schemaVersion: 2, minWriterVersion: 3 }, ['newer-schema']],
    [{ layers: [{ objects: [{ type: 'group' }] }] }, ['unknown-objects']],
    [inLayer({ type: 'group' }), []],
    [inLayer(deep), ['unknown-objects']],
    [{ ...inLayer(), layers: [{ kind: 'video' }] }, ['unknown-layers']],
  ]
  for (const [body, reasons] of rows) expect(drawDocCompatibility(body).reasons, JSON.stringify(body)?.slice(0, 80)).toEqual(reasons)
  const strange = inLayer({ type: 'group', children: [{ type: 'T' }] }, { type: 'T' }, { appearance: { effects: [{ kind: 'K' }] } })
  expect(drawDocCompatibility(strange)).toMatchObject({ unknownTypes: ['T', 'effect:K'], unknownCount: 3 })
  expect([
    refusesDrawDocOverwrite(strange, inLayer()),
    refusesDrawDocOverwrite(strange, strange),
    refusesDrawDocOverwrite({}, strange),
  ]).toEqual([true, false, false])
})

test('the pieces of a drawing say what its JSON says, however it was changed since the last ones, and most of them stay', () => {
  const text = (doc: DrawDocV2) => Buffer.concat(drawingPieces(doc)).toString()
  for (const doc of [normalizeDrawDoc(older), normalizeDrawDoc({ schemaVersion: 2, 'ä "': 'ö' })])
    expect(text(doc)).toBe(JSON.stringify(doc))
  const random = seededRandom(5)
  let doc = seededDrawing(400)
  const [first] = doc.layers
  const children = first?.kind === 'vector' ? first.objects : []
  const group = (id: string, count: number): DrawNode => ({
    id,
    type: 'group',
    children: children.slice(0, count).map((child) => ({ ...child })),
  })
  for (let step = 0; step < 40; step++) {
    const layers = doc.layers.map((layer) => {
      if (layer.kind !== 'vector') return layer
      const objects = [...layer.objects]
      const at = Math.floor(random() * objects.length)
      const object = objects[at] as DrawNode
      if (step % 4 === 0) objects[at] = { ...object, later: 'ä'.repeat(1 + 400 * random()) } as unknown as DrawNode
      else if (step % 4 === 1) objects.splice(at, 1)
      else if (step % 4 === 2) objects.splice(at, 0, group(`g${step}`, 90 * random()))
      else objects.push(...objects.splice(at, 3))
      return { ...layer, objects }
    })
    doc = { ...doc, layers }
    expect(text(doc) === JSON.stringify(doc), `step ${step}`).toBe(true)
  }
  const before = new Set(drawingPieces(doc).map(({ buffer }) => buffer))
  const [layer, ...others] = doc.layers
  if (layer?.kind !== 'vector') throw new Error('The first layer has no objects.')
  const [object, ...rest] = layer.objects
  const pieces = drawingPieces({
    ...doc,
    layers: [{ ...layer, objects: [{ ...object, later: 'new' } as unknown as DrawNode, ...rest] }, ...others],
  })
  expect(pieces.filter((piece) => !before.has(piece.buffer)).reduce((sum, { length }) => sum + length, 0)).toBeLessThan(60_000)
})

test('colours and pictures are only what they say they are', () => {
  for (const colour of ['#abc', '#AABBCCDD', 'tomato', 'rgb(1 2 3 / 50%)', 'color(display-p3 1 0 0)'])
    expect(isSafeCssColor(colour), colour).toBe(true)
  for (const colour of ['#ab', 'url(#a)', 'red;x', 'rgb(url(a))', 'a'.repeat(129), 7])
    expect(safeCssColor(colour, 'no'), String(colour)).toBe('no')
  for (const [src, isFine] of [
    ['DATA:IMAGE/PNG;base64,', true],
    ['data:image/tiff;base64,', false],
    ['https://a.b/c.png', false],
  ] as const)
    expect(isDrawImageSrc(src)).toBe(isFine)
  expect(normAssets({ 'a.b': { dataUrl: PICTURE }, ok: { dataUrl: PICTURE, mime: 'a b', w: 4 } })).toEqual({
    ok: { dataUrl: PICTURE, mime: 'application/octet-stream' },
  })
  expect(sha256Hex('abc')).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad')
  provideSha256(sha256Hex)
  const bytes = Uint8Array.from({ length: 20_000 }, (_, at) => (at * 7) % 256)
  expect(base64ToBytes(bytesToBase64(bytes))).toEqual(bytes)
  expect([base64ToBytes('QQ'), base64ToBytes('QQ='), base64ToBytes('QQQQQ'), base64ToBytes('Q=QQ')]).toEqual([
    Uint8Array.of(65),
    Uint8Array.of(65),
    undefined,
    undefined,
  ])
})

test('the kind and the size of a picture are read from its first bytes', () => {
  const text = (words: string) => new TextEncoder().encode(words)
  const jpeg = (units: number, density: number) =>
    Uint8Array.of(
      ...[0xff, 0xd8, 0xff, 0xe0, 0, 16, ...text('JFIF\0'), 1, 1, units, density >> 8, density & 255, 0, 1, 0, 0],
      ...[0xff, 0xc0, 0, 11, 8, 0x0b, 0xb8, 0x0f, 0xa0, 1, 1, 0x11, 0],
    )
  const bmp = new Uint8Array(54)
  bmp.set(text('BM'))
  new DataView(bmp.buffer).setUint32(14, 40, true)
  new DataView(bmp.buffer).setInt32(18, 30, true)
  new DataView(bmp.buffer).setInt32(22, -20, true)
  expect([sniffImageType(jpeg(1, 72)), imageDimensions(jpeg(1, 72), 'jpeg')]).toEqual(['jpeg', { w: 4000, h: 3000, ppi: 72 }])
  expect(imageDimensions(jpeg(2, 118), 'jpeg')?.ppi).toBeCloseTo(299.72)
  expect([sniffImageType(bmp), imageDimensions(bmp, 'bmp')]).toEqual(['bmp', { w: 30, h: 20 }])
  const rows: [Uint8Array, string, string | undefined][] = [
    [text('\uFEFF<?xml version="1.0"?><!-- a --><!DOCTYPE svg><svg >'), '', 'svg'],
    [Uint8Array.of(0x1f, 0x8b), 'A.SVGZ', 'svgz'],
    [Uint8Array.of(0x1f, 0x8b), 'a.gz', undefined],
    [text('\n%PDF-1.7'), '', 'pdf'],
    [text('<html><svg></svg>'), '', undefined],
  ]
  for (const [bytes, name, type] of rows) expect(sniffImageType(bytes, name)).toBe(type)
  expect(imageDimensions(Uint8Array.of(0x89, 0x50), 'png')).toBeUndefined()
})
