import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { fetchImageDataUrl, generateImage, generateImageToFile, removeBackground, searchStockPhotos } from './pictures.ts'

const png = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
let workspace: TestDatabase
const answer = vi.fn<(address: string, request: RequestInit) => Response>()
beforeEach(() => {
  workspace = openTestDatabase()
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => answer(address, request))
  for (const name of ['OPENAI', 'PEXELS', 'REMOVEBG']) vi.stubEnv(`${name}_API_KEY`, 'sk-secret-9')
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  answer.mockReset()
  workspace.end()
})

test.each([
  [1300, 1000, '1536x1024'],
  [1200, 1000, '1024x1024'],
  [800, 1000, '1024x1536'],
])('a picture of %i by %i is asked for as %s', async (width, height, size) => {
  answer.mockReturnValue(Response.json({ data: [{ b64_json: png }] }))
  expect(await generateImage({ prompt: ' a kiln ', width, height })).toEqual({ ok: true, dataUrl: `data:image/png;base64,${png}` })
  expect(JSON.parse(String(answer.mock.lastCall?.[1].body))).toMatchObject({ prompt: 'a kiln', size })
})

test('a made picture is kept as a file that its words name', async () => {
  answer.mockImplementation(() => Response.json({ data: [{ b64_json: png }] }))
  expect(await generateImageToFile({ prompt: 'A kiln, at night!' })).toMatchObject({ ok: true, originalName: 'a-kiln-at-night.png' })
  expect(await generateImageToFile({ prompt: '???' })).toMatchObject({ ok: true, originalName: 'generated-image.png' })
})

test('what went wrong is said, without the key', async () => {
  answer.mockReturnValueOnce(new Response('', { status: 401 }))
  expect(await generateImage({ prompt: 'x' })).toMatchObject({ ok: false, needsKey: true })
  answer.mockReturnValueOnce(new Response('no credit\n on sk-secret-9', { status: 402 }))
  const refusal = await generateImage({ prompt: 'x' })
  expect(refusal).toMatchObject({ ok: false, error: expect.stringContaining('Image generation failed (402): no credit on ') })
  expect(JSON.stringify(refusal)).not.toContain('secret')
  expect(await removeBackground({ dataUrl: 'https://example.org/a.png' })).toMatchObject({ ok: false })
  expect(answer).toHaveBeenCalledTimes(2)
})

test('photos without sizes come with empty addresses', async () => {
  answer.mockReturnValue(Response.json({ photos: [{ id: 7, src: { small: 's', original: 'o' }, alt: null }] }))
  const photos = [{ id: '7', thumb: 's', full: 'o', alt: '', photographer: '' }]
  expect(await searchStockPhotos({ query: 'sky', perPage: 200 })).toEqual({ ok: true, photos })
  expect(answer.mock.lastCall?.[0]).toContain('per_page=80')
})

test.each([
  [undefined, 'That is not the web address (http or https) of a picture.'],
  ['kiln', 'That is not the web address (http or https) of a picture.'],
  ['https://nowhere.invalid/kiln.png', 'nowhere.invalid could not be reached.'],
])('a picture cannot be had from %s', async (url, error) => {
  expect(await fetchImageDataUrl({ url: url as string })).toEqual({ ok: false, error })
})
