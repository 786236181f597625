import { afterEach, beforeEach, expect, test } from 'vitest'
import { forgetSettings, setAiMode, setSecret } from '../../db/settings.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { setPlatform } from '../../platform/contract.ts'
import { createStandInPlatform } from '../../platform/standIn.ts'
import { forgetPrivacyPrefs, setPrivacyPrefs } from '../../upkeep/privacy.ts'
import { setLocalRuntime } from '../device/index.ts'
import { localOnlyActive } from '../runtime/index.ts'
import { type ProviderServer, startProviderServer } from '../runtime/testing/index.ts'
import { connectRouting } from '../setup/localAi.start.ts'
import {
  embedTexts,
  gatedActiveEmbedModel,
  gatedEmbedQueryTagged,
  gatedEmbedTexts,
  localChat,
  localModelStatus,
  setBundledEmbedder,
  setLocalRouting,
} from './index.ts'
import { forgetModelServer } from './modelServer.ts'
import { startModelServer, type TestModelServer } from './testing.ts'

let workspace: TestDatabase
let provider: ProviderServer
let here: TestModelServer
const runtime = (isInstalled: boolean, text = '') =>
  setLocalRuntime({
    installed: () => isInstalled,
    modelLabel: () => 'small',
    engine: async () => ({ generate: async () => ({ text, stopReason: 'end_turn', inputTokens: 1, outputTokens: 1, totalMs: 1 }) }),
  })
beforeEach(async () => {
  workspace = openTestDatabase()
  forgetSettings()
  forgetPrivacyPrefs()
  setPlatform(createStandInPlatform({ folder: workspace.folder }))
  provider = await startProviderServer()
  here = await startModelServer([])
  connectRouting()
  setLocalRouting(localOnlyActive)
  runtime(false)
})
afterEach(async () => {
  setBundledEmbedder(null)
  await Promise.all([provider.end(), here.end()])
  workspace.end()
})

test.each([
  [['nomic-embed-text', 'llama3'], 'llama3', 'ollama:nomic-embed-text'],
  [['phi3', 'mxbai-embed-large'], 'phi3', 'ollama:mxbai-embed-large'],
  [['unknown', 'qwen3'], 'qwen3', null],
  [[], null, null],
])('of %j each work gets the model that can do it', async (models, chatModel, embedModel) => {
  here.models = models
  expect(await localModelStatus()).toMatchObject({ available: models.length > 0, chatModel, embedModel })
  expect(await localChat({ prompt: 'Hi' })).toBe(chatModel && `${chatModel}: Hi`)
})

test('who has a model here asks no server, not even after a failure', async () => {
  here.models = ['llama3', 'nomic-embed-text']
  runtime(true, ' ')
  setBundledEmbedder({ installed: () => true, label: () => 'own', embed: async (texts) => texts.map(() => [1, 2]) })
  expect(await localModelStatus()).toMatchObject({ baseUrl: 'on this device', chatModel: 'local:small', embedModel: 'local:own' })
  expect(await localChat({ prompt: 'Hi' })).toBeNull()
  expect(await gatedEmbedQueryTagged('Hi')).toEqual({ vector: [1, 2], model: 'local:own' })
  expect(here.asked).toEqual([])
})

test('texts reach the service of the key only where the user allowed it', async () => {
  await setSecret('openai', 'sk-o')
  setAiMode('byok')
  expect([await gatedEmbedTexts(['secret']), await gatedActiveEmbedModel()]).toEqual([{ ok: false, reason: 'background_ai_off' }, null])
  setAiMode('local')
  expect([await gatedEmbedTexts(['secret']), await gatedActiveEmbedModel()]).toEqual([{ ok: false, reason: 'no_key' }, null])
  expect(provider.requests).toEqual([])

  setAiMode('byok')
  setPrivacyPrefs({ backgroundAi: true })
  const model = 'text-embedding-3-small'
  expect(await gatedActiveEmbedModel()).toBe(model)
  expect(await gatedEmbedTexts(['a', 'bcd'])).toEqual({
    ok: true,
    model,
    vectors: [
      [1, 1],
      [3, 1],
    ],
  })
  provider.answer({ status: 401 })
  expect(await embedTexts(['a'])).toEqual({ ok: false, reason: 'api', error: 'HTTP 401' })
  expect(await embedTexts([])).toMatchObject({ ok: true, vectors: [] })

  // Half an answer from here is none.
  here.models = ['bge']
  here.read = () => []
  forgetModelServer()
  provider.answer('')
  expect(await embedTexts(['a'])).toMatchObject({ ok: true, model })
})
