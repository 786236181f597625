// The desk that is open on the screen, for everything that puts something on "this desk".
import { useNodeStore } from '../stores/nodes.ts'
import { useViewStore } from '../view/viewStore.ts'

export function openDeskId(): string | null {
  const { view } = useViewStore.getState()
  return view.kind === 'task' ? (useNodeStore.getState().activeTaskId ?? view.taskId) || null : null
}

export function useOpenDeskId(): string | null {
  const shown = useViewStore(({ view }) => (view.kind === 'task' ? view.taskId : null))
  const active = useNodeStore((state) => state.activeTaskId)
  return shown === null ? null : (active ?? shown) || null
}

/**
 * Whether desks can be called by their names, or never will be: the list could not be read. What showed a desk before would change
 * its width a moment later, and push aside what stands beside it.
 */
export const useDesksNamed = (): boolean => useNodeStore(({ nodes, loaded, error }) => loaded || nodes.length > 0 || error !== null)

/** Adds a widget of that kind where the user is looking, with what its kind begins with unless a content is given. Its id comes back. */
export async function addToOpenDesk(kind: string, given?: string): Promise<string | undefined> {
  // The desk's own modules are not needed to draw the sidebar.
  const [{ putOnDesk }, { findWidgetKind }] = await Promise.all([import('./putOnDesk.ts'), import('../widgetKinds.ts')])
  const entry = findWidgetKind(kind)
  const deskId = openDeskId()
  if (!entry || !deskId) return
  const { defaultWidth: width, defaultHeight: height, defaultContent } = entry
  const { id } = await putOnDesk(deskId, { kind, content: given ?? defaultContent, width, height })
  return id
}
