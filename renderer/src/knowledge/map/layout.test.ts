import { expect, test } from 'vitest'
import type { KnowledgeEntry } from '../../../../shared/records/knowledge.ts'
import { layoutBrainMap, prepareForMap } from './layout.ts'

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
