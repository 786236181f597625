import { expect, test } from 'vitest'
import type { KnowledgeEntry } from '../../../../shared/records/knowledge.ts'
import { labelSubjects, layoutBrainMap, prepareForMap, roomOfNodes } from './layout.ts'

test('tags that everything has join nothing, and what people wrote comes first', () => {
  const mirrored = Array.from(
    { length: 100 },
    (_, at) =>
      ({
        id: `w${at}`,
        title: '',
        tags: ['widget-file', `desk ${at % 20}`],
        source: { kind: 'widget', id: '' },
      }) as unknown as KnowledgeEntry,
  )
  const own = { id: 'own', title: 'Kiln', tags: ['Kiln'] } as unknown as KnowledgeEntry
  const { nodes, edges } = layoutBrainMap(prepareForMap([...mirrored, own]))
  expect(nodes[0]?.entry.id).toBe('own')
  // Five of each desk, each with the four others.
  expect(edges).toHaveLength(20 * 10)
})

test.each([1, 25, 120, 300])('%d entries stand beside each other, and each subject has its name once', (count) => {
  const entries = Array.from(
    { length: count },
    (_, at) => ({ id: `e${at}`, title: '', tags: [`t${at % 12}`] }) as unknown as KnowledgeEntry,
  )
  const { nodes } = layoutBrainMap(prepareForMap(entries))
  const { radius } = roomOfNodes(count)
  const apart = nodes.flatMap((a, at) => nodes.slice(at + 1).map((b) => Math.hypot(a.x - b.x, a.y - b.y)))
  expect(Math.min(...apart, 100)).toBeGreaterThanOrEqual(2 * radius)
  const labels = labelSubjects(nodes).map(({ subject }) => subject)
  expect(new Set(labels).size).toBe(labels.length)
  expect(labels.length).toBeGreaterThanOrEqual(Math.min(11, count))
})
