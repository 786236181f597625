// A letter that was given an id goes once. One that was on its way when the program ended may have gone: it is not sent again unasked.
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

export function sendOnce(id: string | undefined, send: () => Promise<SendResult>): Promise<SendResult> {
  if (!id) return send()
  const known = underWay.get(id)
  if (known) return known
  if (stateOf(id) === 'gone') return Promise.resolve({ ok: true })
  note(id, 'begun')
  const sending = send().finally(() => {
    underWay.delete(id)
    if (underWay.size) return
    stopWaitingForQuit?.()
    stopWaitingForQuit = null
  })
  const noted = sending.then(
    (answer) => {
      note(id, answer.ok ? 'gone' : null)
      return answer
    },
    (error) => {
      note(id, null)
      throw error
    },
  )
  underWay.set(id, noted)
  stopWaitingForQuit ??= platform().life.onQuit(() => Promise.allSettled(underWay.values()))
  return noted
}

/** Without an id, from the mailbox of the active organisation. */
export const sendFrom = (letter: OutgoingMail, orgId?: string): Promise<SendResult> =>
  sendOnce(letter.id, async () => {
    const config = await getFull(orgId)
    return config ? send(config, letter) : { ok: false, error: 'No mail account connected.', isUnreached: true }
  })

/** `begun`: the program ended meanwhile, and nobody knows. Null for one that has not gone. Waits for one that is on its way. */
export async function outcomeOf(id: string): Promise<State | null> {
  await underWay.get(id)?.catch(() => {})
  return stateOf(id)
}
