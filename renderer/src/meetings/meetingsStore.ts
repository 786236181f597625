// The meetings as the window knows them, and which of them somebody wants to see.
import type { MeetingDraft, MeetingPatch, MeetingRecord } from '../../../shared/meetings/records.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { onOrgSwitch } from '../lib/stores/organisations.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

interface MeetingsState {
  meetings: readonly MeetingRecord[]
  loaded: boolean
  /** The one that is open, and the moment of its transcript that was asked for. */
  open: { id: string; segmentId: string | null } | null
  load(): Promise<void>
  create(draft: MeetingDraft): Promise<MeetingRecord>
  update(id: string, patch: MeetingPatch): Promise<MeetingRecord | null>
  remove(id: string): Promise<boolean>
}

export const useMeetingsStore = createWindowStore<MeetingsState>((set, get) => ({
  meetings: [],
  loaded: false,
  open: null,
  async load() {
    set({ meetings: await api.meetings.list(), loaded: true })
  },
  async create(draft) {
    const meeting = await api.meetings.create(draft)
    set(({ meetings }) => ({ meetings: [meeting, ...meetings].sort((a, b) => b.createdAt - a.createdAt) }))
    return meeting
  },
  async update(id, patch) {
    const meeting = await api.meetings.update(id, patch)
    if (meeting) set(({ meetings }) => ({ meetings: meetings.map((one) => (one.id === id ? meeting : one)) }))
    return meeting
  },
  async remove(id) {
    if (!(await api.meetings.delete(id))) return false
    set(({ meetings }) => ({ meetings: meetings.filter((one) => one.id !== id) }))
    if (get().open?.id === id) set({ open: null })
    return true
  },
}))
onOrgSwitch(() => {
  const { loaded, load } = useMeetingsStore.getState()
  useMeetingsStore.setState({ meetings: [], open: null })
  return loaded && load()
})

export function openMeetingRecord(id: string, segmentId: string | null = null): void {
  useMeetingsStore.setState({ open: { id, segmentId } })
  useViewStore.getState().goMeetings()
}
