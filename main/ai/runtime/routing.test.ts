import { beforeEach, expect, test } from 'vitest'
import type { AiMode, AiRoute, ContentWriting, LocalAiPolicy, PreferredKey } from '../../../shared/records/settings.ts'
import {
  effectiveGate,
  effectiveRouteFor,
  parseRoute,
  purposeOfModel,
  resolveModel,
  setCloudProviders,
  setModelMode,
  setModelTagger,
  setRouterSettings,
  tagModel,
} from './routing.ts'
import { scriptedClient } from './testing/index.ts'

interface Choices {
  mode: AiMode
  keys?: PreferredKey[]
  routes?: Record<string, AiRoute>
  policy?: LocalAiPolicy
  writing?: ContentWriting
}
function choose({ mode, keys = [], routes = {}, policy, writing }: Choices): void {
  setRouterSettings({
    aiMode: () => mode,
    featureRoutes: () => routes,
    policy: () => policy ?? null,
    contentWriting: () => writing ?? null,
  })
  const client = scriptedClient([])
  const given = (key: PreferredKey) => () => (keys.includes(key) ? client : null)
  setCloudProviders({ anthropic: given('anthropic'), openai: given('openai') })
}
beforeEach(() => {
  setModelMode('auto')
  setModelTagger(tagModel)
})

test.each<[Choices, Parameters<typeof resolveModel>[0], string]>([
  [{ mode: 'local', keys: ['openai', 'anthropic'] }, 'chat', 'route:key-anthropic:chat:claude-sonnet-5-5'],
  [{ mode: 'local', keys: ['openai'] }, 'chat', 'route:key-openai:chat:claude-sonnet-5-5'],
  [{ mode: 'local' }, 'chat', 'local:chat'],
  [{ mode: 'local', keys: ['anthropic'] }, 'title_backfill', 'local:title_backfill'],
  [{ mode: 'local', keys: ['anthropic'], writing: 'ask' }, 'document', 'local:document'],
  [{ mode: 'local', keys: ['anthropic'], routes: { office: 'local' } }, 'document', 'local:document'],
  [{ mode: 'auto', routes: { summaries: 'openai' } }, 'trail_summary', 'route:openai:trail_summary:claude-haiku-5-5'],
  [{ mode: 'auto', keys: ['openai'] }, 'chat', 'route:openai:chat:claude-sonnet-5-5'],
  [{ mode: 'auto', keys: ['openai', 'anthropic'] }, 'chat', 'route:cloud:chat:claude-sonnet-5-5'],
  [{ mode: 'byok' }, 'custom_widget', 'route:cloud:custom_widget:claude-opus-5-5'],
  [{ mode: 'auto' }, 'generic', 'route:cloud:generic:claude-haiku-5-5'],
])('with %j, %s runs as %s', (choices, purpose, model) => {
  choose(choices)
  expect(resolveModel(purpose)).toBe(model)
})

test('a chosen model serves every purpose', () => {
  choose({ mode: 'byok' })
  setModelMode('opus')
  expect(resolveModel('title_backfill')).toBe('route:cloud:title_backfill:claude-opus-5-5')
  setModelMode('constructor')
  expect(resolveModel('title_backfill')).toBe('route:cloud:title_backfill:claude-haiku-5-5')
})

test.each([
  ['route:openai:chat:ft:gpt:x', { provider: 'openai', purpose: 'chat', model: 'ft:gpt:x' }],
  ['cloudroute:chat:m', { provider: 'cloud', purpose: 'chat', model: 'm' }],
  ['route:other:chat:m', null],
  ['route:openai:chat:', null],
  ['local:chat', null],
  ['claude-opus-5-5', null],
])('%s says where it goes', (model, route) => {
  expect(parseRoute(model)).toEqual(route)
})

test('gates follow the policy; features tell where they run', () => {
  expect(purposeOfModel('local:')).toBe('generic')
  choose({ mode: 'local' })
  expect(['document', 'media', 'chat', 'unknown'].map((purpose) => effectiveGate(purpose).gate)).toEqual([
    'labelled',
    'cloud-only',
    'ok',
    'labelled',
  ])
  choose({ mode: 'local', writing: 'ask' })
  expect(effectiveGate('document')).toMatchObject({ gate: 'cloud-only', localPassRate: 0.2, cloudPassRate: 0.683 })
  choose({ mode: 'byok' })
  expect(effectiveRouteFor('office')).toBe('anthropic')
  choose({ mode: 'auto' })
  expect(effectiveRouteFor('office')).toBe('cloud')
})
