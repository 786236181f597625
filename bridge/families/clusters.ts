// Groups of widgets that are worked on together.
import type { ClusterLayout, FocusCluster } from '../../shared/records/focus.ts'
import { call, object, type Page, string } from '../family.ts'

export const clusters = {
  list: call<(deskId: string) => FocusCluster[]>([string]),
  save: call<(cluster: ClusterLayout & { id?: string; taskId: string | null }) => FocusCluster>([object]),
  delete: call<(id: string) => boolean>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly clusters: Page<typeof clusters>
  }
}
