import { expect, test } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import { listOpenDesks } from './deskNodes.ts'

test('whoever chooses a desk is not offered the tasks on it', () => {
  const node = (id: string, parentId: string | null, more: Partial<Node> = {}) =>
    ({ id, kind: 'task', parentId, archived: false, ...more }) as Node
  const nodes = [
    node('room', null, { kind: 'folder' }),
    node('move', 'room'),
    node('van', 'move'),
    node('class', null),
    node('old', null, { archived: true }),
  ]
  expect(listOpenDesks(nodes).map(({ id }) => id)).toEqual(['move', 'class'])
})
