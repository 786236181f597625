import { expect, test } from 'vitest'
import Database from './sqliteFile.ts'

test('records have the names that the columns have now, also of a table made anew', () => {
  const db = new Database()
  db.exec("CREATE TABLE things (name, size, data); INSERT INTO things VALUES ('shelf', 3, x'0102')")
  const all = db.prepare('SELECT * FROM things')
  expect([all.get(), ...all.all(), ...all.iterate()]).toEqual(Array(3).fill({ name: 'shelf', size: 3, data: Buffer.of(1, 2) }))
  // As many columns as before, in another order.
  db.exec("DROP TABLE things; CREATE TABLE things (size, name, colour); INSERT INTO things VALUES (4, 'lamp', 'red')")
  expect(all.all()).toEqual([{ size: 4, name: 'lamp', colour: 'red' }])
  db.exec("ALTER TABLE things ADD COLUMN place DEFAULT 'hall'")
  expect(all.get()).toEqual({ size: 4, name: 'lamp', colour: 'red', place: 'hall' })
  db.close()
})
