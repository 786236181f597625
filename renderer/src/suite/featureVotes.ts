// Votes for what should come next: kept here at once, counted by the account service when there is one.
import { isObject } from '../../../shared/records/common.ts'
import { cloudRequest } from '../lib/cloud/accountService.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../lib/storeKit/stored.ts'
import { useAccountStore } from '../lib/stores/account.ts'

const KEY = 'zv.featureVotes.mine'

interface FeatureVotes {
  counts: Readonly<Record<string, number>>
  mine: Readonly<Record<string, true>>
  /** The counts are the service's. */
  serverSynced: boolean
  load(): Promise<void>
  toggle(feature: string): Promise<void>
}

function readMine(): Record<string, true> {
  const stored = readStored(KEY)
  const marked = isObject(stored) ? Object.entries(stored).filter(([, isMine]) => isMine === true) : []
  return Object.fromEntries(marked.map(([feature]) => [feature, true]))
}

/** The service said that it counts no votes: it is not asked again. */
let isWithoutVotes = false
const token = () => useAccountStore.getState().sessionToken

export const useFeatureVotes = createWindowStore<FeatureVotes>((set, get) => ({
  counts: {},
  mine: readMine(),
  serverSynced: false,
  async load() {
    if (isWithoutVotes || !token()) return
    const { status, json } = await cloudRequest('GET', '/features/votes', token())
    if (status === 404) isWithoutVotes = true
    if (json?.ok !== true) return
    const listed = Array.isArray(json.mine) ? json.mine.filter((one) => typeof one === 'string') : []
    const mine = { ...get().mine, ...Object.fromEntries(listed.map((feature) => [feature, true as const])) }
    writeStored(KEY, mine)
    const counts = Object.entries(isObject(json.counts) ? json.counts : {}).filter(
      (one): one is [string, number] => typeof one[1] === 'number',
    )
    set({ mine, counts: Object.fromEntries(counts), serverSynced: true })
  },
  async toggle(feature) {
    const { [feature]: had, ...others } = get().mine
    const mine = had ? others : { ...others, [feature]: true as const }
    writeStored(KEY, mine)
    const { [feature]: count, ...counts } = get().counts
    set({ mine, ...(count !== undefined && { counts: { ...counts, [feature]: Math.max(0, count + (had ? -1 : 1)) } }) })
    const { json } = await cloudRequest(had ? 'DELETE' : 'POST', `/features/${encodeURIComponent(feature)}/vote`, token())
    const counted = json?.ok === true ? json.count : null
    if (typeof counted === 'number') set({ counts: { ...get().counts, [feature]: counted }, serverSynced: true })
  },
}))

export const shownVotes = ({ counts, mine, serverSynced }: FeatureVotes, feature: string): number =>
  serverSynced ? (counts[feature] ?? 0) : Number(mine[feature] === true)
