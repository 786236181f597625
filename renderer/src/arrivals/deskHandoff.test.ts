import { expect, test } from 'vitest'
import { classifyHandoffFetch } from './deskHandoff.ts'

test.each([
  [200, { title: 'Kiln', bundle: '{}' }, 'ok'],
  [200, {}, 'unavailable'],
  [401, null, 'unauthorized'],
  [409, null, 'elsewhere'],
  [410, null, 'gone'],
  [404, { message: 'Route GET /x not found' }, 'unavailable'],
  [404, { message: 'No such desk' }, 'gone'],
  [0, null, 'unavailable'],
])('the service answers %s %o', (status, reply, kind) => {
  const result = classifyHandoffFetch(status, reply)
  expect(result.ok ? 'ok' : result.kind).toBe(kind)
})
