import { useState } from 'react'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import type { Slot } from '../../lib/view/slot.ts'
import { SidebarDock } from './SidebarDock.tsx'

const key = 'zv.sidebar.collapsed'

function Sidebar({ fullBleed }: { fullBleed: boolean }) {
  const [collapsed, setCollapsed] = useState(() => readStored(key) === true)
  const toggle = () => {
    setCollapsed(!collapsed)
    writeStored(key, !collapsed)
  }
  return <SidebarDock collapsed={collapsed} onToggle={toggle} fullBleed={fullBleed} />
}

export const slots: Slot[] = [{ name: 'sidebar', place: 'sidebar', order: 10, component: Sidebar }]
