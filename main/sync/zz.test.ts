import { test } from 'vitest'
import { createNode } from '../db/nodes.ts'
import { inTransaction } from '../db/statements.ts'
import { openTestDatabase } from '../db/testing.ts'
import { createWidget } from '../db/widgets.ts'
import { applyItems } from './apply.ts'
import { markPushed, pendingPersonal } from './pending.ts'

test('t', () => {
  const from = openTestDatabase()
  let t = performance.now()
  const lap = (n: string) => {
    console.log(n, Math.round(performance.now() - t))
    t = performance.now()
  }
  inTransaction(() => {
    createNode({ id: 'desk', kind: 'task', title: 'Desk' })
    for (let k = 0; k < 5000; k++) createWidget({ id: `w${k}`, taskId: 'desk', kind: 'sticky', content: 'hello ' + k })
  })
  lap('made')
  const items: unknown[] = []
  let rounds = 0
  for (let rev = 1; rounds < 60; rounds++) {
    const { upserts } = pendingPersonal()
    if (!upserts.length) break
    for (const { id, itemType, body } of upserts) {
      items.push({ id, itemType, body, rev, deleted: false })
      markPushed(itemType, id, rev++)
    }
  }
  lap(`collected ${items.length} in ${rounds}`)
  from.end()
  openTestDatabase()
  lap('opened')
  for (let at = 0; at < items.length; at += 120) applyItems(items.slice(at, at + 120), { kind: 'personal' })
  lap('applied')
})
