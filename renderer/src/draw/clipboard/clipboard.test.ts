import { expect, test, vi } from 'vitest'
import { assetIdFor } from '../../../../shared/draw/doc/assets.ts'
import { solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawDocV2, DrawNode, DrawPathObject, DrawText } from '../../../../shared/draw/doc/types.ts'
import { rectanglePath } from '../../../../shared/draw/geometry/path.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { TestHand } from '../core/testStudio.ts'
import { fitText } from '../files/fitTexts.ts'
import { missingFonts } from '../files/missingFonts.ts'
import { drawSnippetBodyFromSelection, drawTarget, suggestSnippetName } from '../snippets/drawSnippets.ts'
import { copyDrawingSelection, cutDrawingSelection, pasteIntoDrawing } from './clipboard.ts'
import { pasteDrawingNodes } from './insert.ts'
import { boundsOfNodes, buildDrawingPayload, mergeDrawingAssets, parseDrawingPayload } from './payload.ts'
import { prepareOffer, preparePaste } from './prepare.ts'

const shape = (id: string, x = 0, more: Partial<DrawPathObject> = {}): DrawPathObject => {
  return { id, type: 'path', path: rectanglePath({ x, y: 0, w: 50, h: 50 }), fill: solid('#000000'), ...more }
}
function drawing(objects: DrawNode[], more: Partial<DrawDocV2> = {}): DrawDocV2 {
  const blank = seededDrawing(0, [800, 600])
  const layers = blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects }))
  return { ...blank, layers, activeLayerId: layers[0]?.id ?? '', ...more } as DrawDocV2
}
const open = (...objects: DrawNode[]) => new TestHand(drawing(objects))
const names = (hand: TestHand) => hand.objects.map((object) => (object.type === 'opaque' ? '' : object.name))

test('copied objects come back beside, in place, or next to what is selected', () => {
  const hand = open(shape('a', 0, { name: 'a' }), shape('b', 100, { name: 'b' }))
  const payload = parseDrawingPayload(JSON.parse(buildDrawingPayload(hand.studio.doc(), ['a'])?.json ?? ''))
  if (!payload) throw new Error('nothing was copied')
  const { artboard, bounds, ...parts } = payload
  const paste = (mode: Parameters<typeof pasteDrawingNodes>[2]) => {
    const made = pasteDrawingNodes(hand.studio, { ...parts, origin: { artboard, bounds } }, mode)
    if ('error' in made) return made.error
    hand.studio.history.commit(made.doc, mode)
    hand.studio.select(made.ids)
    return hand.boxes.at(-1)?.slice(0, 2)
  }
  expect(paste('inPlace')).toEqual([0, 0])
  expect(paste('paste')).toEqual([375, 275])
  // Not exactly over the one before.
  expect(paste('paste')).toEqual([395, 295])
  hand.studio.select(['a'])
  paste('front')
  expect(names(hand).slice(0, 3)).toEqual(['a', 'a', 'b'])
  expect(new Set(hand.objects.map(({ id }) => id)).size).toBe(hand.objects.length)
  const { doc } = hand.studio.get()
  hand.studio.set({ doc: { ...doc, layers: doc.layers.map((layer) => ({ ...layer, visible: false })) } })
  expect(paste('inPlace')).toContain('the layer is hidden.')
})

test('a stored picture that is copied in another editor comes inside the drawing', async () => {
  vi.stubGlobal('fetch', async () => new Response(new Blob(['x'], { type: 'image/jpeg' }), { headers: { 'content-type': 'image/jpeg' } }))
  vi.stubGlobal(
    'Image',
    class {
      naturalWidth = 2400
      naturalHeight = 1600
      onload = () => {}
      set src(_: string) {
        queueMicrotask(() => this.onload())
      }
    },
  )
  const offer = (src: string) => ({ forms: [{ kind: 'image' as const, value: { src }, lossy: [] }] })
  const { studio } = open()
  const made = await prepareOffer(studio, offer('zv-file://photo-12345'))
  expect(made).toMatchObject({ nodes: [{ type: 'image', w: 1200, h: 800 }] })
  expect('assets' in made && Object.values(made.assets)).toMatchObject([{ dataUrl: expect.stringMatching(/^data:image\/jpeg;base64,/) }])
  expect(await prepareOffer(studio, offer('https://example.org/a.jpg'))).toHaveProperty('error')
  vi.unstubAllGlobals()
})

test('an undo right after a copy and a paste takes back the paste', () => {
  const hand = open()
  hand.studio.history.commit(drawing([shape('a')]), 'Rectangle')
  hand.studio.select(['a'])
  // The picture for other programs is never done here.
  void copyDrawingSelection(hand.studio)
  void pasteIntoDrawing(hand.studio, 'paste')
  expect(hand.labels).toEqual(['Rectangle', 'Paste'])
  hand.studio.history.undo()
  expect(hand.objects.map(({ id }) => id)).toEqual(['a'])
})

test('an undo right after a cut waits for it and takes back the cut alone', async () => {
  const written = Promise.withResolvers<{ ok: true }>()
  answerCalls({ draw: { clipboardWrite: () => written.promise } })
  const hand = open(shape('a'))
  hand.studio.select(['a'])
  hand.key('ArrowRight')
  void cutDrawingSelection(hand.studio)
  hand.key('z', { ctrlKey: true })
  await expect.poll(() => hand.studio.get().busy).toBe('Copying…')
  await new Promise((done) => setTimeout(done))
  written.resolve({ ok: true })
  await hand.studio.settle()
  await expect.poll(() => hand.studio.get().future.map(({ label }) => label)).toEqual(['Cut'])
  expect([hand.boxes, hand.labels]).toEqual([[[1, 0, 50, 50]], ['Move']])
})

