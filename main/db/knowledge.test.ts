import { expect, test } from 'vitest'
import { listKnowledge, listKnowledgeBriefly } from './knowledge.ts'
import { openTestDatabase } from './testing.ts'

test('thousands of entries are read in parts, between which the core answers others, and stand in one order', async () => {
  const { db, end } = openTestDatabase()
  try {
    const add = db.prepare(
      "INSERT INTO zv_knowledge (id, title, body, pinned, created_at, updated_at, source_kind, source_id) VALUES (?, 'x', ?, ?, 1, ?, ?, ?)",
    )
    for (let at = 0; at < 3200; at++) {
      const source = at % 2 ? 'desk' : null
      add.run(`k${at}`, 'word '.repeat(100), at % 900 === 7 ? 1 : 0, (at * 7919) % 3203, source, source && `d${at}`)
    }
    let answered = 0
    const reading = listKnowledgeBriefly()
    const others = setInterval(() => answered++, 0)
    const found = await reading
    clearInterval(others)
    expect(found.map(({ id }) => id)).toEqual(listKnowledge().map(({ id }) => id))
    expect(new Set(found.map(({ body, source }) => `${source?.kind} ${body.length}`))).toEqual(new Set(['undefined 500', 'desk 200']))
    expect(answered).toBeGreaterThan(0)
  } finally {
    end()
  }
})
