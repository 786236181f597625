// Branches and agents for mind maps.
import { call, object, type Page } from '../family.ts'

export const mindmap = {
  expand: call([object]),
  listAgents: call(null),
  suggestAgents: call([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly mindmap: Page<typeof mindmap>
  }
}
