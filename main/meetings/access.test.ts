import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AccessAfter } from '../../shared/meetings/access.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { accessToWithdraw, forgetAccess, rememberAccess } from './access.ts'

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

test('access lent for a meeting is remembered until it has been taken back', () => {
  const link: AccessAfter = { kind: 'link', id: 'l', title: 'Plan', after: 'revoke' }
  const desk: AccessAfter = { kind: 'desk', id: 'd', title: 'Roof', after: 'downgrade-view', accountIds: ['jo'], emails: [] }
  rememberAccess(link)
  rememberAccess(desk)
  forgetAccess({ ...link, id: 'another' })
  expect(accessToWithdraw()).toEqual([link, desk])
  forgetAccess(link)
  expect(accessToWithdraw()).toEqual([desk])
  expect(() => rememberAccess({ kind: 'everything', id: 'x' })).toThrow()
})
