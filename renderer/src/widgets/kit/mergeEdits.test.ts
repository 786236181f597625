import { expect, test } from 'vitest'
import { mergeElements } from './mergeEdits.ts'

const tree = (...ids: string[]) => ({ root: { id: 'root', children: ids.map((id) => ({ id })) } })

test.each([
  ['in a tree', tree('a'), tree('a', 'mine'), tree('a', 'theirs')],
  ['in a new one', null, tree('mine'), tree('theirs')],
])('what two people add at once %s is there', (_, base, mine, theirs) => {
  const merged = mergeElements(
    ...([base, mine, theirs].map((content) => (content ? JSON.stringify(content) : '')) as [string, string, string]),
  )
  const ids = (JSON.parse(merged) as ReturnType<typeof tree>).root.children.map(({ id }) => id)
  expect(ids).toEqual(expect.arrayContaining(['mine', 'theirs']))
})
