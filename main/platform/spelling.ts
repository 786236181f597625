// Spelling for right-clicked words. The browser tells neither what it underlines nor what it would suggest, so the layer looks
// the word up itself, in a thread of its own: reading the dictionary takes longer than the core may stand still.
import { readFileSync } from 'node:fs'
import { appendFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { MenuClick } from './contract.ts'
import type { Channel } from './pipe.ts'

type Found = Pick<MenuClick, 'misspelled' | 'suggestions'>
export interface Spelling {
  open(folder: string): void
  /** Somebody writes: before long a word may be asked about. Whoever only reads is spared the dictionary's memory. */
  expectWords(): void
  /** Adds what is known about the word under the click. */
  complete(click: MenuClick, channel: Channel): Promise<MenuClick>
  learn(word: string): Promise<void>
}

/** Reading the dictionary is not to meet the first words. */
const WARM_AFTER = 2000

const thread = `
const { parentPort, workerData } = require('node:worker_threads')
const { readFileSync } = require('node:fs')
const speller = require(workerData.nspell)(readFileSync(workerData.aff), readFileSync(workerData.dic))
for (const word of workerData.learned) speller.add(word)
parentPort.on('message', ({ key, word, learn }) => {
  if (learn) return speller.add(word)
  const right = speller.correct(word)
  parentPort.postMessage({ key, misspelled: right ? '' : word, suggestions: right ? [] : speller.suggest(word).slice(0, 5) })
})`

// Selects the word at the caret when asked to, and says which it is.
const wordAtCaret = (select: boolean) => `(() => {
  const letter = /[\\p{L}\\p{M}'’]/u
  const around = (text, from, to) => {
    while (from > 0 && letter.test(text[from - 1])) from--
    while (to < text.length && letter.test(text[to])) to++
    return [from, to]
  }
  const field = document.activeElement
  if (field && typeof field.selectionStart === 'number') {
    const [from, to] = around(field.value, field.selectionStart, field.selectionEnd)
    if (${select}) field.setSelectionRange(from, to)
    return field.type === 'password' ? '' : field.value.slice(from, to)
  }
  const selection = getSelection()
  const node = selection?.anchorNode
  if (!node || node !== selection.focusNode || node.nodeType !== Node.TEXT_NODE) return ''
  const ends = [selection.anchorOffset, selection.focusOffset]
  const [from, to] = around(node.data, Math.min(...ends), Math.max(...ends))
  if (${select}) selection.setBaseAndExtent(node, from, node, to)
  return node.data.slice(from, to)
})()`

export async function replaceWord(channel: Channel, text: string): Promise<void> {
  await channel.send('Runtime.evaluate', { expression: wordAtCaret(true) })
  await channel.send('Input.insertText', { text })
}

export function makeSpelling(): Spelling {
  let file = ''
  let worker: Worker | null = null
  let areExpected = false
  let last = 0
  const waiting = new Map<number, (found: Found) => void>()

  function start(): Worker {
    const { resolve } = createRequire(import.meta.url)
    const dictionary = dirname(resolve('dictionary-en-gb'))
    const workerData = {
      nspell: resolve('nspell'),
      aff: join(dictionary, 'index.aff'),
      dic: join(dictionary, 'index.dic'),
      learned: learned(),
    }
    const made = new Worker(thread, { eval: true, workerData })
    made.on('message', ({ key, ...found }: Found & { key: number }) => {
      waiting.get(key)?.(found)
      waiting.delete(key)
    })
    made.on('error', (error) => console.error('[spelling]', error.message))
    made.unref()
    return made
  }
  function learned(): string[] {
    try {
      return readFileSync(file, 'utf8').split('\n').filter(Boolean)
    } catch {
      return []
    }
  }
  function check(word: string): Promise<Found> {
    worker ??= start()
    const key = ++last
    const late = new Promise<Found>((done) => setTimeout(() => done({ misspelled: '', suggestions: [] }), 1200).unref())
    const found = new Promise<Found>((done) => waiting.set(key, done))
    worker.postMessage({ key, word })
    return Promise.race([found, late])
  }

  return {
    open: (folder) => {
      file = join(folder, 'dictionary.txt')
    },
    expectWords() {
      if (areExpected) return
      areExpected = true
      // Read only when first asked, the dictionary would hold up the first menu for most of a second.
      setTimeout(() => {
        worker ??= start()
      }, WARM_AFTER).unref()
    },
    async complete(click, channel) {
      if (!click.editable) return click
      try {
        const { result } = await channel.send('Runtime.evaluate', { expression: wordAtCaret(false), returnByValue: true })
        const word = String(result.value ?? '').replace(/^['’]+|['’]+$/g, '')
        return /^\p{L}[\p{L}\p{M}'’]+$/u.test(word) && word.length < 60 ? { ...click, ...(await check(word)) } : click
      } catch {
        return click
      }
    },
    async learn(word) {
      worker ??= start()
      worker.postMessage({ word, learn: true })
      await appendFile(file, `${word.replaceAll('\n', ' ')}\n`)
    },
  }
}
