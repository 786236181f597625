// What other areas leave for the desk screen: where a desk came from, and what is to be built on the one that is open.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

/** The idea of a mind map that was opened as a desk of its own. */
export interface NodeCanvasOrigin {
  sourceTaskId: string
  sourceTaskTitle: string
  mindmapWidgetId: string
  nodeId: string
  nodeLabel: string
  /** The ideas above it, the topmost first. */
  nodePath: readonly string[]
}

interface DeskRequests {
  origins: Readonly<Record<string, NodeCanvasOrigin>>
  /** Waits until a desk is on the screen; a newer one takes its place. */
  build: string | null
}
const useStore = createWindowStore<DeskRequests>(() => ({ origins: {}, build: null }))

/** For this run of the window: the help it leads to is for beginning. */
export const recordNodeCanvasOrigin = (deskId: string, origin: NodeCanvasOrigin): void =>
  useStore.setState(({ origins }) => ({ origins: { ...origins, [deskId]: origin } }))

export const forgetNodeCanvasOrigin = (deskId: string): void =>
  useStore.setState(({ origins: { [deskId]: _, ...origins } }) => ({ origins }))

export const useNodeCanvasOrigin = (deskId: string | null): NodeCanvasOrigin | undefined =>
  useStore(({ origins }) => (deskId ? origins[deskId] : undefined))

/** Opens the proposals for the open desk, and asks for them at once. Nothing is added before the user says so. */
export const requestAiDeskBuild = (prompt: string): void => useStore.setState({ build: prompt })

export const useRequestedBuild = (): string | null => useStore((state) => state.build)
export const takeRequestedBuild = (): void => useStore.setState({ build: null })
