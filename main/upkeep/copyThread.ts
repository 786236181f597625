// What reads or writes a whole workspace file runs in a thread of its own, so that the core goes on answering.
import { Worker } from 'node:worker_threads'
import { isObject } from '../../shared/records/common.ts'
import { asSqliteError } from '../db/sqliteFile.ts'

/** A backup that the user takes elsewhere holds the stored files too, in a table that no version of the schema knows. */
export const FILES_TABLE = 'backup_files'
/** Folders beside the database whose files belong into it. */
const FOLDERS = ['files', 'meeting-audio'] as const

export type CopyJob =
  /** `folder`: also the files that lie in it. */
  | { do: 'copy'; from: string; to: string; folder?: string }
  /** Fails when the file has a damaged page. */
  | { do: 'check'; from: string }
  /** The workspace of a backup, without the files in it. */
  | { do: 'split'; from: string; to: string }
  /** The files of a backup; those that are there already stay as they are. */
  | { do: 'unpack'; from: string; folder: string }

export interface CopyAnswer {
  /** Files that could not be read or written. */
  failed: number
}

// Plain script, because a thread is given text and not a built file: the same holds in tests and in the built core.
const SCRIPT = `
const { parentPort, workerData: job } = require('node:worker_threads')
const fs = require('node:fs')
const { dirname, join } = require('node:path')
const { DatabaseSync } = require('node:sqlite')
const PIECE = 8 * 1024 * 1024
let failed = 0

const check = (path, how) => {
  const db = new DatabaseSync(path, { readOnly: true, timeout: 10000 })
  try {
    const state = Object.values(db.prepare('PRAGMA ' + how).get())[0]
    if (state !== 'ok') throw Object.assign(new Error(String(state)), { errcode: 11 })
  } finally {
    db.close()
  }
}
const sync = (path) => {
  const file = fs.openSync(path, 'r+')
  fs.fsyncSync(file)
  fs.closeSync(file)
}
const quick = (path) => {
  const db = new DatabaseSync(path)
  db.exec('PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF')
  return db
}
function* filesIn(folder, name) {
  const entries = fs.existsSync(join(folder, name)) ? fs.readdirSync(join(folder, name), { withFileTypes: true }) : []
  for (const entry of entries) {
    const path = name + '/' + entry.name
    if (entry.isDirectory()) yield* filesIn(folder, path)
    else if (entry.isFile() && !entry.name.endsWith('.writing')) yield path
  }
}
const take = (write, folder, name) => {
  const file = fs.openSync(join(folder, name), 'r')
  try {
    const piece = Buffer.alloc(Math.min(PIECE, Math.max(1, fs.fstatSync(file).size)))
    for (let part = 0; ; part++) {
      const length = fs.readSync(file, piece, 0, piece.length, null)
      if (length || !part) write.run(name, part, piece.subarray(0, length))
      if (length < piece.length) return
    }
  } finally {
    fs.closeSync(file)
  }
}
const isOurs = (name) => ${JSON.stringify(FOLDERS)}.some((top) => name.startsWith(top + '/')) && !/[\\\\:\\0]/.test(name) && !name.split('/').some((one) => !one || one.startsWith('.'))

const jobs = {
  copy({ from, to, folder }) {
    const db = new DatabaseSync(from, { timeout: 10000 })
    try {
      db.prepare('VACUUM INTO ?').run(to)
    } finally {
      db.close()
    }
    if (folder) {
      const copy = quick(to)
      copy.exec('BEGIN; CREATE TABLE ${FILES_TABLE} (name TEXT NOT NULL, part INTEGER NOT NULL, bytes BLOB NOT NULL, PRIMARY KEY (name, part))')
      const write = copy.prepare('INSERT INTO ${FILES_TABLE} VALUES (?, ?, ?)')
      for (const top of ${JSON.stringify(FOLDERS)})
        for (const name of filesIn(folder, top)) {
          try {
            take(write, folder, name)
          } catch (error) {
            if (error.errcode) throw error
            if (error.code !== 'ENOENT') failed++
          }
        }
      copy.exec('COMMIT')
      copy.close()
    }
    check(to, 'quick_check(1)')
    sync(to)
  },
  check: ({ from }) => check(from, 'quick_check(1)'),
  split({ from, to }) {
    fs.copyFileSync(from, to, fs.constants.COPYFILE_FICLONE)
    fs.chmodSync(to, 0o600)
    const db = quick(to)
    db.exec('DROP TABLE ${FILES_TABLE}; VACUUM')
    db.close()
    sync(to)
  },
  unpack({ from, folder }) {
    const db = new DatabaseSync(from, { readOnly: true })
    const pieces = db.prepare('SELECT bytes FROM ${FILES_TABLE} WHERE name = ? ORDER BY part')
    for (const { name } of db.prepare('SELECT DISTINCT name FROM ${FILES_TABLE}').all()) {
      const target = join(folder, name)
      if (!isOurs(name) || fs.existsSync(target)) continue
      const beside = target + '.writing'
      fs.mkdirSync(dirname(target), { recursive: true })
      const file = fs.openSync(beside, 'w', 0o600)
      try {
        for (const { bytes } of pieces.iterate(name)) for (let at = 0; at < bytes.length; ) at += fs.writeSync(file, bytes, at)
        fs.fsyncSync(file)
      } catch (error) {
        fs.rmSync(beside, { force: true })
        throw error
      } finally {
        fs.closeSync(file)
      }
      fs.renameSync(beside, target)
    }
    db.close()
  },
}
try {
  jobs[job.do](job)
  parentPort.postMessage({ failed })
} catch (error) {
  parentPort.postMessage({ message: error.message, code: error.code, errcode: error.errcode })
}`

export function runCopyThread(job: CopyJob): Promise<CopyAnswer> {
  return new Promise((done, fail) => {
    const thread = new Worker(SCRIPT, { eval: true, workerData: job })
    thread.once('message', (answer: unknown) => {
      if (isObject(answer) && typeof answer.failed === 'number') return done({ failed: answer.failed })
      const { message, ...codes } = isObject(answer) ? answer : {}
      const error = Object.assign(new Error(String(message)), codes)
      fail(asSqliteError(error) ?? error)
    })
    thread.once('error', fail)
    thread.once('exit', (code) => fail(new Error(`The copy ended with ${code}.`)))
  })
}
