// Keeps on this computer what was written and not sent, for each account.
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { MessageAttachment } from '../../../../shared/service/messages.ts'
import { api } from '../../lib/api/index.ts'
import { SavePause } from '../../lib/savePause.ts'
import type { MessagingData, Outgoing } from './state.ts'

type Unsent = Pick<MessagingData, 'outgoing' | 'drafts'>

function readOutgoing(value: unknown): Outgoing[] {
  if (!isObject(value) || typeof value.id !== 'string' || typeof value.conversationId !== 'string') return []
  const { id, conversationId, parentId, text, attachment, createdAt, refusal } = value
  return [
    {
      id,
      conversationId,
      parentId: typeof parentId === 'string' ? parentId : null,
      text: typeof text === 'string' ? text : '',
      attachment: isObject(attachment) ? (attachment as unknown as MessageAttachment) : null,
      createdAt: typeof createdAt === 'number' ? createdAt : Date.now(),
      state: 'failed',
      ...(typeof refusal === 'string' ? { refusal } : {}),
    },
  ]
}

export async function readUnsent(accountId: string): Promise<Unsent> {
  const read = parseJson(await api.teamChat.readUnsent(accountId))
  if (!isObject(read)) return { outgoing: [], drafts: {} }
  const drafts = Object.entries(isObject(read.drafts) ? read.drafts : {}).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  )
  return { outgoing: Array.isArray(read.outgoing) ? read.outgoing.flatMap(readOutgoing) : [], drafts: Object.fromEntries(drafts) }
}

export class UnsentKeeper {
  #accountId: string | null = null
  #newest: Unsent | null = null
  #outgoing: Unsent['outgoing'] = []
  readonly #pause = new SavePause(() => this.save())

  get isBegun(): boolean {
    return this.#accountId !== null
  }
  /** From now on what changes is kept for this account. */
  begin(accountId: string): void {
    this.#accountId = accountId
  }
  note({ outgoing, drafts }: Unsent): void {
    if (!this.#accountId) return
    this.#newest = { outgoing, drafts }
    // What the user has sent is off the field: an end by force within the pause would bring it back there, or cost it.
    if (outgoing !== this.#outgoing) void this.save()
    else this.#pause.touch()
    this.#outgoing = outgoing
  }
  async save(): Promise<void> {
    this.#pause.clear()
    const newest = this.#newest
    if (!newest || !this.#accountId) return
    this.#newest = null
    await api.teamChat.keepUnsent(this.#accountId, JSON.stringify(newest)).catch((error) => {
      console.error('[messages] unsent words could not be kept:', error)
      this.#newest ??= newest
    })
  }
  async end(): Promise<void> {
    const saved = this.save()
    this.#accountId = null
    await saved
  }
}
