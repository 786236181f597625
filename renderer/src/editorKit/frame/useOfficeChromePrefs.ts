// How each editor's bar and rail were left on this device.
import { useCallback, useMemo, useState } from 'react'

type Picks = Readonly<Record<string, string>>

function read(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}
function write(key: string, value: unknown) {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch {
    // A full store costs the memory of a folded ribbon, nothing more.
  }
}

function readPicks(key: string): Record<string, string> {
  const stored = read(key)
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {}
  return Object.fromEntries(Object.entries(stored).filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

const NO_PICKS: Picks = {}

export function useOfficeChromePrefs(app: string, defaults: Picks = NO_PICKS) {
  const collapsedKey = `ombrix.${app}.ribbonCollapsed`
  const picksKey = `ombrix.${app}.railLastUsed`
  const [tab, setTab] = useState('home')
  const [collapsed, setCollapsedState] = useState(() => read(collapsedKey) === true)
  const [lastUsed, setLastUsed] = useState<Picks>(() => ({ ...defaults, ...readPicks(picksKey) }))

  const setCollapsed = useCallback(
    (next: boolean) => {
      setCollapsedState(next)
      write(collapsedKey, next)
    },
    [collapsedKey],
  )
  const onFlyoutPick = useCallback(
    (flyout: string, id: string) => {
      if (lastUsed[flyout] === id) return
      const next = { ...lastUsed, [flyout]: id }
      setLastUsed(next)
      write(picksKey, next)
    },
    [lastUsed, picksKey],
  )
  return useMemo(
    () => ({ tab, setTab, collapsed, setCollapsed, lastUsed, onFlyoutPick }),
    [tab, collapsed, setCollapsed, lastUsed, onFlyoutPick],
  )
}
