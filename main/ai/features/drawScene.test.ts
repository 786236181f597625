import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { generateDrawScene } from './drawScene.ts'

let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
})
afterAll(() => workspace.end())

test('a reply that cannot be drawn is asked for once more', async () => {
  const request = { prompt: ' A kiln ', width: 800, height: 600, palette: ['#112233'] }
  const client = answerWith([
    '{"items": []}',
    '{"name": "Kiln", "items": [{"shape": {"kind": "ellipse", "cx": 5, "cy": 5, "rx": 4, "ry": 4}}]}',
  ])
  try {
    expect(await generateDrawScene(request)).toMatchObject({ ok: true, scene: { name: 'Kiln', items: [{}] }, problems: [] })
    expect(client.bodies.map(({ system }) => String(system).includes('Your previous reply could not be used'))).toEqual([false, true])
    expect(String(client.bodies[0]?.system)).toContain('Prefer these colours')
  } finally {
    client.end()
  }
  const again = answerWith(['no', 'no'])
  try {
    const error = 'The model did not return art this app can draw — the reply was not a JSON object'
    expect(await generateDrawScene(request)).toEqual({ ok: false, error })
  } finally {
    again.end()
  }
  expect(await generateDrawScene({ ...request, prompt: ' ' })).toMatchObject({
    ok: false,
    error: 'Describe the art you want before generating.',
  })
})
