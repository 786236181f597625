// Shows how much in Focus needs the user, and leads there. There is no bell for nothing.
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { everyMinute } from '../../lib/everyMinute.ts'
import { Badge } from '../../lib/kit/Badge.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { onOrgSwitch } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

/** What the last start ended with: a bell that came a moment later would push the search field aside. */
const LAST = 'zv.focusBell'
const lastCount = () => Number(readStored(LAST)) || 0

export function FocusBell() {
  const [count, setCount] = useState(lastCount)
  useEffect(() => {
    let newest = 0
    const ask = async () => {
      const own = ++newest
      const counts = await api.workItems.badgeCounts().catch(() => null)
      if (!counts || own !== newest) return
      setCount(counts.headline)
      if (counts.headline !== lastCount()) writeStored(LAST, counts.headline)
    }
    void ask()
    const rest = everyMinute(() => void ask())
    const forget = onOrgSwitch(ask)
    addEventListener('zv:workitems-changed', ask)
    return () => {
      newest = -1
      rest()
      forget()
      removeEventListener('zv:workitems-changed', ask)
    }
  }, [])
  if (count <= 0) return null
  return (
    <IconButton
      icon="notifications"
      label={`Focus: ${count} ${count === 1 ? 'task needs' : 'tasks need'} you`}
      data-tip="Focus — what needs you"
      data-testid="focus-bell"
      badge={<Badge count={count} />}
      onClick={() => useViewStore.getState().goAttention()}
    />
  )
}
