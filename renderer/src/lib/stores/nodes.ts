// The tree of rooms and desks as the window knows it, with the desk that is open.
import type { Node } from '../../../../shared/records/node.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../store/createWindowStore.ts'

interface NodeState {
  nodes: Node[]
  activeTaskId: string | null
  loading: boolean
  loaded: boolean
  error: string | null
  refresh(): Promise<void>
  setActive(id: string | null): void
}

const attempts = 3
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

export const useNodeStore = createWindowStore<NodeState>((set) => ({
  nodes: [],
  activeTaskId: null,
  loading: false,
  loaded: false,
  error: null,
  async refresh() {
    set({ loading: true })
    for (let attempt = 1; ; attempt++) {
      try {
        return set({ nodes: (await api.nodes.list()) as Node[], loading: false, loaded: true, error: null })
      } catch (error) {
        if (attempt === attempts) return set({ loading: false, error: error instanceof Error ? error.message : String(error) })
        await pause(attempt * 300)
      }
    }
  },
  setActive: (id) => set({ activeTaskId: id }),
}))