test('pictures and colours that are there already are used again', () => {
  const dataUrl = 'data:image/png;base64,AAAA'
  const swatch = (id: string, name: string, color: string) => ({ id, name, color })
  const doc = drawing([], { swatches: [swatch('s1', 'Sea', '#0000FF'), swatch('s2', 'Sun', '#ffff00')] })
  const nodes: DrawNode[] = [
    { id: 'i', type: 'image', x: 0, y: 0, w: 9, h: 9, assetId: 'foreign' },
    shape('p', 0, { fill: { type: 'swatch', id: 's2' } }),
    shape('q', 0, { fill: { type: 'swatch', id: 'other' } }),
  ]
  const swatches = [swatch('s2', 'Sand', '#c2b280'), swatch('other', 'Sea', '#0000ff')]
  const merged = mergeDrawingAssets(doc, { nodes, assets: { foreign: { mime: 'image/png', dataUrl } }, swatches })
  expect(merged.nodes[0]).toMatchObject({ assetId: assetIdFor(dataUrl) })
  expect(merged.doc.swatches.map(({ name }) => name)).toEqual(['Sea', 'Sun', 'Sand'])
  expect(merged.nodes[1]).toMatchObject({ fill: { id: merged.doc.swatches[2]?.id } })
  expect(merged.nodes[2]).toMatchObject({ fill: { id: 's1' } })
})

test('the richest form that can be read is pasted', async () => {
  const { studio } = open()
  const newer = JSON.stringify({ kind: 'ombrix-draw', version: 1, nodes: [{ id: 'x', type: 'hologram' }] })
  expect(await preparePaste(studio, { native: newer, text: 'a' })).toEqual({
    error: 'Everything on the clipboard was made in a newer OmbrixDraw; update to paste it.',
  })
  expect(await preparePaste(studio, { text: ' Two\r\nlines ' })).toMatchObject({ nodes: [{ type: 'text', text: ' Two\nlines' }] })
  const image = { dataUrl: 'data:image/png;base64,AAAA', w: 2400, h: 1200 }
  expect(await preparePaste(studio, { image, text: 'beside it' })).toMatchObject({ nodes: [{ type: 'image', w: 1200, h: 600 }] })
  const files = [{ name: 'art.eps', mimeType: '', bytes: new Uint8Array([1]) }]
  const skippedFiles = [{ name: 'big.png', reason: 'larger than 40 MB' }]
  expect(await preparePaste(studio, { files, skippedFiles })).toEqual({
    error: expect.stringMatching(/^art\.eps: EPS needs .* big\.png was not read: larger than 40 MB\.$/),
  })
  expect(await preparePaste(studio, {})).toEqual({ error: 'Nothing on the clipboard can be pasted into a drawing.' })
})

test('a piece is kept from its corner on and comes back as objects of its own', async () => {
  const hand = open(shape('a', 200, { name: ' Logo ' }))
  const body = drawSnippetBodyFromSelection(hand.studio.doc(), ['a'])
  if (!body) throw new Error('nothing was kept')
  expect([suggestSnippetName(body), boundsOfNodes(body.objects as DrawNode[])]).toEqual(['Logo', { x: 0, y: 0, w: 50, h: 50 }])
  expect(await drawTarget(hand.studio).insert(body)).toBe(true)
  expect(hand.boxes).toEqual([
    [200, 0, 50, 50],
    [375, 275, 50, 50],
  ])
  expect(hand.labels.at(-1)).toBe('Insert snippet')
  const newer = { ...body, objects: [...body.objects, { id: 'x', type: 'hologram' }] }
  expect(await drawTarget(hand.studio).insert(newer)).toEqual({ lossy: ['1 object made in a newer OmbrixDraw was left out.'] })
})

test('a longer line than was guessed makes its text wider, and leaves the words in their place', () => {
  const text: DrawText = {
    id: 't',
    type: 'text',
    x: 0,
    y: 0,
    w: 40,
    text: 'abcdefgh',
    lines: ['abcdefgh'],
    fontSize: 10,
    fill: solid('#000000'),
  }
  const measure = (line: string) => line.length * 10
  expect(fitText(text, measure)).toMatchObject({ x: 0, w: 81 })
  expect(fitText({ ...text, align: 'center' }, measure)).toMatchObject({ x: -20.5, w: 81 })
  const turned = fitText({ ...text, rotation: 90 }, measure)
  // Turned about the middle of its top edge, the first letter stands above it.
  expect([turned.x + turned.w / 2, turned.y - turned.w / 2].map(Math.round)).toEqual([20, -20])
})

test('fonts that are not on this computer are named', async () => {
  const text = (id: string, fontFamily: string): DrawNode => {
    return { id, type: 'text', x: 0, y: 0, w: 90, text: 'a', fontSize: 10, fill: { type: 'none' }, fontFamily }
  }
  const nodes: DrawNode[] = [
    text('a', "'Myriad Pro', serif"),
    { id: 'g', type: 'group', children: [text('b', 'Verdana'), text('c', 'serif')] },
  ]
  const widths: Record<string, number> = { Verdana: 30, monospace: 20, serif: 10 }
  const measure = (_: string, font: string) => widths[Object.keys(widths).find((name) => font.includes(name)) ?? ''] ?? 0
  expect(await missingFonts(nodes, measure)).toEqual(['Myriad Pro'])
})
