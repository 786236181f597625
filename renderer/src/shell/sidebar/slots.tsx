import { useState } from 'react'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import type { Slot } from '../../lib/view/slot.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { View } from '../../lib/view/views.ts'
import { fitsBeside, useShellRoom } from '../root/shellRoom.ts'
import { SidebarDock } from './SidebarDock.tsx'
import { storedSidebarWidth } from './useSidebarWidth.ts'

const key = 'zv.sidebar.collapsed'
const documentsKey = 'zv.sidebar.collapsedInDocuments'

const isDocument = (view: View) => view.kind === 'document' || (view.kind === 'office' && !!view.doc)

/**
 * Folded where the user wants it so; beside an open document unless the user has unfolded it there; and by itself while the work would get
 * too little room. Then it can be unfolded for as long as the same screen shows.
 */
function Sidebar({ fullBleed }: { fullBleed: boolean }) {
  const view = useViewStore((state) => state.view)
  const inDocument = isDocument(view)
  const [usual, setUsual] = useState(() => readStored(key) === true)
  const [besideDocuments, setBesideDocuments] = useState(() => readStored(documentsKey) !== false)
  const [unfolded, setUnfolded] = useState<View | null>(null)
  const fits = useShellRoom((room) => fitsBeside(room, storedSidebarWidth()))
  const wanted = usual || (inDocument && besideDocuments)
  const collapsed = wanted || (!fits && unfolded !== view)
  const toggle = () => {
    const next = !collapsed
    // What only the narrow window has folded is no wish of the user's.
    if (!fits && !wanted) return setUnfolded(next ? null : view)
    setUnfolded(next ? null : view)
    if (inDocument) {
      setBesideDocuments(next)
      writeStored(documentsKey, next)
      if (next || !usual) return
    }
    setUsual(next)
    writeStored(key, next)
  }
  return <SidebarDock collapsed={collapsed} onToggle={toggle} fullBleed={fullBleed} />
}

export const slots: Slot[] = [{ name: 'sidebar', place: 'sidebar', order: 10, component: Sidebar }]
