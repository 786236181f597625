// A letter that was given an id goes once. One that was on its way when the program ended may have gone: it is not sent again unasked.
import { newId } from '../../shared/newId.ts'
import { isObject } from '../../shared/records/common.ts'
import type { OutgoingMail, SendResult } from '../../shared/records/mail.ts'
import { readJsonFile, writeJsonFile } from '../db/userData.ts'
import { platform } from '../platform/contract.ts'
import { getFull } from './account.ts'
import { send } from './smtp.ts'

const FILE = 'letters-on-their-way.json'
const MOST_KNOWN = 200
type State = 'begun' | 'gone'

const underWay = new Map<string, Promise<SendResult>>()
let stopWaitingForQuit: (() => void) | null = null

function readStates(): [string, State][] {
  const file = readJsonFile(FILE)
  return isObject(file) ? Object.entries(file).filter((entry): entry is [string, State] => entry[1] === 'begun' || entry[1] === 'gone') : []
}
const stateOf = (id: string): State | null => readStates().find(([known]) => known === id)?.[1] ?? null

function note(id: string, state: State | null): void {
  const others = readStates().filter(([known]) => known !== id)
  try {
    writeJsonFile(FILE, Object.fromEntries([...others, ...(state ? [[id, state]] : [])].slice(-MOST_KNOWN)))
  } catch (error) {
    console.warn('[mail] what is on its way could not be noted:', error)
  }
}

export function sendOnce(id: string, send: () => Promise<SendResult>): Promise<SendResult> {
  const known = underWay.get(id)
  if (known) return known
  if (stateOf(id) === 'gone') return Promise.resolve({ ok: true })
  note(id, 'begun')
  const sending = sendAndNote(id, send)
  underWay.set(id, sending)
  stopWaitingForQuit ??= platform().life.onQuit(() => Promise.allSettled(underWay.values()))
  return sending
}

async function sendAndNote(id: string, send: () => Promise<SendResult>): Promise<SendResult> {
  let isGone = false
  try {
    const answer = await send()
    isGone = answer.ok
    return answer
  } finally {
    // Before anybody can ask for it again.
    note(id, isGone ? 'gone' : null)
    underWay.delete(id)
    if (!underWay.size) {
      stopWaitingForQuit?.()
      stopWaitingForQuit = null
    }
  }
}

/** Without an id, from the mailbox of the active organisation. */
export const sendFrom = (letter: OutgoingMail, orgId?: string): Promise<SendResult> =>
  sendOnce(letter.id ?? newId(), async () => {
    const config = await getFull(orgId)
    return config ? send(config, letter) : { ok: false, error: 'No mail account connected.', isUnreached: true }
  })

/** `begun`: the program ended meanwhile, and nobody knows. Null for one that has not gone. Waits for one that is on its way. */
export async function outcomeOf(id: string): Promise<State | null> {
  await underWay.get(id)?.catch(() => {})
  return stateOf(id)
}
