// Two people work in one sheet before either knows of the other: they write, go on below, insert, delete, move and sort. Their versions
// become one as if each had seen what the other did.
import { expect, test } from 'vitest'
import { joinByWord } from '../carryOver.ts'
import { seededRandom } from '../draw/seededRandom.ts'
import { joinAdded } from '../mergeTexts.ts'
import type { Sheet, SheetBody } from '../sheets/body.ts'
import { deleteLines, insertLines, type Line, moveLines } from '../sheets/structure.ts'
import { mergeJoining } from './mergeBodies.ts'

const COLUMNS = ['A', 'B', 'C', 'D', 'E', 'F']
const FREE = 6
const bodyOf = (rows: string[][]): SheetBody => ({
  version: 2,
  activeSheet: 0,
  sheets: [{ id: 's', name: 'Sheet 1', columns: COLUMNS, rows }],
})

/** Knows each line wherever it stands, and so which words belong together. */
class Person {
  body: SheetBody
  readonly written = new Map<string, string>()
  readonly deleted = new Set<string>()
  readonly #lines: Record<Line, string[]>
  readonly #name: string
  readonly #random: () => number
  #count = 0

  constructor(name: string, body: SheetBody, random: () => number) {
    this.body = body
    this.#name = name
    this.#random = random
    this.#lines = { row: this.sheet.rows.map((_, r) => `r${r}`), col: COLUMNS.map((_, c) => `c${c}`) }
  }
  get sheet(): Sheet {
    return this.body.sheets[0] as Sheet
  }
  upTo = (count: number) => Math.floor(this.#random() * count)
  get #filled(): number {
    return this.sheet.rows.findLastIndex((row) => row.some((cell) => cell !== '')) + 1
  }

  #write(r: number, c: number): void {
    const text = `${this.#name} ${++this.#count}`
    const rows = this.sheet.rows.with(r, (this.sheet.rows[r] ?? []).with(c, text))
    this.body = { ...this.body, sheets: [{ ...this.sheet, rows }] }
    this.written.set(`${this.#lines.row[r]} ${this.#lines.col[c]}`, text)
  }
  /** One cell each, so that a row is known by the others. */
  writeSomewhere = () => this.#write(1 + this.upTo(this.#filled - 1), 1 + this.upTo(3))
  writeBelow = () => this.#write(this.#filled, 0)
  insert = (kind: Line) => {
    const at = 1 + this.upTo(kind === 'row' ? this.#filled : 4)
    this.body = insertLines(this.body, 0, kind, at)
    this.#lines[kind].splice(at, 0, `${this.#name} ${at}`)
    if (kind === 'row') this.#write(at, 0)
    else this.#write(0, at)
  }
  delete = (kind: Line) => {
    const at = 1 + this.upTo(kind === 'row' ? this.#filled - 1 : 3)
    const line = this.#lines[kind][at] ?? ''
    if ([...this.written.keys()].some((place) => place.split(' ').includes(line))) return
    this.body = deleteLines(this.body, 0, kind, at)
    this.#lines[kind].splice(at, 1)
    this.deleted.add(line)
  }
  arrange = (compare: (a: string, b: string) => number) => {
    const { rows } = this.sheet
    const names = rows.slice(1, this.#filled).map((row, at) => ({ name: row[0] ?? '', at: at + 1 }))
    const sorted = names.sort((a, b) => compare(a.name, b.name) || a.at - b.at).map(({ at }) => at)
    const order = [0, ...sorted, ...rows.map((_, r) => r).slice(this.#filled)]
    this.body = moveLines(this.body, 0, 'row', order).fixed
    this.#lines.row = order.map((r) => this.#lines.row[r] ?? '')
  }
}

const sort = (person: Person) => person.arrange((a, b) => b.localeCompare(a))
const moveUp = (person: Person) => {
  const name = `name ${3 + person.upTo(4)}`
  person.arrange((a, b) => Number(b === name) - Number(a === name))
}
const write = (person: Person) => person.writeSomewhere()

test.each<[string, (person: Person) => void]>([
  ['write in other cells', write],
  ['go on below the list', (person) => person.writeBelow()],
  ['insert a row', (person) => person.insert('row')],
  ['delete a row', (person) => person.delete('row')],
  ['sort the list', sort],
  ['move a row up', moveUp],
  ['insert a column', (person) => person.insert('col')],
  ['delete a column', (person) => person.delete('col')],
])('two write, and %s: each word stands once, in its row', (_what, arrange) => {
  const faults: string[] = []
  for (let seed = 1; seed <= 60; seed++) {
    const random = seededRandom(seed)
    const count = 7 + Math.floor(random() * 6)
    const entry = (r: number) => [`name ${r}`, `${10 + Math.floor(random() * 5)}`, random() < 0.5 ? 'yes' : '', `note ${r}`, '', '']
    const start = bodyOf([['Name', 'Price', 'Paid', 'Note', '', ''], ...Array.from({ length: count }, (_, r) => entry(r + 1))])
    const base = insertLines(start, 0, 'row', count + 1, FREE)
    const [ann, ben] = [new Person('ann', base, random), new Person('ben', base, random)]
    for (const person of [ann, ben]) {
      write(person)
      if (person === ann || random() < 0.5) arrange(person)
      write(person)
    }
    const { body } = mergeJoining(base, ann.body, ben.body, { added: joinAdded, changed: joinByWord })
    // Where both have written in one cell, both stand in it.
    const rows = (body.sheets[0] as Sheet).rows.map((row) => row.flatMap((cell) => cell.split(' / ')))
    const cells = rows.flat()
    for (const { written } of [ann, ben])
      for (const [place, text] of written) {
        const found = cells.filter((cell) => cell === text).length
        const [row = ''] = place.split(' ')
        const name = /^r\d+$/.test(row) ? `name ${row.slice(1)}` : ''
        const isWithName = !cells.includes(name) || rows.some((row) => row.includes(name) && row.includes(text))
        if (found !== 1) faults.push(`${seed}: ${text} stands there ${found} times`)
        else if (found === 1 && !isWithName) faults.push(`${seed}: ${text} has left ${name}`)
      }
    for (let r = 1; r <= count; r++) {
      const found = cells.filter((cell) => cell === `name ${r}`).length
      const isDeleted = [ann, ben].some(({ deleted }) => deleted.has(`r${r}`))
      if (found > 1 || (!found && !isDeleted)) faults.push(`${seed}: name ${r} stands there ${found} times`)
    }
  }
  expect(faults).toEqual([])
})
