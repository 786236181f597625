import { expect, test } from 'vitest'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { launcherActionOf } from './launch.ts'

test.each([
  ['kiln.example/clay', 'url https://kiln.example/clay'],
  ['search for kilns in Bern', 'search kilns in Bern'],
  ['Search my notes for kilns', undefined],
  ['open the Studio', 'goto d'],
  ['open the doors at nine', undefined],
  ['go to calendar', 'goto calendar'],
  ['What does a kiln cost?', undefined],
])('"%s" is done as %s', (text, expected) => {
  useNodeStore.setState({ nodes: [{ id: 'd', kind: 'task', title: 'Studio', archived: false } as never] })
  const action = launcherActionOf(text)
  expect(action ? `${action.kind} ${action.url}` : undefined).toBe(expected)
})
