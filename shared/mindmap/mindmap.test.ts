import { expect, test } from 'vitest'
import { newMindmapContent } from '../widgetContent/mindmap.ts'
import { findIdea, type MindMapNode, newIdea, readMindMapContent, removeIdea, replaceIdea } from './content.ts'
import { layoutMindMapTree } from './layout.ts'
import { outlineText, parseOutlineText } from './outline.ts'

const idea = (id: string, children: MindMapNode[] = [], more: Partial<MindMapNode> = {}) => newIdea(id, { id, children, ...more })
interface Tree {
  label: string
  children?: readonly Tree[]
}
const shape = ({ label, children }: Tree): unknown => (children?.length ? [label, ...children.map(shape)] : label)

test('stored maps of every form are read, and no two ideas share an id', () => {
  expect(readMindMapContent('no map')).toMatchObject({ root: { id: 'root', label: 'Central idea' }, selectedId: 'root' })
  const made = readMindMapContent(newMindmapContent('Trip', [{ label: 'Pack', children: [{ label: 'Tent' }] }]))
  expect([shape(made.root), made.selectedId, made.viewRootId]).toEqual([['Trip', ['Pack', 'Tent']], null, made.root.id])

  const odd = readMindMapContent(
    JSON.stringify({
      root: { label: 'Top', children: [{ label: 'A' }, { id: 'b', label: 'B', kind: 'task' }, { id: 'b', kind: 'Task', junk: 1 }] },
      selectedId: 7,
      viewRootId: 'gone',
      agentInvocations: { 'b:writer': { agentName: 'Writer', reply: 'Hi', proposals: [{ id: 'p' }] } },
    }),
  )
  expect(new Set(odd.root.children.map(({ id }) => id)).size).toBe(3)
  expect(odd).toMatchObject({
    root: { id: 'root', children: [{ label: 'A' }, { id: 'b', kind: 'task' }, { label: 'Untitled', kind: 'idea' }] },
    selectedId: 'root',
    viewRootId: 'root',
    agentConversations: {
      'b:writer': { agentSlug: 'writer', turns: [{ reply: 'Hi', invocationId: 'legacy', proposalStates: [{ state: 'pending' }] }] },
    },
  })
})

test('an edit changes its idea and leaves the others as they are', () => {
  const root = idea('r', [idea('a', [idea('a1')]), idea('b')])
  const next = replaceIdea(root, 'a1', (one) => ({ ...one, label: 'new' }))
  expect([findIdea(next, 'a1')?.label, next.children[1] === root.children[1], replaceIdea(root, 'x', () => root) === root]).toEqual([
    'new',
    true,
    true,
  ])
  expect(shape(removeIdea(root, 'a'))).toEqual(['r', 'b'])
  expect(removeIdea(root, 'r')).toBe(root)
})

test.each([
  ['Top\n    - one\n    2) two', [['Top', 'one', 'two']]],
  ['a\r\n\tb\r  c', [['a', 'b', 'c']]],
  ['- * a\n\n-\n b\nc', [['a', 'b'], 'c']],
  [' \n - \n', []],
  ['- 5. Mai\n12. June\n3. Tea', ['5. Mai', '12. June', 'Tea']],
])('the outline %j', (text, expected) => expect(parseOutlineText(text).map(shape)).toEqual(expected))

test('a copied branch pastes as the same tree', () => {
  const root = idea('Top', [idea('1. first', [idea('- deep')]), idea('line\nbreak')])
  expect(parseOutlineText(outlineText(root)).map(shape)).toEqual([['Top', ['1. first', '- deep'], 'line break']])
})

test('boxes stand in columns, and a parent between its first and last child', () => {
  const { nodes, width, height } = layoutMindMapTree(idea('One'))
  expect([nodes, width, height]).toMatchObject([[{ x: 20 + 30, y: 20 + 16 }], 100, 72])
  const tree = idea('r', [idea('a'), idea('b', [idea('b1'), idea('b2'), idea('b3')])], { pendingChildren: [idea('p')] })
  const { nodes: placed, edges } = layoutMindMapTree(tree)
  const at = Object.fromEntries(placed.map((node) => [node.id, node]))
  expect(at.r?.y).toBe(((at.a?.y ?? 0) + (at.p?.y ?? 0)) / 2)
  expect(at.p).toMatchObject({ pending: true, pendingParentId: 'r', x: at.a?.x })
  expect(edges).toHaveLength(6)
  const long = layoutMindMapTree(idea('W'.repeat(90))).nodes[0]
  expect([long?.width, long?.lines.join('')]).toEqual([199, 'W'.repeat(90)])
})
