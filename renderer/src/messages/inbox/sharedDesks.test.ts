import { afterEach, expect, test } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import { noteOpenedDesk, noteSharedDesks, useArrivedDesks } from './sharedDesks.ts'

afterEach(() => {
  localStorage.clear()
  useArrivedDesks.setState({ arrived: {} })
})
const desk = (id: string, more: Partial<Node> = {}) => ({ id, sharedRootId: id, sharedFromHandle: 'ada', updatedAt: 1, ...more }) as Node
const waiting = () =>
  Object.entries(useArrivedDesks.getState().arrived)
    .filter(([, { isOpened }]) => !isOpened)
    .map(([id]) => id)

test('a desk that somebody shares is told once and waits until it was opened', () => {
  const old = [desk('old'), desk('mine', { sharedFromHandle: null }), desk('inside', { sharedRootId: 'old' })]
  expect(noteSharedDesks(old, true)).toEqual([])
  const now = [...old, desk('new')]
  expect(noteSharedDesks(now, false).map(({ id }) => id)).toEqual(['new'])
  expect([noteSharedDesks(now, false), waiting()]).toEqual([[], ['new']])
  noteOpenedDesk('new')
  expect(waiting()).toEqual([])
  // The workspace of an organisation has none of them; back from there they are old.
  expect([noteSharedDesks([{ id: 'market', orgId: 'lantern', sharedRootId: null } as Node], false), noteSharedDesks(now, false)]).toEqual([
    [],
    [],
  ])
  expect(waiting()).toEqual([])
  // All that the first sync of another computer brings.
  expect(noteSharedDesks([...now, desk('a'), desk('b')], false)).toEqual([])
  expect(waiting()).toEqual([])
})
